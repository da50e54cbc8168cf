/*
 * Keeps the record of how far a list of tasks is, and works out from it what can be done now.
 * Steps go through Apply, which answers whether the record took them, so a repeated one changes
 * nothing. A view is built in one go from a block and a record: first its tasks, then the leaves,
 * then the open ones. It points into both, and its open tasks don't follow later changes, so a
 * changed record needs a new view; adding a task to the same record can even move what the view
 * points to.
 */
#include "app/activity/objectives/ObjectiveProgress.h"

namespace Quelt::Creator {

bool ObjectiveProgress::IsClosed(std::string_view task) const {
  return done.contains(task) || missed.contains(task) || std::ranges::count(skipped, task);
}

int64_t ObjectiveProgress::Began(std::string_view task) const {
  const auto found = since.find(task);
  return found == since.end() ? started : found->second;
}

ObjectiveProgress ObjectiveProgress::Read(std::string_view text) {
  return text.empty() ? ObjectiveProgress() : Record::Read<ObjectiveProgress>(text, Record::Blocks).OrDefault();
}

std::string ObjectiveProgress::Write() const { return Record::Write(*this, Record::Blocks); }

bool ObjectiveProgress::Apply(const Op& op) {
  if (op.op == Op::Start) {
    if (Started()) return false;
    started = op.at;
  } else if (op.op == Op::Finish) {
    if (finished > 0) return false;
    finished = op.at;
  } else if (op.op == Op::Add) {
    if (!op.added || std::ranges::count(added, op.added->id, &TaskDef::id)) return false;
    added.push_back(*op.added);
    // A list that had ended opens again: the view offers tasks once more, and a later finish is
    // accepted.
    finished = 0;
  } else if (op.task.empty()) {
    return false;
  } else if (op.op == Op::Since) {
    // The first time stays, so a repeated step can't restart a clock. This comes before the check
    // for closed tasks, so those can get a time, too.
    return since.try_emplace(op.task, op.at).second;
  } else if (IsClosed(op.task)) {
    // Holds for done, hint, missed and skip alike, which keeps a task in one of the three closed
    // groups at most.
    return false;
  } else if (op.op == Op::Done) {
    done[op.task] = op.at;
    who[op.task] = op.by;
  } else if (op.op == Op::Hint) {
    if (IsHinted(op.task)) return false;
    hinted.push_back(op.task);
  } else if (op.op == Op::Missed) {
    missed[op.task] = op.at;
  } else if (op.op == Op::Skip) {
    skipped.push_back(op.task);
    who[op.task] = op.by;
  } else {
    return false;
  }
  return true;
}

ObjectiveView::ObjectiveView(const ObjectiveBlock& block, const ObjectiveProgress& progress)
    : progress_(&progress), oneAtATime_(block.IsOneAtATime()) {
  for (const auto* list : {&block.tasks, &progress.added}) {
    for (const TaskDef& task : *list) tasks.push_back(&task);
  }
  for (const TaskDef* task : tasks) {
    if (task->steps.empty()) leaves.push_back(task);
    for (const TaskDef& step : task->steps) leaves.push_back(&step);
  }
  if (!progress.Started() || progress.finished > 0) return;
  for (const TaskDef* leaf : leaves) {
    if (progress.IsClosed(leaf->id)) continue;
    open.push_back(leaf);
    // With a, b and c of which a is closed, only b is open here; a checklist has b and c.
    if (oneAtATime_) break;
  }
}

const TaskDef* ObjectiveView::Find(std::string_view id) const {
  for (const auto* list : {&leaves, &tasks}) {
    const auto found = std::ranges::find(*list, id, &TaskDef::id);
    if (found != list->end()) return *found;
  }
  return nullptr;
}

const TaskDef* ObjectiveView::ParentOf(const TaskDef& task) const {
  const auto found = std::ranges::find_if(tasks, [&](const TaskDef* one) {
    // Compares addresses, not ids: the task has to be the one in the list, as a copy of a step
    // would pass for its own parent.
    return !one->steps.empty() && &task >= &one->steps.front() && &task <= &one->steps.back();
  });
  return found == tasks.end() ? &task : *found;
}

int64_t ObjectiveView::EndOf(const TaskDef& timed) const {
  const auto first =
      std::ranges::find_if(timed.steps, [&](const TaskDef& step) { return progress_->since.contains(step.id); });
  const TaskDef& from = first == timed.steps.end() ? timed : *first;
  // The limit is in seconds: begun at 10000 with a limit of 1.5, it ends at 11500.
  return progress_->Began(from.id) + static_cast<int64_t>(timed.time.limit * 1000);
}

bool ObjectiveView::AllDone() const {
  return !leaves.empty() && std::ranges::all_of(leaves, [&](const TaskDef* leaf) {
    return (!oneAtATime_ && IsOptional(*leaf)) || progress_->IsClosed(leaf->id);
  });
}

ObjectiveView::State ObjectiveView::StateOf(const TaskDef& task) const {
  if (task.steps.empty()) {
    return progress_->done.contains(task.id)     ? State::Done
           : progress_->missed.contains(task.id) ? State::Missed
           : progress_->IsClosed(task.id)        ? State::Skipped
                                                 : State::Open;
  }
  const auto closed =
      std::ranges::count_if(task.steps, [&](const TaskDef& step) { return progress_->IsClosed(step.id); });
  if (closed == 0) return State::Open;
  if (closed < std::ssize(task.steps)) return State::Going;
  const auto anyIn = [&](const ObjectiveProgress::Times& times) {
    return std::ranges::any_of(task.steps, [&](const TaskDef& step) { return times.contains(step.id); });
  };
  // Reached once all steps are closed. One missed among done ones makes the task missed; one done
  // among skipped ones makes it done.
  return anyIn(progress_->missed) ? State::Missed : anyIn(progress_->done) ? State::Done : State::Skipped;
}

int ObjectiveView::DoneCount() const {
  return static_cast<int>(
      std::ranges::count_if(tasks, [&](const TaskDef* task) { return StateOf(*task) == State::Done; }));
}

int ObjectiveView::ShownNumber() const {
  if (!oneAtATime_ || !Current()) return DoneCount();
  // Counts tasks, not leaves: at any step of the second task, this is 2.
  return static_cast<int>(std::ranges::find(tasks, ParentOf(*Current())) - tasks.begin()) + 1;
}

}  // namespace Quelt::Creator
