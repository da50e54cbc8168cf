/*
 * Keeps coroutines that stand still in doubly linked lists and resumes them in order, without
 * nesting. ResumeAll moves its waiters to a list of its own and publishes that in a per-thread
 * pointer; a Pass that comes meanwhile puts its waiters at the front of it. The links lie in the
 * waiters, so the lists never allocate or free.
 */
#include "base/Waiting.h"

#include <string>

#include "base/Log.h"

namespace {
thread_local constinit WaitList* queue = nullptr;
}

void LogEscaped(const char* what, const std::exception_ptr& error) {
  try {
    // Cancelled derives from std::exception, so its empty handler must stay first, or
    // cancellations would be logged.
    std::rethrow_exception(error);
  } catch (const Cancelled&) {
  } catch (const std::exception& reason) {
    Log::Exception(std::string(what) + " failed: " + reason.what());
  } catch (...) {
    Log::Exception(std::string(what) + " failed");
  }
}

WaitList::~WaitList() {
  while (first_) Remove(*first_);
}

void WaitList::Add(Waiter& waiter) {
  waiter.list = this;
  waiter.before = last_;
  waiter.after = nullptr;
  (last_ ? last_->after : first_) = &waiter;
  last_ = &waiter;
}

void WaitList::Remove(Waiter& waiter) {
  (waiter.before ? waiter.before->after : first_) = waiter.after;
  (waiter.after ? waiter.after->before : last_) = waiter.before;
  waiter.list = nullptr;
}

void WaitList::TakeFrom(WaitList& other) {
  if (!other.first_) return;
  for (Waiter* waiter = other.first_; waiter; waiter = waiter->after) waiter->list = this;
  other.last_->after = first_;
  (first_ ? first_->before : last_) = other.last_;
  first_ = std::exchange(other.first_, nullptr);
  other.last_ = nullptr;
}

void WaitList::ResumeAll() {
  if (!first_) return;
  WaitList own;
  own.TakeFrom(*this);
  struct Innermost {
    WaitList* before;
    explicit Innermost(WaitList& list) : before(std::exchange(queue, &list)) {}
    ~Innermost() { queue = before; }
  } innermost(own);
  while (Waiter* waiter = own.first_) {
    // Unlinked before it is resumed, because the frame that holds this waiter may be gone when
    // resume returns.
    own.Remove(*waiter);
    if (waiter->strand) {
      waiter->strand->Continue();
    } else {
      waiter->coroutine.resume();
    }
  }
}

void WaitList::Pass() {
  if (queue) {
    queue->TakeFrom(*this);
  } else {
    ResumeAll();
  }
}
