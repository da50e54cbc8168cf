/*
 * Hands the set-up of the block language to the program's start: its reporters, events, messages,
 * variables and dropdowns, then what runs and keeps the room's scripts. The two reporters here
 * tell whether a named thing can be seen.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/RoomRuns.h"
#include "app/blocks/language/events/Events.h"
#include "app/people/pointing/Presence.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Program.h"

namespace {

// A thing that isn't there is neither.
bool IsVisible(ExecutableContext*, const std::string& target) {
  const Node* thing = ObjectSelectorRegistry::GetObject(target);
  if (!thing) return false;
  auto* element = thing->Get<RuntimeMadeObject>();
  // An element has to show its mesh and must not be away; for other things it is enough to be
  // active.
  return element ? element->isMeshVisible && Presence::Of(*thing) != Presence::Away : thing->active();
}

bool IsHidden(ExecutableContext*, const std::string& target) {
  // Looks for the thing first, because IsVisible also says false for a missing one, which would
  // then count as hidden.
  return ObjectSelectorRegistry::GetObject(target) && !IsVisible(nullptr, target);
}

void RegisterLanguage() {
  BoolReporters::Register("reporter_is_visible", &IsVisible);
  BoolReporters::Register("reporter_is_hidden", &IsHidden);
  RegisterRoomEvents();
  RegisterMessages();
  RegisterVariables();
  RegisterLanguageDropdowns();
  ObjectSelectorRegistry::RegisterDropdowns();
}

}  // namespace

void StartBlocksLanguage(Start& start) {
  start.Loaded(RegisterLanguage);
  start.Loaded(RoomRuns::Boot);
  start.Loaded(LastingScripts::Boot);
  start.Loaded(ElementTemplates::AddToAll<ObjectSelectorItem>);
  start.BeforeFirstScene(FrameMethods::Bootstrap);
}
