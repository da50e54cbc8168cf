/*
 * Tells whether one task has to wait for another, by walking backwards from it. Before gives what
 * a task directly waits for, Reaches follows that depth first, and Needs and WaitsForItself each
 * ask it with a fresh set of visited tasks. Find turns a reference into list and task; where the
 * task is null, Reaches goes no further.
 */
#include "app/activity/objectives/TaskOrder.h"

#include <set>

namespace Quelt::Creator {

namespace {

std::vector<TaskInList> Before(const TaskInList& task) {
  std::vector<TaskInList> before;
  for (const TaskDef& step : task.task->steps) before.push_back({task.list, &step});
  // Steps stand in for their parent: once it has some, neither its condition nor its place in the
  // list is looked at.
  if (!before.empty()) return before;
  if (task.task->done.kind == "tasks") {
    for (const std::string& reference : task.task->done.tasks) before.push_back(TaskOrder::Find(reference, task.list));
  }
  if (!task.list->block().IsOneAtATime()) return before;
  for (const TaskDef* one : task.list->block().All()) {
    if (one == task.task) break;
    if (one->steps.empty()) before.push_back({task.list, one});
  }
  return before;
}

// The set ends the walk where tasks wait in a circle. Each predecessor is compared with the goal
// before it is entered, so WaitsForItself can find its start again although that is already in the
// set.
bool Reaches(const TaskInList& from, const TaskDef* to, std::set<const TaskDef*>& seen) {
  if (!from.task || !seen.insert(from.task).second) return false;
  return std::ranges::any_of(Before(from),
                             [&](const TaskInList& one) { return one.task == to || Reaches(one, to, seen); });
}

}  // namespace

TaskInList TaskOrder::Find(std::string_view reference, const QueltObjectives* list) {
  const auto place = QueltObjectives::Split(reference);
  // A reference that names a list replaces the one passed in, even if no such list is found.
  if (place) list = QueltObjectives::Find(place->list);
  const TaskDef* task = list ? list->block().Find(place ? place->task : reference) : nullptr;
  return {list, task};
}

bool TaskOrder::Needs(TaskInList task, TaskInList other) {
  std::set<const TaskDef*> seen;
  return task.task == other.task || Reaches(task, other.task, seen);
}

bool TaskOrder::WaitsForItself(TaskInList task) {
  std::set<const TaskDef*> seen;
  return Reaches(task, task.task, seen);
}

}  // namespace Quelt::Creator
