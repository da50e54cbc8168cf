#include "engine/scene/Routine.h"

#include "base/Waiting.h"

void Routine::Hold() {
  if (frame_) frame_.promise().holder = this;
}

Routine::~Routine() {
  if (frame_) frame_.destroy();
}

void Routine::await_suspend(std::coroutine_handle<promise_type> parent) {
  promise_type& promise = frame_.promise();
  promise.parent = parent;
  promise.strand = parent.promise().strand;
  promise.strand->leaf_ = frame_;
  promise.strand->moved_ = true;
}

void Routine::await_resume() {
  if (frame_ && frame_.promise().error) std::rethrow_exception(frame_.promise().error);
}

void Routine::promise_type::End::await_suspend(std::coroutine_handle<promise_type> frame) const noexcept {
  promise_type& promise = frame.promise();
  promise.strand->leaf_ = promise.parent;
  promise.strand->moved_ = true;
}

RunningRoutine::RunningRoutine(Routine first) : root_(std::move(first)), leaf_(root_.frame_) {
  root_.frame_.promise().strand = this;
}

RunningRoutine::~RunningRoutine() { Drop(); }

// Steps from one routine to the next in a loop, not inside one another, however deep they wait.
void RunningRoutine::Continue() {
  Own<RunningRoutine> keep(this);
  running_ = true;
  do {
    moved_ = false;
    leaf_.resume();
  } while (moved_ && leaf_ && !stopped_);
  running_ = false;
  if (leaf_ && !stopped_) return;
  if (!leaf_ && root_.frame_.promise().error) LogEscaped("A routine", root_.frame_.promise().error);
  Drop();
  End();
  ended();
}

void RunningRoutine::Stop() {
  if (Ended() || std::exchange(stopped_, true) || running_) return;  // a running step goes on to its next wait
  Own<RunningRoutine> keep(this);
  Drop();
  End();
  ended();
}

// The innermost goes first, so that long chains need no stack.
void RunningRoutine::Drop() {
  while (leaf_) {
    auto frame = std::exchange(leaf_, leaf_.promise().parent);
    frame.promise().holder->frame_ = nullptr;
    frame.destroy();
  }
}
