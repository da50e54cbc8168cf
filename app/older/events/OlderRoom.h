#pragma once
#include "app/network/hub/RoomEntries.h"
#include "rooms/wire/UnsavedChanges.h"

namespace Quelt::Creator {

// What the room keeps of older events and tasks, and what the device that decides is asked.
struct OlderRoom {
  static constexpr const char *EventKey = "older.event.", *RunKey = "older.run.";  // with the event's id
  static constexpr const char* TasksKey = "older.tasks";
  static constexpr const char* ReadKey = "older.read";                   // all that was stored is here
  static constexpr const char* OddKey = "older.odd";                     // stored records that the program can't read
  static constexpr const char* TurnKey = UnsavedChanges::EventsChanged;  // counts what makers change
  static constexpr const char* WasKey = "older.was.";  // with the key of what they changed: as it is stored
  static constexpr const char* None = "-";             // it isn't
  static constexpr const char* SavedKey = UnsavedChanges::EventsSaved;  // the turn that was saved last

  static constexpr const char *AskPut = "older.put", *AskDelete = "older.delete", *AskArm = "older.arm",
                              *AskFire = "older.fire", *AskSaved = "older.saved";
  static constexpr const char *AskAddTask = "older.task.add", *AskRemoveTask = "older.task.remove",
                              *AskMoveTask = "older.task.move", *AskRunTasks = "older.tasks.run";

  static void Write(RoomTable changes);  // by the device that decides

  static bool Ready() { return !QueltCreatorNet::RoomInfo(ReadKey).empty(); }
  static double Now();          // seconds, by the room's clock
  static RoomValue NextTurn();  // makers have changed something: the scene isn't saved any more
};

}  // namespace Quelt::Creator
