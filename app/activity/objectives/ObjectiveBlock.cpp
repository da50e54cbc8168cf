#include "app/activity/objectives/ObjectiveBlock.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/data/Merge.h"

namespace Quelt::Creator {

std::string TaskDef::Title() const {
  std::string words = title.Get();
  return words.empty() ? UI::QueltLoc::Get("objectives.task.untitled") : words;
}

std::vector<const TaskDef*> ObjectiveBlock::All() const {
  std::vector<const TaskDef*> all;
  for (const TaskDef& task : tasks) {
    all.push_back(&task);
    for (const TaskDef& step : task.steps) all.push_back(&step);
  }
  return all;
}

const TaskDef* ObjectiveBlock::Find(std::string_view id) const { return const_cast<ObjectiveBlock*>(this)->Edit(id); }

const TaskDef* ObjectiveBlock::ParentOf(std::string_view id) const {
  const auto found = std::ranges::find_if(
      tasks, [&](const TaskDef& task) { return std::ranges::count(task.steps, id, &TaskDef::id) > 0; });
  return found == tasks.end() ? nullptr : &*found;
}

std::vector<TaskDef>* ObjectiveBlock::SiblingsOf(std::string_view id) {
  if (std::ranges::count(tasks, id, &TaskDef::id)) return &tasks;
  const TaskDef* parent = ParentOf(id);
  return parent ? &const_cast<TaskDef*>(parent)->steps : nullptr;
}

TaskDef* ObjectiveBlock::Edit(std::string_view id) {
  std::vector<TaskDef>* siblings = SiblingsOf(id);
  return siblings ? &*std::ranges::find(*siblings, id, &TaskDef::id) : nullptr;
}

std::string ObjectiveBlock::NewTaskId() { return Merge::NewId("task_"); }

}  // namespace Quelt::Creator
