#pragma once
#include "app/activity/objectives/QueltObjectives.h"

namespace Quelt::Creator {

// Tells the player here of new tasks and finished lists: at once, or when what has the screen lets it, as the list
// says.
class ObjectivesNews {
 public:
  static constexpr const char* WholeList = "*list";
  static constexpr double FreshSeconds = 7, AfterQuiet = 4;
  static bool Announce(QueltObjectives& list, const TaskDef* task);  // none: the whole list. False: say it otherwise
  static void Finished(QueltObjectives& list);
  static void Forgotten();  // with a session that is over; the tasks of the next one need no banner at that moment
  static bool Holds(const QueltObjectives& list);  // news of it wait, so that its guide waits too
  static bool IsFresh(const QueltObjectives& list, const TaskDef& task);
  static bool Tells(const QueltObjectives& list, const TaskDef& task);  // its banner is on the screen, or about to be
  static bool OpensCard(const QueltObjectives& list);  // on a phone the card itself is the banner; said once for each
  static void OnFrame();
};

}  // namespace Quelt::Creator
