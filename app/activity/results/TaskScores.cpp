// What lists of tasks say of people: to the rules, to whoever leads the class, and in the results.
#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/results/HostWork.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreSources.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/hub/QueltSessions.h"

namespace Quelt::Creator {

using TaskChoice = ScoreEventDef::Choice;
using Choices = std::vector<TaskChoice>;
using News = QueltObjectives::News;
using UI::QueltLoc;

namespace {

// Sorts a copy of the pointers, so Present() keeps its own order. The lists aren't owned here.
std::vector<const QueltObjectives*> Sorted() {
  std::vector<const QueltObjectives*> lists(QueltObjectives::Present().begin(), QueltObjectives::Present().end());
  std::ranges::sort(lists,
                    [](const auto* one, const auto* other) { return Text::Order(one->Name(), other->Name()) < 0; });
  return lists;
}

Choices Lists() {
  Choices choices;
  for (const QueltObjectives* list : Sorted()) choices.push_back({list->Id(), list->Name()});
  return choices;
}

// Offers two forms of target: "a" for any task of list a, and "a/3" for its task 3. HearTask() and
// CheckTask() build and split the same form, so the slash has to stay the same in all three.
Choices Tasks() {
  Choices choices;
  for (const QueltObjectives* list : Sorted()) {
    choices.push_back({list->Id(), QueltLoc::Get("score.event.anyTaskOf", {list->Name()})});
    for (const TaskDef* task : list->block().All())
      choices.push_back({list->Id() + "/" + task->id, task->Title() + " (" + list->Name() + ")"});
  }
  return choices;
}

// A task with steps counts for the rules that name it: "any task" means what people do, and that are its steps.
void HearTask(const char* event, const char* why, const News& news) {
  // News of a list as a whole has no task to raise an event for.
  if (!news.task) return;
  if (!news.task->steps.empty()) {
    const std::string target = news.list.Id() + "/" + news.task->id;
    // Raised only if a rule has exactly this target, so finishing the last step doesn't also earn
    // the points for "any task" once more for the task around it.
    if (std::ranges::count(QueltScore::Setup().rules, target, &ScoreRule::target))
      ScoreEvents::Raise({.id = event, .target = target, .why = {why, {news.task->Title()}}}, news.people);
  } else {
    // Without steps, the list is the target and the task is the detail: task 3 of list a goes out
    // as "a" and "3", not as "a/3".
    ScoreEvents::Raise(
        {.id = event, .target = news.list.Id(), .detail = news.task->id, .why = {why, {news.task->Title()}}},
        news.people);
  }
}

// Learners' devices are believed only about tasks that the space has.
std::optional<bool> CheckTask(const RoomPlayer&, ScoreHappened& happened) {
  const size_t slash = happened.target.find('/');  // a task with steps stands in the target
  // Both forms lead to the same task: "a/3" gives list a and id 3, and so does "a" with the detail
  // 3. Without a slash, substr(0, npos) below keeps the whole target as the list.
  const std::string id = slash == std::string::npos ? happened.detail : happened.target.substr(slash + 1);
  const QueltObjectives* list = QueltObjectives::Find(happened.target.substr(0, slash));
  // Whatever value and skill the device sent are dropped, so it can't set its own points.
  happened.value = 0;
  happened.skill.clear();
  return list && std::ranges::any_of(list->block().All(), [&](const TaskDef* task) { return task->id == id; });
}

bool WasQuick(const BadgeDef& badge, const ScoreHappened& happened, RoomPlayer* player) {
  const QueltObjectives* list = QueltObjectives::Find(badge.target);
  if (!list || badge.target != happened.target) return false;
  const ObjectiveProgress progress = list->ProgressOf(player);
  // Progress may not have its end yet when this is asked; the time then runs up to now.
  const int64_t end = progress.finished > 0 ? progress.finished : QueltObjectives::Now();
  // Times are in milliseconds and badge.n in minutes: 5 allows 300000, so a list done in 240000
  // holds, and one that took exactly 300000 does too.
  return progress.Started() && badge.n * 60000 >= static_cast<float>(end - progress.started);
}

using Begun = std::vector<std::pair<const QueltObjectives*, ObjectiveProgress>>;

// A script may give people the same tasks with other words, and skips what was left of the former list.
bool HasTakenOver(const Begun::value_type& later, const Begun::value_type& former) {
  // The later start keeps a list from taking over itself. Words of tasks may differ, but their ids
  // must be the same, in the same order.
  return former.second.finished > 0 && !former.second.skipped.empty() && later.second.started > former.second.started &&
         later.first->Title() == former.first->Title() &&
         std::ranges::equal(later.first->block().tasks, former.first->block().tasks, {}, &TaskDef::id, &TaskDef::id);
}

// The lists that somebody has begun, each once.
Begun ListsOf(const RoomPlayer* player) {
  Begun all, lists;
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    // A null player means whoever is at this device, whose progress the list holds itself.
    ObjectiveProgress progress = player ? list->ProgressOf(player) : list->Progress();
    if (progress.Started()) all.emplace_back(list, std::move(progress));
  }
  for (const auto& one : all) {
    // Each list is compared with all that were begun, not only with those kept, so in a row of
    // three that replace each other only the last remains.
    if (std::ranges::none_of(all, [&](const auto& other) { return HasTakenOver(other, one); })) lists.push_back(one);
  }
  return lists;
}

// How many tasks somebody has done, of those that the lists need that they have begun.
std::pair<int, int> CountOf(const RoomPlayer* player) {
  // Optional tasks count on neither side: of four leaves with one optional, that one and two
  // others done gives 2 of 3.
  int done = 0, of = 0;
  for (const auto& [list, progress] : ListsOf(player)) {
    const ObjectiveView view(list->block(), progress);
    for (const TaskDef* leaf : view.leaves) {
      of += !view.IsOptional(*leaf);
      done += progress.IsDone(leaf->id) && !view.IsOptional(*leaf);
    }
  }
  return {done, of};
}

void Describe(RoomPlayer* player, Json& state) {
  const auto [done, of] = CountOf(player);
  // Without any needed task the key is left out, rather than sent as 0 of 0.
  if (of) state["objectives"] = {{"done", done}, {"of", of}};
}

}  // namespace

void ScoreSources::AddTasks() {
  // Both task events go through CheckTask(), which accepts a target with or without a task in it.
  ScoreEvents::Register({.id = "task.done",
                         .targets = &Tasks,
                         .check = &CheckTask,
                         .triggers = {"trigger_task_done", "trigger_list_done"}});
  ScoreEvents::Register({.id = "task.missed", .targets = &Tasks, .check = &CheckTask});
  ScoreEvents::Register({.id = "list.done", .targets = &Lists});
  ScoreEvents::Register({.id = "hint.shown", .targets = &Lists});
  // The badge is weighed when a list is done, and WasQuick() then compares the time with the
  // badge's limit.
  ScoreEvents::Conditions->push_back({.when = BadgeDef::ListUnder,
                                      .event = "list.done",
                                      .targetKey = "score.badges.list",
                                      .targets = &Lists,
                                      .holds = &WasQuick});
  ScoreEvents::Conditions->push_back({.when = BadgeDef::NoHints,
                                      .event = "list.done",
                                      .slip = "hint.shown",
                                      .targetKey = "score.badges.list",
                                      .targets = &Lists});
  QueltObjectives::TaskDone->Listen(
      Action<const News&>([](const News& news) { HearTask("task.done", "score.why.taskDone", news); }));
  QueltObjectives::TaskMissed->Listen(
      Action<const News&>([](const News& news) { HearTask("task.missed", "score.why.taskMissed", news); }));
  // Raised directly, since HearTask() needs a task and would drop this news.
  QueltObjectives::ListDone->Listen(Action<const News&>([](const News& news) {
    ScoreEvents::Raise(
        {.id = "list.done", .target = news.list.Id(), .why = {"score.why.listDone", {news.list.Title()}}}, news.people);
  }));
  QueltObjectives::HintShown->Listen(
      Action<const News&>([](const News& news) { HearTask("hint.shown", "score.why.hint", news); }));
  QueltSessions::DescribePlayer->Listen(Action<RoomPlayer*, Json&>(&Describe));
}

// ---- for whoever leads the class

HostWork HostWork::Of(const RoomPlayer& player) {
  HostWork work;
  const int64_t now = QueltObjectives::Now();
  bool started = false, unfinished = false;
  // Chosen so that the first finished list replaces both through min and max.
  int64_t first = now, last = 0;  // of the lists that are over
  // Of several lists, the first is on their card unless they turn to another.
  const std::string_view turnedTo = QueltCreatorNet::Info(&player, QueltObjectives::TurnedToKey);
  std::string shown;
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    const ObjectiveProgress progress = list->ProgressOf(&player);
    if (!progress.Started()) continue;
    started = true;
    if (progress.finished > 0) {
      first = std::min(first, progress.started);
      last = std::max(last, progress.finished);
      continue;
    }
    unfinished = true;
    const TaskDef* task = ObjectiveView(list->block(), progress).Current();
    // The card keeps the name that sorts first: with B on it, A takes its place, while C or
    // another B stays behind. Once the card has the list they turned to, all others stay behind.
    const bool isBehind = !work.task.empty() && (work.list == turnedTo || shown <= list->Name());
    // The list they turned to gets past isBehind whatever its name; without a current task, no
    // list can take the card.
    if (!task || (isBehind && list->Id() != turnedTo)) continue;
    shown = list->Name();
    work.task = task->Title();
    work.list = list->Id();
    work.id = task->id;
    // Milliseconds to seconds; a start later than now counts as 0 rather than as negative time.
    work.seconds = static_cast<double>(std::max<int64_t>(now - progress.Began(task->id), 0)) / 1000;
  }
  // With every begun list over, this is the time from the first start to the last end, gaps
  // included: lists from 0 to 60 s and from 90 to 120 s give 120.
  if (started && !unfinished) work.seconds = static_cast<double>(std::max<int64_t>(last - first, 0)) / 1000;
  std::tie(work.done, work.of) = CountOf(&player);
  // The order decides: being away hides all else, and only somebody with a task on the card can
  // need help. Whoever hasn't started any list counts as at work.
  work.state = QueltCreatorNet::IsAway(&player)                   ? Away
               : started && !unfinished                           ? Done
               : !work.task.empty() && work.seconds >= StuckAfter ? NeedsHelp
                                                                  : AtWork;
  return work;
}

std::string HostWork::Words() const {
  // A current task goes before any words on the state, so the texts below are for people without
  // one.
  if (!task.empty()) return task;
  if (FellShort()) return QueltLoc::Get("objectives.list.done", {done, of});
  return QueltLoc::Get(state == Done ? "score.host.allDone" : "score.host.noTask");
}

// ---- in the results

std::string ResultFigures::Tasks() {
  int missed = 0;
  for (const auto& [list, progress] : ListsOf(nullptr)) missed += static_cast<int>(progress.missed.size());
  const auto [done, of] = CountOf(nullptr);
  // Without needed tasks there is no line at all, even if some were missed.
  if (!of) return {};
  std::string words = QueltLoc::Get("score.results.objectivesLine", {done, of});
  if (missed) words += "  ·  " + QueltLoc::Plural("score.results.missed", missed, {missed});
  return words;
}

// Lists that are called the same are parts of one for those who worked on them.
std::vector<ResultFigures::List> ResultFigures::Lists() {
  constexpr size_t Few = 2;  // tasks that the line above says all of, once they are done
  struct Part {
    List list;
    size_t tasks = 0;
    int64_t from = 0, to = 0;
  };
  std::vector<Part> parts;
  for (const auto& [one, progress] : ListsOf(nullptr)) {
    const std::string title = one->Title();
    auto part = std::ranges::find(parts, title, [](const Part& known) { return known.list.title; });
    // insert() may move the whole vector, so part has to take the iterator it returns. finished
    // and didAll begin as true, and each list or task can only turn them false.
    if (part == parts.end())
      part = parts.insert(part, {.list = {.title = title, .finished = true, .didAll = true}, .from = progress.started});
    for (const TaskDef* task : one->block().All()) {
      if (task->done.kind == "quiz" && !task->done.target.value_or("").empty())
        part->list.quizzes.insert(*task->done.target);
    }
    part->tasks += one->block().All().size();
    part->from = std::min(part->from, progress.started);
    part->to = std::max(part->to, progress.finished);
    part->list.finished &= progress.finished > 0;
    for (const TaskDef* leaf : one->View().leaves) {
      part->list.required += !one->View().IsOptional(*leaf);
      part->list.done += progress.IsDone(leaf->id);
      // What gets past this is needed and not done; one such task is enough to clear didAll for
      // the whole part.
      if (one->View().IsOptional(*leaf) || progress.IsDone(leaf->id)) continue;
      part->list.didAll = false;
      part->list.left.push_back(leaf->Title());
    }
  }
  std::vector<List> lists;
  for (Part& part : parts) {
    // Two tasks, both done and without a quiz, are dropped, as the line from Tasks() covers them.
    // A third task, a quiz or anything left keeps the part.
    if (part.list.quizzes.empty() && part.tasks <= Few && part.list.left.empty()) continue;
    part.list.seconds = static_cast<double>(part.to - part.from) / 1000;
    lists.push_back(std::move(part.list));
  }
  return lists;
}

}  // namespace Quelt::Creator
