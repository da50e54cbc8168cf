/*
 * Creates the events, lets the stage run for a second and then times a single opening of the
 * window together with its first frame. The check for a row comes after the clock has stopped.
 */
#include "app/Start.h"
#include "app/backend/session/UserData.h"
#include "app/older/editor/EventsListView.h"
#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/older/events/OlderRoom.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

// A thousand events in fifty groups, from asking for the window until it shows them.
MEASURE("older.list", "ms") {
  Stage stage(StartQuelt);
  UserData::Instance->isAdmin = true;
  QueltCreatorNet::SetRoomInfo(OlderRoom::ReadKey, "1");
  for (int i = 0; i < 1000; ++i) {
    const std::string number = std::to_string(i);
    QueltTriggerEventManager::Create({.id = number,
                                      .eventName = "Event " + number,
                                      .description = "Opens the next door",
                                      .groupName = "Room " + std::to_string(i % 50),
                                      .trigger = "ClickObject",
                                      .mainObject = "bell",
                                      .targetObjects = {{.isEvent = true, .kind = "ShowObject", .target = "lamp"}}});
  }
  stage.Run(1);
  // One run only: a second would call Open on a window that is already open.
  const double seconds = Quickest(1, [&] {
    QueltEventsScenariosUiManager::Ensure().Open();
    stage.Frame();
  });
  Expect(QueltEventsScenariosUiManager::Ensure().list().RowOf("0"), "The window shows no events");
  return seconds * 1000;
}
