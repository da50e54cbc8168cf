/*
 * Hooks the older events into the program: rooms get a LegacyEvents node, and after the first
 * scene each part boots once.
 */
#include "app/older/events/EventRunner.h"
#include "app/older/events/EventTriggers.h"
#include "app/older/events/LegacyEvents.h"
#include "app/older/events/QueltEventsInfoMenu.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

void StartOlderEvents(Start& start) {
  start.Loaded([] { AddToRooms([](Scene& scene) { scene.Add("LegacyEvents").Add<LegacyEvents>(); }); });
  start.AfterFirstScene([] {
    // Makes the list behind Find and queltEventsList, so nothing may call those before this line
    // has run.
    QueltTriggerEventManager::Boot();
    QueltEventsScenarios::Boot();
    EventRunner::Boot();
    EventTriggers::Boot();
    LegacyEvents::Boot();
    QueltEventsInfoMenu::Boot();
  });
}
