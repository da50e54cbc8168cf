/*
 * Connects lists of tasks to the block scripts: what dropdowns offer, commands that change
 * progress, triggers that fire on its news, and reporters that read it. RegisterObjectiveBlocks
 * ties these functions and classes to their block names. A task goes by "list/task" throughout:
 * AllTasks builds that id, TaskTrigger compares it and Find splits it again. Reporters answer 0 or
 * false when the list or task can't be found.
 */
#include "app/activity/objectives/ObjectiveBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/interface/notices/PlayNotice.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Flow = CreatorFlowBlocks;
using Net = QueltCreatorNet;

namespace {

constexpr const char *Lists = "creator.objective_lists", *Tasks = "creator.objective_tasks",
                     *HintNotice = "objectives.hint";

// ---- what one can choose

std::vector<NamedRecord> AllTasks() {
  constexpr size_t Longest = 30;
  std::vector<NamedRecord> lists, all;
  for (const QueltObjectives* list : QueltObjectives::Present()) lists.push_back({list->Id(), list->Name()});
  // Sorting works on plain records, so the list is looked up again by id; if it isn't found, it
  // adds no tasks.
  for (const NamedRecord& one : RecordLists::Sorted(std::move(lists))) {
    const QueltObjectives* list = QueltObjectives::Find(one.id);
    for (const TaskDef* task : list ? list->block().All() : std::vector<const TaskDef*>()) {
      std::string title = task->Title();
      if (Text::Length(title) > Longest) title = Text::Cut(title, Longest - 2) + "...";
      // The list's name follows the title, so equal titles in different lists can be told apart.
      // The id has the same shape as the one that OnNews puts together, and triggers depend on
      // that.
      all.push_back({one.id + "/" + task->id, title + " (" + one.name + ")"});
    }
  }
  return all;
}

// ---- commands

void StartList(ScriptRun run, Choice list, std::optional<Choice> audience) {
  // Here an unknown list is reported to the script; CompleteTask and AddTask pass their ids on
  // unchecked.
  if (!QueltObjectives::Find(list)) return Flow::Missing("Start objectives", "no such list in this scene.");
  QueltObjectives::StartFor(list, Flow::PlayersOrAll(audience, run));
}

void CompleteTask(ScriptRun run, std::optional<Choice> action, Choice task, std::optional<Choice> audience) {
  // Case and outer spaces don't matter, and " Skipped" counts as well. Whatever doesn't start with
  // "skip" completes the task.
  const bool skip = Text::Lower(Text::Trim(action.value_or(Choice()))).starts_with("skip");
  QueltObjectives::CompleteFor(task, Flow::PlayersOrAll(audience, run), skip, run.TriggerActor);
}

void AddTask(ScriptRun run, std::string text, Choice list, std::optional<Choice> audience) {
  QueltObjectives::AddTaskFor(list, text, Flow::PlayersOrAll(audience, run));
}

void Hint(ScriptRun run, std::string text, std::optional<Choice> audience) {
  ScriptHint::Show(text, Flow::PlayersOf(audience, run));
}

// ---- what scripts hear

// The device that keeps the progress tells it, once in the room.
class TaskTrigger : public FeatureTrigger {
 protected:
  explicit TaskTrigger(std::string what) : what_(std::move(what)) {}
  // News about a task is named "list/task", news without one by the list's id alone, so a single
  // comparison serves task and list triggers. Progress of one's own fires plainly; shared progress
  // fires for the room, about the player who caused it or, if that player can't be found, about
  // the people in the news.
  void OnNews(const QueltObjectives::News& news) {
    const std::string what = news.list.Id() + (news.task ? "/" + news.task->id : "");
    if (what != what_) return;
    if (!news.list.block().IsShared()) return Fire();
    const RoomPlayer* by = Net::WhoIs(news.by);
    FireForRoom(what, by ? ScriptRun::About(by) : ScriptRun::About(news.people));
  }
  const std::string what_;
};

// The three triggers differ only in the dropdown they read and the news they hear; matching and
// firing stay in TaskTrigger.
class TaskDoneTrigger final : public TaskTrigger {
 public:
  explicit TaskDoneTrigger(BlockParameters& inputs) : TaskTrigger(inputs.GetDropdown("task")) {}

 private:
  void Hook() override { Hear(*QueltObjectives::TaskDone, &TaskDoneTrigger::OnNews); }
};
class TaskMissedTrigger final : public TaskTrigger {
 public:
  explicit TaskMissedTrigger(BlockParameters& inputs) : TaskTrigger(inputs.GetDropdown("task")) {}

 private:
  void Hook() override { Hear(*QueltObjectives::TaskMissed, &TaskMissedTrigger::OnNews); }
};
class ListDoneTrigger final : public TaskTrigger {
 public:
  explicit ListDoneTrigger(BlockParameters& inputs) : TaskTrigger(inputs.GetDropdown("list")) {}

 private:
  void Hook() override { Hear(*QueltObjectives::ListDone, &ListDoneTrigger::OnNews); }
};

// ---- what scripts ask. Of one's own list it is one's own progress, else that of the team or of everybody.

// The holder of a list, or of one of its tasks.
HeldBy HolderOf(const std::string& id) {
  // "a/task_1" gives "a". An id without a slash stays whole, since find then returns npos, so this
  // takes ids of lists and of tasks alike.
  const QueltObjectives* list = QueltObjectives::Find(std::string_view(id).substr(0, id.find('/')));
  // An unknown list counts as the room's. Once Room is ruled out here, a shared list can only be a
  // team's.
  if (!list || list->block().scope == ObjectiveBlock::Room) return HeldBy::Room;
  return list->block().IsShared() ? HeldBy::Team : HeldBy::Person;
}

// Does the steps that reporters about a whole list have in common; value gets the view of who's
// progress and returns the number.
template <class F>
float OfList(const RoomPlayer* who, const std::string& id, F value) {
  const QueltObjectives* list = QueltObjectives::Find(id);
  if (!list) return 0;
  const ObjectiveProgress progress = list->ProgressOf(who);
  return static_cast<float>(value(ObjectiveView(list->block(), progress)));
}

float CurrentTask(const RoomPlayer* who, const std::string& id) {
  return OfList(who, id, [](const ObjectiveView& view) {
    if (!view.Current()) return 0;
    const auto found = std::ranges::find(view.tasks, view.ParentOf(*view.Current()));
    // Counts from 1, so the third task reads 3 and 0 stays free for no current task. The cast is
    // needed because both returns of the lambda must have the same type.
    return static_cast<int>(found - view.tasks.begin()) + 1;
  });
}

float TasksDone(const RoomPlayer* who, const std::string& id) {
  return OfList(who, id, [](const ObjectiveView& view) { return view.DoneCount(); });
}

struct OneTask {
  const QueltObjectives* list;
  const TaskDef* task;
};
// Gives nothing if the id can't be split, the list isn't there or the task isn't in it. In a
// result both pointers are therefore set; they are borrowed and not meant to be stored.
std::optional<OneTask> Find(const std::string& listAndTask) {
  const auto place = QueltObjectives::Split(listAndTask);
  const QueltObjectives* list = place ? QueltObjectives::Find(place->list) : nullptr;
  const TaskDef* task = list ? list->block().Find(place->task) : nullptr;
  return task ? std::optional(OneTask{list, task}) : std::nullopt;
}

float TimeLeft(const RoomPlayer* who, const std::string& id) {
  const auto found = Find(id);
  if (!found) return 0;
  const ObjectiveProgress progress = found->list->ProgressOf(who);
  const ObjectiveView view(found->list->block(), progress);
  // The limit is taken from the task that Timed names, which may be another than the one asked
  // about, while the state is that of the task itself.
  const TaskDef& timed = view.Timed(*found->task);
  const ObjectiveView::State state = view.StateOf(*found->task);
  // 0 also stands for a task without a limit and for one that is neither open nor going, so
  // scripts can't tell these from time that has run out.
  if (timed.time.limit <= 0 || (state != ObjectiveView::State::Open && state != ObjectiveView::State::Going)) return 0;
  const auto began = [&](const TaskDef& task) { return progress.since.contains(task.id); };
  // In a checklist the time runs once the list has started. One at a time, it runs only when the
  // timed task or one of its steps has begun; until then a limit of 60 reads 60.
  const bool runs = progress.Started() &&
                    (!found->list->block().IsOneAtATime() || began(timed) || std::ranges::any_of(timed.steps, began));
  if (!runs) return timed.time.limit;
  // EndOf and Now are in milliseconds: 4500 left reads 4.5, and a moment already past reads 0
  // instead of a negative number.
  return std::max(static_cast<float>(view.EndOf(timed) - QueltObjectives::Now()) / 1000, 0.0f);
}

bool TaskIsDone(const RoomPlayer* who, const std::string& id) {
  const auto found = Find(id);
  if (!found) return false;
  const ObjectiveProgress progress = found->list->ProgressOf(who);
  return ObjectiveView(found->list->block(), progress).StateOf(*found->task) == ObjectiveView::State::Done;
}

}  // namespace

void ScriptHint::Show(std::string_view words, const std::vector<RoomPlayer*>& people) {
  if (!Text::IsBlank(words)) Net::Notice(HintNotice, std::string(words), people);
}

void ScriptHint::Boot() {
  Net::KeepUntilHeard(HintNotice);
  // The last function names the block under which RegisterObjectiveBlocks registers Hint, so
  // renaming that block has to reach both places.
  Net::OnNotice(
      HintNotice,
      [](RoomPlayer*, const std::string& words) {
        UI::PlayNotice::ShowIcon(UI::QueltLoc::Get("objectives.hint.toast", {words}), "lightbulb");
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"objectives_hint"}); });
}

void RegisterObjectiveBlocks() {
  RecordLists::AddByName(
      Lists, +[]() -> const std::vector<QueltObjectives*>& { return QueltObjectives::Present(); },
      "flow.objectives.unknown");
  RecordLists::Add(Tasks, &AllTasks, "flow.objectives.unknownTask");
  // Task labels carry the name of their list, so a change refreshes both dropdowns.
  QueltObjectives::Changed->Listen(Action<>([] {
    for (const char* list : {Lists, Tasks}) DynamicDropdownRegistry::Changed(list);
  }));
  using Blocks = BlockCommandRegistry;
  // Parameter names stand in the order of the function's arguments after run; reordering one side
  // alone would mix up the inputs.
  Blocks::Register("objectives_start", {"list", "audience"}, &StartList);
  Blocks::Register("objectives_complete", {"action", "task", "audience"}, &CompleteTask);
  Blocks::Register("objectives_add_task", {"text", "list", "audience"}, &AddTask);
  Blocks::Register("objectives_hint", {"text", "audience"}, &Hint);
  Blocks::Register<TaskDoneTrigger>("trigger_task_done");
  Blocks::Register<TaskMissedTrigger>("trigger_task_missed");
  Blocks::Register<ListDoneTrigger>("trigger_list_done");
  // The last argument picks the dropdown and thereby the id that arrives: a list's for the first
  // two, "list/task" for the other two.
  ValueReporters::Register("reporter_objectives_current", &CurrentTask, Lists);
  ValueReporters::Register("reporter_objectives_done", &TasksDone, Lists);
  ValueReporters::Register("reporter_task_time_left", &TimeLeft, Tasks);
  BoolReporters::Register("reporter_task_is_done", &TaskIsDone, Tasks);
  BuildsOn::Add("objectives", {"reporter_objectives_", "reporter_task_"});
  for (const char* block :
       {"reporter_objectives_current", "reporter_objectives_done", "reporter_task_time_left", "reporter_task_is_done"})
    SharedValues::Add(block, &HolderOf);
}

}  // namespace Quelt::Creator
