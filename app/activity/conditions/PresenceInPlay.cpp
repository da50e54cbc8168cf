/*
 * Tells how much of a thing learners can find, from what features declare away and from the
 * visibility of it and all it hangs under.
 */
#include "app/activity/conditions/PresenceInPlay.h"

#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

bool PresenceInPlay::ByScript(const RuntimeMadeObject& thing, std::span<const std::string_view> blocks) {
  const std::string names[]{thing.objectApiID, ObjectSelectorRegistry::LabelOf(&thing.node()), thing.node().name};
  return SceneBlocks::HasFor(blocks, names);
}

Presence::Is PresenceInPlay::Of(const RuntimeMadeObject& thing) {
  constexpr std::string_view Shows[]{"appearance_set_visibility", "appearance_inverse_visibility"};
  if ((*StaysAway)(thing)) return Presence::Away;
  // A hidden parent hides its children too, so each hidden one on the way up needs a script block
  // of its own.
  for (const RuntimeMadeObject* at = &thing; at; at = at->HangsUnder()) {
    if (!ElementCalls::ShownInRoom(*at) && !ByScript(*at, Shows)) return Presence::Unseen;
  }
  return Presence::Here;
}

}  // namespace Quelt::Creator
