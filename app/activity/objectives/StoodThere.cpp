/*
 * Remembers for which "reach" tasks the player stood at the place already when the tasks began.
 * Note fills the set anew, Leave takes out a key once the feet are elsewhere, and Has tells
 * whether a task still waits for that.
 */
#include "app/activity/objectives/StoodThere.h"

#include "app/activity/objectives/QueltObjectives.h"

namespace Quelt::Creator {

namespace {

PerRun<std::set<std::string, std::less<>>> places;  // "17/task_1"

std::string KeyOf(std::string_view list, std::string_view task) { return std::string(list).append("/").append(task); }

bool IsAt(const QueltObjectives& list, const TaskDef& task, Vector3 feet) {
  constexpr std::string_view Reach = "reach";
  return task.done.kind == Reach && TaskConditions::Get(Reach).Met(task.done, {list, feet, feet});
}

}  // namespace

void StoodThere::Note(Vector3 feet) {
  places->clear();
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    for (const TaskDef* task : list->block().All()) {
      if (IsAt(*list, *task, feet)) places->insert(KeyOf(list->Id(), task->id));
    }
  }
}

void StoodThere::Leave(Vector3 feet) {
  std::erase_if(*places, [&](const std::string& key) {
    const auto place = QueltObjectives::Split(key);
    const QueltObjectives* list = place ? QueltObjectives::Find(place->list) : nullptr;
    // Keys whose list or task has been removed go as well, so none stays behind that nobody could
    // ever leave.
    if (!list) return true;
    const std::vector<const TaskDef*> tasks = list->block().All();
    const auto task = std::ranges::find(tasks, place->task, &TaskDef::id);
    return task == tasks.end() || !IsAt(*list, **task, feet);
  });
}

bool StoodThere::Has(std::string_view list, std::string_view task) {
  // The first check spares building a key when nothing is remembered.
  return !places->empty() && places->contains(KeyOf(list, task));
}

}  // namespace Quelt::Creator
