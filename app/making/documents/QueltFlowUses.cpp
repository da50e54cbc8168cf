/*
 * Finds the library documents that the pages of the open scene name, by testing the text values in
 * their trees with UseIn. Uses remembers the finds of each page and searches a page again when the
 * repository holds another document for it. WhenHere waits for the pages, since until they are
 * fetched Uses can give just what it knew before.
 */
#include "app/making/documents/QueltFlowUses.h"

#include <set>

#include "app/backend/session/TPSaver.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/making/documents/DocumentKinds.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

constexpr size_t ShortestId = 4;
constexpr double Patience = 30;  // seconds

struct PageUses {
  ProjectRepository::Page page;  // an edit makes another document, since this one is held
  std::set<std::string> uses;
};
struct State {
  int scene = 0;
  std::map<std::string, PageUses> pages;
  QueltLibraryUsage::Uses known;
};
PerRun<State> state;

void Collect(const Json& tree, std::set<std::string>& uses) {
  if (tree.is_string()) {
    if (std::string use = QueltFlowUses::UseIn(tree.get_ref<const std::string&>()); !use.empty())
      uses.insert(std::move(use));
  } else if (tree.is_structured()) {
    // Of an object this visits the values, not the keys.
    for (const Json& part : tree) Collect(part, uses);
  }
}

bool ArePagesHere(int scene) {
  return PageStateLoader::Instance && PageStateLoader::Instance->HasFetchedPageListForCurrentScene() &&
         ProjectRepository::Instance().SceneId() == std::to_string(scene);
}

bool IsPlain(std::string_view text, bool digitsAlone = false) {
  return std::ranges::all_of(text, [&](char c) {
    return (c >= '0' && c <= '9') || (!digitsAlone && ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z')));
  });
}

}  // namespace

// If q is a known kind, "q_7g3k@3" gives the item q_7g3k, without its version. An unknown kind, or
// fewer than four characters after the underscore, gives nothing.
std::string QueltFlowUses::UseIn(std::string_view text) {
  // So they are named where others can be chosen too: PDFs, and motions that come with the program.
  for (const std::string_view beginning : {"sheet:", "anim:"}) {
    if (text.starts_with(beginning)) text.remove_prefix(beginning.size());
  }
  if (text.starts_with("lib:")) {
    const QueltLibraryUsage::Uses motion = QueltLibraryUsage::Animations({std::string(text)});
    return motion.empty() ? std::string() : motion.front();
  }
  text = text.substr(0, text.find('/'));  // a question of a quiz
  const size_t line = text.find('_'), at = text.find('@');
  if (line == std::string_view::npos) return {};
  // In "a@b_c" the id is "a", and a substr from 4 would throw. With the min the rest is empty and
  // fails the length test.
  const std::string_view id = text.substr(0, at), rest = id.substr(std::min(line + 1, id.size()));
  const DocumentKind* kind = DocumentKindOf(text.substr(0, line));
  if (!kind || rest.size() < ShortestId || !IsPlain(rest)) return {};
  // IsPlain is true for an empty text, so an @ with nothing behind it has to be refused on its
  // own.
  if (at != std::string_view::npos && (at + 1 == text.size() || !IsPlain(text.substr(at + 1), true))) return {};
  return QueltLibraryUsage::Item(kind->id, id);
}

QueltLibraryUsage::Uses QueltFlowUses::Uses() {
  const int scene = TPSaver::SceneId();
  // What was found in another scene is dropped before anything is returned.
  if (scene != state->scene) state.Get() = {.scene = scene};
  if (scene < 1 || !ArePagesHere(scene)) return state->known;
  std::map<std::string, PageUses> now;
  bool isNew = false;
  ProjectRepository& pages = ProjectRepository::Instance();
  for (const std::string& id : pages.PageIds()) {
    // Asking the state for an unknown page adds an empty entry there, so afterwards it holds the
    // ids of `now` and those of deleted pages. With A and B known and C in place of B, it has
    // three and `now` two: so the sizes below tell of a deletion.
    PageUses& one = now[id] = std::move(state->pages[id]);
    ProjectRepository::Page latest = pages.TryGetPage(id);
    if (latest == one.page) continue;
    one = {latest, {}};
    if (latest) Collect(Record::ToTree(latest->Roots), one.uses);
    isNew = true;
  }
  isNew = isNew || now.size() != state->pages.size();
  state->pages = std::move(now);
  if (!isNew) return state->known;
  std::set<std::string> uses;
  for (const auto& [id, one] : state->pages) uses.insert(one.uses.begin(), one.uses.end());
  state->known = {uses.begin(), uses.end()};
  return state->known;
}

Task<bool> QueltFlowUses::WhenHere(int scene) {
  for (const double end = Clock::RealTime() + Patience; !ArePagesHere(scene);) {
    if (TPSaver::SceneId() != scene || Clock::RealTime() > end) co_return false;
    co_await RealSeconds(0.2f);
  }
  co_return true;
}

void QueltFlowUses::Boot() { QueltLibraryUsage::RegisterScene("scripts", &Uses, &WhenHere); }

}  // namespace Quelt::Creator
