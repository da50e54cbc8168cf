#pragma once
#include "app/activity/objectives/QueltObjectives.h"

namespace Quelt::Creator {

// The windows of a list, for who plays: all its tasks, and how it went.
class ObjectivesWindows {
 public:
  static void ShowList(QueltObjectives& list);
  static void ToggleList(QueltObjectives* list);  // none: only closes it
  static void Follow();                           // a list has changed
  static void ShowFinished(const QueltObjectives& list);
  static void HideFinished();
  static bool FinishedIsOpen();

 private:
  static void FillList(QueltObjectives& list);
  static void AddRow(Node& body, QueltObjectives& list, const TaskDef& task, bool isStep);
  static std::string AboutTask(const QueltObjectives& list, const TaskDef& task, bool isCurrent);
};

}  // namespace Quelt::Creator
