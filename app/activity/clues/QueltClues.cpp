/*
 * Gathers clues from every registered source, along with those that were met or handed out, and
 * makes and recognises the ids they are known by. Lookups ask the sources anew each time through
 * ForEach, and only then turn to `met`, so what a source says now wins over what was remembered.
 * `knownClues` is shared by all methods, while `metHere` narrows the remembered ones to this room
 * in All. Load has to finish before clues from unread documents can turn up, which Search takes
 * care of by itself.
 */
#include "app/activity/clues/QueltClues.h"

#include <set>

#include "app/activity/clues/KitSettings.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Log.h"
#include "base/PerRoom.h"
#include "base/Random.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

// Counted before Slug trims it, so a slug may end up shorter.
constexpr size_t LongestSlug = 32;
constexpr int EndingPairs = 3;  // a letter and a digit each

struct KnownClues {
  std::vector<Own<IClueSource>> sources;
  std::map<std::string, SceneClue, std::less<>> met;
  std::set<std::string, std::less<>> given;  // by FreeId; perhaps nobody has saved them yet
};
PerRun<KnownClues> knownClues;
PerRoom<std::set<std::string, std::less<>>> metHere;  // others were met in other scenes, and nobody can find them here

ClueScope ScopeOf(QueltClues::Reach reach) {
  return {.uses = QueltLibraryUsage::SceneUses(), .library = reach == QueltClues::Editing};
}

// Clues without an id can't be given: they are left out.
template <class F>
void ForEach(QueltClues::Reach reach, F use) {
  const ClueScope scope = ScopeOf(reach);
  for (const auto& source : knownClues->sources) {
    // A source that throws loses only the rest of its own clues: those already passed to `use`
    // stay, and the next source is still asked.
    try {
      for (SceneClue& clue : source->Clues(scope)) {
        if (!clue.def.id.empty()) use(std::move(clue));
      }
    } catch (...) {
      LogEscaped("[Kit] a clue source failed", std::current_exception());
    }
  }
}

}  // namespace

std::vector<std::string> ClueScope::Documents(std::string_view kind) const {
  std::vector<std::string> ids;
  for (const std::string_view use : uses) {
    // The colon must follow at once, so that "item" doesn't match "items:i_7g3k", while "items"
    // gives "i_7g3k".
    if (use.starts_with(kind) && use.substr(kind.size()).starts_with(':'))
      ids.emplace_back(use.substr(kind.size() + 1));
  }
  return ids;
}

void QueltClues::Register(Own<IClueSource> source) { knownClues->sources.push_back(std::move(source)); }

std::vector<SceneClue> QueltClues::All(Reach reach) {
  std::vector<SceneClue> all;
  std::set<std::string, std::less<>> ids;
  ForEach(reach, [&](SceneClue clue) {
    // The first source to offer an id wins, in the order of registration. Remembered clues come
    // last and only fill gaps.
    if (ids.insert(clue.def.id).second) all.push_back(std::move(clue));
  });
  for (const auto& [id, clue] : knownClues->met) {
    if (metHere->contains(id) && ids.insert(id).second) all.push_back(clue);
  }
  std::ranges::stable_sort(
      all, [](const SceneClue& a, const SceneClue& b) { return Text::Order(a.def.Title(), b.def.Title()) < 0; });
  return all;
}

std::optional<SceneClue> QueltClues::Find(std::string_view id) {
  std::optional<SceneClue> found;
  if (id.empty()) return found;
  ForEach(Playing, [&](SceneClue clue) {
    if (!found && clue.def.id == id) found = std::move(clue);
  });
  // Unlike All, this doesn't look at `metHere`: a clue met in another scene can still be named
  // from its id.
  if (const auto known = knownClues->met.find(id); !found && known != knownClues->met.end()) found = known->second;
  return found;
}

// The id is taken by value, as a view could lose its text while the coroutine waits.
Task<std::optional<SceneClue>> QueltClues::Search(std::string id) {
  if (std::optional<SceneClue> known = Find(id)) co_return known;
  co_await Load();
  co_return Find(id);
}

Task<> QueltClues::Load() {
  std::vector<Task<>> reading;
  for (const auto& source : knownClues->sources) reading.push_back(source->Load(ScopeOf(Playing)));
  co_await AllOf(std::move(reading));
}

void QueltClues::Met(SceneClue clue) {
  if (clue.def.id.empty()) return;
  // Copied first, because the clue is moved into the map under this id. Meeting it again replaces
  // the older one.
  std::string id = clue.def.id;
  metHere->insert(id);
  knownClues->met.insert_or_assign(std::move(id), std::move(clue));
}

int QueltClues::Uses(std::string_view id) {
  int uses = 0;
  // Nothing is merged here: an id offered by two sources counts 2, though All lists it once.
  if (!id.empty()) ForEach(Editing, [&](const SceneClue& clue) { uses += clue.def.id == id; });
  return uses;
}

// ---- ids

std::string QueltClues::Slug(std::string_view words) {
  std::string slug;
  for (const char32_t letter : Text::Characters(Text::Decomposed(words))) {
    if (Text::IsMark(letter)) continue;
    const char32_t small = Text::Lower(letter);
    // Any run of other characters becomes one "_", and none at the start: " Key #2 " gives
    // "key_2".
    if ((small >= 'a' && small <= 'z') || (small >= '0' && small <= '9'))
      slug += static_cast<char>(small);
    else if (!slug.empty() && slug.back() != '_')
      slug += '_';
    if (slug.size() == LongestSlug) break;
  }
  return Text::Trim(slug, "_");
}

// Two devices can make a clue of the same words at once, and words of many scripts have no slug: only letters by chance
// keep such clues apart.
std::string QueltClues::FreeId(std::string_view words) {
  const std::string slug = Slug(words);
  std::set<std::string, std::less<>> taken = knownClues->given;
  ForEach(Editing, [&](const SceneClue& clue) { taken.insert(clue.def.id); });
  std::string id;
  do {
    id = (slug.empty() ? "clue" : slug) + "_";
    // Three pairs allow 260 * 260 * 260 = 17,576,000 endings for each slug.
    for (int i = 0; i < EndingPairs; ++i) {
      id += static_cast<char>('a' + Random::Shared().Below(26));
      id += static_cast<char>('0' + Random::Shared().Below(10));
    }
  } while (taken.contains(id));
  knownClues->given.insert(id);
  return id;
}

bool QueltClues::IsMadeFrom(std::string_view id, std::string_view words) {
  // Accepts the bare slug, a number or FreeId's ending: "knife", "knife_2", "knife_k3f0a1". The
  // {3} has to stay equal to EndingPairs, or new ids are no longer recognised.
  static const Pattern ending("^(_([0-9]+|([a-z][0-9]){3}))?$");
  const std::string slug = Slug(words), start = slug.empty() ? "clue" : slug;
  return id.starts_with(start) && ending.In(id.substr(start.size()));
}

ClueDef QueltClues::OfDocument(std::string_view document, std::string_view block, std::string_view name,
                               std::string_view words) {
  ClueDef clue;
  clue.id = "doc_" + Slug(document) + "_" + Slug(block);
  clue.title.Set(name);
  clue.text.Set(words);
  clue.picture = ClueDef::PictureNone;
  return clue;
}

}  // namespace Quelt::Creator
