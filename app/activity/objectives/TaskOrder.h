#pragma once
#include "app/activity/objectives/QueltObjectives.h"

namespace Quelt::Creator {

struct TaskInList {
  const QueltObjectives* list = nullptr;
  const TaskDef* task = nullptr;  // none: there is no such task
};

// Which tasks wait for which others: for those that their makers have named, for those before them where there is one
// at a time, and for their steps.
struct TaskOrder {
  static TaskInList Find(std::string_view reference, const QueltObjectives* list = nullptr);  // its own, if it has none
  static bool Needs(TaskInList task, TaskInList other);                                       // or it is the same
  static bool WaitsForItself(TaskInList task);  // so that nobody can ever do it
};

}  // namespace Quelt::Creator
