/*
 * Keeps the task list of the room as one record and leads it through its phases. Requests and the
 * calls made during a run take a copy of the list, change it and write it back whole; the
 * questions read the record directly. Arm begins the next open task, OnFinishTask marks it done
 * and sets a short wait, and LookAtClock arms again after that wait or stops the list when time is
 * up. Boot has to come first, because it makes the record that all of this reads.
 */
#include "app/older/events/QueltEventsScenarios.h"

#include "app/activity/results/NewSession.h"
#include "app/older/events/EventRunner.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Random.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Scenarios = QueltEventsScenarios;
using Timed = QueltEventTriggerTimed;

namespace {

constexpr double Between = 1, FailureShows = 10;  // seconds

enum class Phase : uint8_t {
  Rests,
  Waits,  // for the next task, until `at`
  Runs,   // a task, since `at`
  Failed  // at `at`
};

struct TaskList {
  std::vector<Timed> tasks;
  Phase phase = Phase::Rests;
  double at = 0;  // by the room's clock
  int total = 0, tasksDone = 0;
  FIELDS(tasks, phase, at, total, tasksDone)
  bool operator==(const TaskList&) const = default;

  // No index of the current task is stored: while the list runs, it is the first one that isn't
  // done. Whatever changes the order must therefore not put another open task before it.
  const Timed* Next() const {
    const auto found = std::ranges::find(tasks, false, &Timed::done);
    return found == tasks.end() ? nullptr : &*found;
  }
  // Casting const away is sound here, as this overload is only called on a list that isn't const.
  Timed* Next() { return const_cast<Timed*>(std::as_const(*this).Next()); }
};

PerRun<Own<RoomRecord<TaskList>>> known;

// This is the list as the room has it; the time is OlderRoom::Now(). It gives a reference, so
// whoever wants to change something copies it first.
const TaskList& Now() { return ***known; }

// Once all are done and nothing runs, they can all be done again.
void Write(TaskList list, bool byMakers = false) {
  // While the list waits after its last task, all are done already, but the marks must stay:
  // Shown() finds the finished task by them. They are cleared when Arm finds nothing more and
  // writes the list at rest.
  if (list.phase != Phase::Waits && list.phase != Phase::Runs && !list.Next()) {
    for (Timed& task : list.tasks) task.done = false;
  }
  RoomTable changes{{OlderRoom::TasksKey, ::Record::Write(list, ::Record::Blocks)}};
  // Only changes by makers get a new turn. Progress of a run doesn't make the scene count as
  // changed.
  if (byMakers) changes[OlderRoom::TurnKey] = OlderRoom::NextTurn();
  OlderRoom::Write(std::move(changes));
}

void Rest(TaskList& list, Phase phase = Phase::Rests) {
  list.phase = phase;
  list.at = OlderRoom::Now();
}

// The next task, or the end of the list. One whose thing is gone can't be done any more: it counts as done.
void Arm(TaskList list) {
  Timed* next = list.Next();
  for (; next; next = list.Next()) {
    const auto event = QueltTriggerEventManager::Find(next->event);
    if (event && RuntimeMadeObject::WithId(event->mainObject)) {
      EventRunner::HideAllTargets(*event);
      break;
    }
    next->done = true;
    // Counted so that the progress can still reach the total: of 3 tasks with 1 done, skipping one
    // gives 2/3.
    ++list.tasksDone;
  }
  if (next) {
    list.phase = Phase::Runs;
    list.at = OlderRoom::Now();
  } else {
    // Keeps the tasks alone; phase, time and both counts go back to their defaults.
    list = {.tasks = std::move(list.tasks)};
  }
  Write(std::move(list));
}

// ---- decided for all

struct Move {
  std::string task;
  bool up = false;
  FIELDS(task, up)
};

void AddTask(RoomPlayer*, const Timed& wanted) {
  if (!OlderRoom::Ready() || !QueltTriggerEventManager::Find(wanted.event)) return;
  TaskList list = Now();
  // A request that arrives twice adds one task. The same event under another task id is accepted.
  if (std::ranges::count(list.tasks, wanted.id, &Timed::id)) return;
  list.tasks.push_back({wanted.id, wanted.event, wanted.time});
  // At rest the total needs no care, since RunTasks counts it anew at the start.
  if (list.phase == Phase::Waits || list.phase == Phase::Runs) ++list.total;
  Write(list, true);
}

// The task that runs ends with it, and the next one begins.
void Drop(TaskList list, const std::function<bool(const Timed&)>& which) {
  // current points into list.tasks, so all that is needed of it has to be taken before erase_if
  // moves the tasks.
  const Timed* current = list.phase == Phase::Runs ? list.Next() : nullptr;
  const bool ends = current && which(*current);
  if (ends) EventRunner::End(current->event);
  // Only open tasks leave the total, since finished ones remain in tasksDone. With 2 of 5 done,
  // removing an open task gives 2/4, removing a done one leaves 2/5.
  const auto open = std::ranges::count_if(list.tasks, [&](const Timed& task) { return !task.done && which(task); });
  // If nothing matched, nothing is written, and the scene gets no new turn.
  if (!std::erase_if(list.tasks, which)) return;
  if (list.total > 0) list.total -= static_cast<int>(open);
  if (ends) {
    list.phase = Phase::Waits;
    // Without the usual pause: the next LookAtClock can arm the following task at once.
    list.at = OlderRoom::Now();
  }
  Write(list, true);
}

void RemoveTask(RoomPlayer*, const std::string& id) {
  Drop(Now(), [&](const Timed& task) { return task.id == id; });
}

// Past those that are still to be done. The one that runs stays the first.
void MoveTask(RoomPlayer*, const Move& wanted) {
  TaskList list = Now();
  const auto task = std::ranges::find(list.tasks, wanted.task, &Timed::id);
  if (task == list.tasks.end() || task->done) return;
  auto other = task;
  do {
    // Tested before each step, so the iterator never leaves the list. With A done, B running and C
    // and D open, moving D up swaps it with C; moving C up would reach B and is refused below.
    if (other == (wanted.up ? list.tasks.begin() : list.tasks.end() - 1)) return;
    other += wanted.up ? -1 : 1;
  } while (other->done);
  const Timed* running = list.phase == Phase::Runs ? list.Next() : nullptr;
  if (running == &*task || running == &*other) return;
  std::iter_swap(task, other);
  Write(list, true);
}

void RunTasks(RoomPlayer*, const std::string& wish) {
  TaskList list = Now();
  // Each wish but "start" means stop. Starting a list that runs, or stopping one that doesn't,
  // changes nothing.
  const bool runs = list.phase == Phase::Waits || list.phase == Phase::Runs, start = wish == "start";
  if (!OlderRoom::Ready() || start == runs) return;
  if (start) {
    if (list.tasks.empty()) return;
    list.tasksDone = 0;
    // After a stop or a failure the finished tasks stay done, so a new start goes on with the
    // others: 5 tasks with 2 done begin as 0/3.
    list.total = static_cast<int>(std::ranges::count(list.tasks, false, &Timed::done));
    return Arm(std::move(list));
  }
  EventRunner::End(Scenarios::Current());
  Rest(list);
  Write(list);
}

void BeginAnew() {
  if (!OlderRoom::Ready()) return;
  // The tasks and their order stay, while a run in progress is forgotten. It is not a maker's
  // change, so there is no new turn.
  TaskList list{.tasks = Now().tasks};
  for (Timed& task : list.tasks) task.done = false;
  Write(std::move(list));
}

}  // namespace

void Scenarios::Boot() {
  known = Make<RoomRecord<TaskList>>(OlderRoom::TasksKey);
  (*known)->Changed.Listen(Action<>([] { (*Changed)(); }));
  Net::OnRequest(OlderRoom::AskAddTask, &AddTask, &Net::Anybody);
  Net::OnRequest(OlderRoom::AskRemoveTask, &RemoveTask, &Net::Anybody);
  Net::OnRequest(OlderRoom::AskMoveTask, &MoveTask, &Net::Anybody);
  Net::OnRequest(OlderRoom::AskRunTasks, &RunTasks, &Net::Anybody);
  NewSession::RoomBegins->Listen(&BeginAnew);
}

// ---- what there is

std::vector<Timed> Scenarios::queltOrderedEventsList() {
  std::vector<Timed> open;
  std::ranges::copy_if(Now().tasks, std::back_inserter(open), [](const Timed& task) { return !task.done; });
  return open;
}
const std::vector<Timed>& Scenarios::All() { return Now().tasks; }
bool Scenarios::started() { return Now().phase == Phase::Waits || Now().phase == Phase::Runs; }
// The phase stays Failed in the record; only this answer turns false after ten seconds, and no
// Changed tells of it.
bool Scenarios::failed() { return Now().phase == Phase::Failed && OlderRoom::Now() - Now().at < FailureShows; }
int Scenarios::totaltasks() { return Now().total; }
int Scenarios::tasksDone() { return Now().tasksDone; }

std::optional<int> Scenarios::remainingTime() {
  const Timed* task = Now().phase == Phase::Runs ? Now().Next() : nullptr;
  if (!task || task->time < 1) return std::nullopt;
  // The cast drops the fraction: of 30 seconds, 12.7 gone leave 18. The inner max covers a clock
  // that is still behind the start, the outer one a task that is overdue.
  return std::max(task->time - static_cast<int>(std::max(OlderRoom::Now() - Now().at, 0.0)), 0);
}

std::string_view Scenarios::Current() {
  const Timed* task = Now().phase == Phase::Runs ? Now().Next() : nullptr;
  return task ? std::string_view(task->event) : std::string_view();
}

std::string_view Scenarios::Shown() {
  const Timed* shown = Now().phase == Phase::Rests ? nullptr : Now().Next();
  if (Now().phase == Phase::Waits) {
    // Ends with the last finished task: with A and B done and C open, B stays shown during the
    // wait. If none is done yet, it remains the next open one.
    for (const Timed& task : Now().tasks) shown = task.done ? &task : shown;
  }
  return shown ? std::string_view(shown->event) : std::string_view();
}

bool Scenarios::ItemExistsById(std::string_view event) {
  return std::ranges::any_of(Now().tasks, [&](const Timed& task) { return task.event == event; });
}

std::vector<Timed> Scenarios::TasksIn(std::string_view stored) {
  // A text that can't be read gives an empty list.
  return ::Record::Read<TaskList>(stored, ::Record::Blocks).OrDefault().tasks;
}

std::string Scenarios::Stored(const std::vector<Timed>& tasks) {
  return ::Record::Write(TaskList{.tasks = tasks}, ::Record::Blocks);
}

// ---- asked

void Scenarios::Add(std::string_view event, int time) {
  // The id is made on the asking side, which lets AddTask recognise a repeated request.
  Net::Request(OlderRoom::AskAddTask, Timed{Secure::HexId(), std::string(event), time});
}
void Scenarios::Remove(std::string_view task) { Net::Request(OlderRoom::AskRemoveTask, task); }
void Scenarios::ChangeOrder(std::string_view task, bool up) {
  Net::Request(OlderRoom::AskMoveTask, Move{std::string(task), up});
}
void Scenarios::StartEvents() { Net::Request(OlderRoom::AskRunTasks, "start"); }
void Scenarios::StopEvents() { Net::Request(OlderRoom::AskRunTasks, "stop"); }

// ---- while it runs

void Scenarios::OnFinishTask(const std::string& event) {
  // Current() is empty between two tasks, so an event that ends then, or one whose turn it isn't,
  // counts for nothing.
  if (Current() != event) return;
  TaskList list = Now();
  list.Next()->done = true;
  ++list.tasksDone;
  list.phase = Phase::Waits;
  list.at = OlderRoom::Now() + Between;
  Write(list);
}

void Scenarios::RemoveItemsByID(std::string_view event) {
  Drop(Now(), [&](const Timed& task) { return task.event == event; });
}

void Scenarios::LookAtClock() {
  if (Now().phase == Phase::Waits && OlderRoom::Now() >= Now().at) return Arm(Now());
  const Timed* task = Now().phase == Phase::Runs ? Now().Next() : nullptr;
  // A task of 30 seconds begun at 100 fails from 130 on. Below 1 there is no limit, and only
  // finishing, removing or stopping ends it.
  if (!task || task->time < 1 || OlderRoom::Now() - Now().at < task->time) return;
  EventRunner::End(task->event);
  TaskList list = Now();
  // The task isn't marked as done, so the next start begins with it again.
  Rest(list, Phase::Failed);
  Write(list);
}

}  // namespace Quelt::Creator
