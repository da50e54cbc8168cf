/*
 * Finds tasks and steps by id in a list nested one level deep, and works out the title and the
 * guide target that others see. Const lookup and editing share one path: Find calls Edit, which
 * searches the vector that SiblingsOf picked. The pointers lead into the block's own vectors, so
 * adding or removing tasks can leave them dangling.
 */
#include "app/activity/objectives/ObjectiveBlock.h"

#include "app/activity/conditions/TaskConditions.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/data/Merge.h"

namespace Quelt::Creator {

std::string TaskDef::Title() const {
  std::string words = title.Get();
  return words.empty() ? UI::QueltLoc::Get("objectives.task.untitled") : words;
}

std::string TaskDef::LeadsTo() const {
  constexpr std::array<std::string_view, 4> Elements{"zone", "point", "char", "object"};
  const std::string_view target = guide.target, kind = target.substr(0, target.find(':'));
  // "zone:a1" splits into kind "zone" and id "a1". A bare "zone" has no id, and without the size
  // check the substr after it would throw.
  const bool isGone = std::ranges::count(Elements, kind) && kind.size() < target.size() &&
                      !RuntimeMadeObject::WithId(target.substr(kind.size() + 1));
  return guide.ByCondition() || isGone ? TaskConditions::Get(done.kind).TargetOf(done) : guide.target;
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
  // SiblingsOf only returns a vector that holds the id, so the find below can't end at end().
  std::vector<TaskDef>* siblings = SiblingsOf(id);
  return siblings ? &*std::ranges::find(*siblings, id, &TaskDef::id) : nullptr;
}

std::string ObjectiveBlock::NewTaskId() { return Merge::NewId("task_"); }

}  // namespace Quelt::Creator
