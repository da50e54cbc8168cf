/*
 * Keeps a thread's running coroutines in a linked list, newest first, and builds waits for several
 * tasks on one counter. `FirstOf` and `AllOf` start `Watch` on their tasks. When `left` reaches 0,
 * the counter's source completes and resumes whoever waits.
 */
#include "base/Task.h"

namespace {
thread_local constinit RunningTask* running = nullptr;

struct Count : Object {
  size_t left = 0, first = 0;
  TaskSource<> ended;
};

// Awaiting counts as hearing of a failure, so it is not logged; the catch lets a failed task count
// as ended.
Task<> Watch(Own<Count> count, Task<> task, size_t number) {
  try {
    co_await task;
  } catch (...) {}
  if (!count->ended.Done()) count->first = number;
  if (--count->left == 0) count->ended.Complete();
}
}  // namespace

TaskState::~TaskState() {
  if (error && !heard) LogEscaped("A task", error);
}

RunningTask::RunningTask() : after_(running) {
  if (after_) after_->before_ = this;
  running = this;
}

void RunningTask::Leave() {
  if (!std::exchange(listed_, false)) return;
  (before_ ? before_->after_ : running) = after_;
  if (after_) after_->before_ = before_;
}

void RunningTask::EndAll() {
  Wait::abandoned = true;
  while (running) {
    // Copied before resuming, which may destroy the frame and the list entry inside it.
    auto frame = running->frame_;
    running->Leave();
    frame.resume();  // stands at a wait, which now throws
  }
  Wait::abandoned = false;
}

Task<size_t> FirstOf(std::vector<Task<>> tasks, Cancel cancel) {
  auto count = Make<Count>();
  // One ending is enough: the next ones wrap below 0 and complete nothing.
  count->left = 1;
  for (size_t i = 0; i < tasks.size(); ++i) {
    if (count->ended.Done()) break;
    Watch(count, tasks[i], i).Forget();
  }
  co_await count->ended.task().Until(cancel);
  co_return count->first;
}

Task<> AllOf(std::vector<Task<>> tasks, Cancel cancel) {
  auto count = Make<Count>();
  count->left = tasks.size();
  for (size_t i = 0; i < tasks.size(); ++i) Watch(count, tasks[i], i).Forget();
  if (!tasks.empty()) co_await count->ended.task().Until(cancel);
  // Throws by the order of the list, not of time.
  for (const Task<>& task : tasks) task.Result();
}
