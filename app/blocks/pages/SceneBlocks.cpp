#include "app/blocks/pages/SceneBlocks.h"

#include <set>

#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/pages/ProjectRepository.h"

namespace {

struct Known {
  ProjectRepository::Page page;  // an edit makes another document, since this one is held
  std::set<std::string, std::less<>> types;
};
PerRun<std::map<std::string, Known>> known;

void Note(const std::vector<UnifiedBlock>& blocks, std::set<std::string, std::less<>>& types) {
  for (const UnifiedBlock& block : blocks) {
    types.insert(block.Type);
    for (const UnifiedBranch& branch : block.Body) Note(branch.Statements, types);
  }
}

}  // namespace

bool SceneBlocks::Allow(const RoomPlayer* by, std::span<const std::string_view> types) {
  return (*mayDecide && (*mayDecide)(by)) || HasAny(types) || ScriptEffects::CausedBy(by, types);
}

bool SceneBlocks::HasAny(std::span<const std::string_view> wanted) {
  const std::vector<std::string_view> types = ScriptEffects::WithCauses(wanted);
  std::map<std::string, Known> now;
  bool found = false;
  for (const std::string& id : ProjectRepository::Instance().PageIds()) {
    Known& page = now[id] = std::move((*known)[id]);
    if (ProjectRepository::Page latest = ProjectRepository::Instance().TryGetPage(id); latest != page.page) {
      page = {latest, {}};
      if (latest) Note(latest->Roots, page.types);
    }
    found = found || std::ranges::any_of(types, [&](std::string_view type) { return page.types.contains(type); });
  }
  known = std::move(now);
  return found;
}
