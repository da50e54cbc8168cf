/*
 * Searches the documents of the open scene for blocks of certain types. HasAny answers from a set
 * of types remembered for each page, while HasFor walks the blocks each time because it also
 * compares their arguments. Allow puts the cheap question about the person first and asks about
 * the blocks only after it.
 */
#include "app/blocks/pages/SceneBlocks.h"

#include <set>

#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "base/Text.h"

namespace {

struct Known {
  ProjectRepository::Page page;  // an edit makes another document, since this one is held
  std::set<std::string, std::less<>> types;
};
PerRun<std::map<std::string, Known>> known;

// Gathers the types of nested blocks too, by calling itself for the statements of each branch.
void Note(const std::vector<UnifiedBlock>& blocks, std::set<std::string, std::less<>>& types) {
  for (const UnifiedBlock& block : blocks) {
    types.insert(block.Type);
    for (const UnifiedBranch& branch : block.Body) Note(branch.Statements, types);
  }
}

// A block in the socket fits any name. A literal has to be text: the number 3 doesn't match the
// name "3". Empty names are passed over, or an empty field would match a thing without a name.
bool Names(const SocketValue& value, std::span<const std::string> names) {
  if (value.block()) return true;
  const std::string* word = value.literal.get_ptr<const std::string*>();
  return word && std::ranges::any_of(names, [&](const std::string& name) {
           return !name.empty() && Text::EqualIgnoringCase(name, *word);
         });
}

// Type and name must meet in the same block; a block that doesn't fit can still hold one that
// does.
bool AnyFor(const std::vector<UnifiedBlock>& blocks, std::span<const std::string_view> types,
            std::span<const std::string> names) {
  return std::ranges::any_of(blocks, [&](const UnifiedBlock& block) {
    const bool fits = std::ranges::count(types, block.Type) && block.Arguments &&
                      std::ranges::any_of(*block.Arguments, [&](const auto& one) { return Names(one.second, names); });
    return fits || std::ranges::any_of(block.Body, [&](const UnifiedBranch& branch) {
             return AnyFor(branch.Statements, types, names);
           });
  });
}

}  // namespace

bool SceneBlocks::HasFor(std::span<const std::string_view> types, std::span<const std::string> names) {
  return std::ranges::any_of(ProjectRepository::Instance().PageIds(), [&](const std::string& id) {
    const ProjectRepository::Page page = ProjectRepository::Instance().TryGetPage(id);
    return page && AnyFor(page->Roots, types, names);
  });
}

bool SceneBlocks::Allow(const RoomPlayer* by, std::span<const std::string_view> types) {
  return (*mayDecide && (*mayDecide)(by)) || HasAny(types) || ScriptEffects::CausedBy(by, types);
}

bool SceneBlocks::HasAny(std::span<const std::string_view> wanted) {
  const std::vector<std::string_view> types = ScriptEffects::WithCauses(wanted);
  std::map<std::string, Known> now;
  bool found = false;
  for (const std::string& id : ProjectRepository::Instance().PageIds()) {
    Known& page = now[id] = std::move((*known)[id]);
    // Comparing the pointers is enough to notice an edit. A page that has no document gets an
    // empty set.
    if (ProjectRepository::Page latest = ProjectRepository::Instance().TryGetPage(id); latest != page.page) {
      page = {latest, {}};
      if (latest) Note(latest->Roots, page.types);
    }
    // Once something is found the search is skipped, but the loop goes on, so that the remaining
    // pages are carried over into the new map.
    found = found || std::ranges::any_of(types, [&](std::string_view type) { return page.types.contains(type); });
  }
  // Pages that are no longer listed drop out here, and their documents are let go.
  known = std::move(now);
  return found;
}
