/*
 * Connects task lists to the rest of the program in three stages of its start: records, conditions
 * and editing panels once it has loaded, the wrist menu before the first scene, and what works on
 * running lists after it. The functions before StartActivityObjectives are the answers that other
 * features call for later, such as whether a document may be read, whether an open task wants a
 * thing, or which places should stay in view. They look through the present lists when they are
 * called and keep no state of their own.
 */
#include "app/activity/cards/QueltInfo.h"
#include "app/activity/conditions/TaskMemory.h"
#include "app/activity/documents/RevealRules.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/objectives/BuiltInConditions.h"
#include "app/activity/objectives/ObjectiveBlocks.h"
#include "app/activity/objectives/ObjectiveChecks.h"
#include "app/activity/objectives/ObjectivesHandCard.h"
#include "app/activity/objectives/ObjectivesHud.h"
#include "app/activity/objectives/ObjectivesTab.h"
#include "app/activity/objectives/TaskInView.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/roles/RoleRows.h"
#include "app/making/editing/handles/PartInHand.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/ListMakers.h"
#include "app/people/moving/InTheWay.h"
#include "app/room/RoomTool.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

namespace {

// Documents that can be read once somebody has got to a task.
std::vector<RevealRules::Choice> RulesOfTasks() {
  std::vector<RevealRules::Choice> rules;
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    const auto add = [&](const TaskDef& task) {
      // Task task_1 of list 17 becomes "task:17/task_1"; what follows the colon has the form that
      // HasReached splits again.
      rules.push_back({"task:" + list->Id() + "/" + task.id,
                       Quelt::UI::QueltLoc::Get("docs.reveal.task", {list->Title(), task.Title()})});
    };
    for (const TaskDef& task : list->block().tasks) {
      add(task);
      // Steps can be chosen like tasks of their own, and come right after the task they belong to.
      std::ranges::for_each(task.steps, add);
    }
  }
  return rules;
}

bool HasReached(std::string_view listAndTask) {
  const auto place = QueltObjectives::Split(listAndTask);
  // Words that don't split into a list and a task hold nothing back, while a list that is gone or
  // hasn't begun does.
  if (!place) return true;
  const QueltObjectives* list = QueltObjectives::Find(place->list);
  if (!list || !list->Progress().Started()) return false;
  const ObjectiveView& view = list->View();
  const TaskDef* task = view.Find(place->task);
  // A finished list counts as reached throughout, also for a task it no longer has. Before that, a
  // task needs a state other than Open, or a place among the open ones, itself or through a step:
  // while step_2 of task_1 is open, task_1 is reached too.
  return list->Progress().finished > 0 || (task && view.StateOf(*task) != ObjectiveView::State::Open) ||
         std::ranges::any_of(view.open, [&](const TaskDef* open) {
           return open->id == place->task || view.ParentOf(*open)->id == place->task;
         });
}

// The list with which a role begins.
void BuildListOfRole(Node& section, QueltPlayerSetupPanel& panel) {
  CreatorUI::Label(section, "players.does.objectives", TextRole::BodyStrong);
  RoleRows::Things lists;
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    // An empty id means "no list" in the choice below, so a list without one can't be offered.
    if (!list->Id().empty()) lists.push_back({list->Id(), list->Name()});
  }
  // Without lists there is nothing to choose, so the section leads to the tool that makes them.
  if (lists.empty()) {
    CreatorLinks::ToTool(section, "players.does.objectives.none", "objectives");
    return;
  }
  CreatorUI::Hint(section, "players.does.objectives.hint");
  // Sorted before the empty choice goes in, which keeps "nothing" at the top whatever the names
  // are.
  lists = RoleRows::Sorted(std::move(lists));
  lists.insert(lists.begin(), {"", QueltLoc::Get("players.does.objectives.nothing")});
  // If the role's list no longer exists, the choice shows "nothing", but the role keeps the old id
  // until somebody chooses.
  CreatorLists::Dropdown(CreatorUI::LabelledRow(section, "players.does.objectives.list", 220),
                         [lists] { return lists; },
                         std::ranges::count(lists, panel.Role()->does.objectives, &CreatorLists::Option::id)
                             ? panel.Role()->does.objectives
                             : std::string(),
                         {&panel, [&panel](const std::string& chosen) {
                            // The choice comes later than the building of this row, and the panel
                            // may have no role by then.
                            if (!panel.Role()) return;
                            panel.Role()->does.objectives = chosen;
                            panel.Changed();
                          }});
}

// The thing of a task stays in the view, also before a hint leads there, and so does what carries it: a bell on a desk.
void TellFeet(std::vector<Vector3>& feet) {
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    if (!list->ForMe()) continue;
    for (const TaskDef* task : list->View().open) {
      const auto place = GuideTargets::Resolve(TaskConditions::Get(task->done.kind).TargetOf(task->done));
      // Only targets that resolve to a place with a shape are added; the others leave the view as
      // it is.
      if (place && place->shape) feet.push_back(place->position);
    }
  }
}

// Things that are only offered while somebody is asked for them.
void AnswerForTasks() {
  // The clue, look and item questions are about the player here, so AnOpenTaskAsks can answer
  // them: it passes over lists while that player edits or is offline.
  QueltInfo::clueIsAsked->Add([](const std::string& clue) {
    return QueltObjectives::AnOpenTaskAsks(
        [&](const TaskCondition& done) { return done.kind == "clue" && done.Target() == clue; });
  });
  QueltInfo::isWanted->Add([](const QueltInfo& card) {
    return QueltObjectives::AnOpenTaskAsks(
        [&](const TaskCondition& done) { return done.kind == "look" && done.Target() == card.Id(); });
  });
  // The quiz desk asks about any player, not just the one here. AnOpenTaskAsks would look at the
  // wrong progress, so this reads the progress of that player, or of their team, and builds a view
  // of it. That parses a text for each list until one matches, which makes it dearer than the
  // other questions.
  QuizDesk::TaskAsks->Add([](const RoomPlayer* by, const std::string& quiz) {
    return std::ranges::any_of(QueltObjectives::Present(), [&](const QueltObjectives* list) {
      const ObjectiveProgress progress = list->ProgressOf(by);
      const std::vector<const TaskDef*> open = ObjectiveView(list->block(), progress).open;
      return std::ranges::any_of(
          open, [&](const TaskDef* task) { return task->done.kind == "quiz" && task->done.Target() == quiz; });
    });
  });
  // Items are matched by BuiltInConditions, which gets the whole unit, where the questions above
  // compare one id.
  QueltItem::Asked->Add([](const ItemUnit& unit) {
    return QueltObjectives::AnOpenTaskAsks(
        [&](const TaskCondition& done) { return BuiltInConditions::AsksFor(done, unit); });
  });
}

}  // namespace

void StartActivityObjectives(Start& start) {
  start.Loaded([] {
    // Ties the kind "objectives" to its class, under the same constant that the class declares.
    QueltRecords::Add<QueltObjectives>(QueltObjectives::Kind);
    BuiltInConditions::Register();
    RegisterObjectiveBlocks();
    QueltInspectorTabs::Register<ObjectivesTab>();
    ObjectivesTab::FollowNames();
    ListMakers::Add("objectives", {"objective_lists", "objective_tasks"});
    QueltEditRail::Add<QueltObjectivesPanel>({.id = "objectives",
                                              .group = RoomTool::Group::Activities,
                                              .order = 2,
                                              .icon = "flag",
                                              .label = "objectives.panel.title"});
    ObjectiveChecks::Register();
    QueltPlayerSetupPanel::AddRoleRow(QueltPlayerSetupPanel::Tab::Does, &BuildListOfRole);
  });
  // The tool's button is there only while ObjectivesHandCard::Opens returns something, so what its
  // press does has something to work on.
  start.BeforeFirstScene([] {
    QueltWristMenu::AddStatus("objectives", "flag", &ObjectivesHud::OnWrist);
    RoomTools::Add({.id = "TaskOpens",
                    .group = RoomTool::Group::Wrist,
                    .icon = "flag",
                    .label = "objectives.open.quiz",
                    .press = &ObjectivesHandCard::Open,
                    .shown = [] { return ObjectivesHandCard::Opens() != nullptr; },
                    .face = &ObjectivesHandCard::Face});
  });
  // Boot comes first here, before the listeners and answers that go through the present lists.
  start.AfterFirstScene([] {
    QueltObjectives::Boot();
    TaskInView::Boot();
    InTheWay::FeetAsked->Listen(Action<std::vector<Vector3>&>(&TellFeet));
    // It doesn't matter where a list lies: what one holds of it are its tasks.
    Quelt::Editing::PartInHand->Add([](const Node& thing) {
      const auto* list = thing.Get<QueltObjectives>();
      // A thing without a list gives null and is left to other rules; a list counts only if it
      // stands on words of its own.
      return list && list->HidesMarker();
    });
    BuiltInConditions::Listen();
    ScriptHint::Boot();
    AnswerForTasks();
    // Both halves of the rule go in together: RulesOfTasks offers the choices to makers,
    // HasReached decides for players.
    RevealRules::Kinds->Put({.id = "task", .all = &RulesOfTasks, .met = &HasReached});
    Scenes::Kept().Add("QueltObjectivesHud").Add<ObjectivesHud>();
  });
}
