#pragma once
#include "base/Action.h"
#include "base/PerRun.h"

class RoomPlayer;

// Sees to it that what concerns the whole room starts a script once. Every device that hears of an event says so here,
// in the same words. The one that decides runs the script and tells the others. They remember the event until then: if
// that device is gone before, the next one to decide runs the script.
class RoomRuns {
 public:
  static void Boot();
  static void Once(const std::string& event, Action<> run);

  // Whether something happens to this person for the first time in that start of a page. Their role, say, is news again
  // each time that they come back. None: who plays here.
  static bool FirstTime(const std::string& event, int32_t start, const RoomPlayer* who);
  static void ForgetFirstTimes();  // pages begin anew, and count their starts from one
};
