#pragma once
#include <coroutine>
#include <exception>
#include <utility>

#include "base/Pool.h"

// A wait was given up because nobody wants its result any more. A normal end: nobody logs it.
struct Cancelled : std::exception {
  const char* what() const noexcept override { return "cancelled"; }
};

// Says that an exception ended `what`, unless it was only cancelled.
void LogEscaped(const char* what, const std::exception_ptr& error);

class WaitList;

// Resumes a coroutine. Tasks resume their frame; a routine first looks whether it was stopped.
struct Strand {
  virtual void Continue() = 0;

 protected:
  ~Strand() = default;
};

// A coroutine that stands still, as a link in the list of what it waits for. Lives in the coroutine's own
// frame: waiting takes no memory, and a frame that is dropped leaves its list by itself.
struct Waiter {
  std::coroutine_handle<> coroutine;
  Strand* strand = nullptr;
  WaitList* list = nullptr;
  Waiter *before = nullptr, *after = nullptr;
  double due = 0;  // for those who wait for a time

  Waiter() = default;
  Waiter(const Waiter&) = delete;
  ~Waiter();
  template <class Promise>
  void Hold(std::coroutine_handle<Promise> waiting) {
    coroutine = waiting;
    if constexpr (requires { waiting.promise().strand; }) strand = waiting.promise().strand;
  }
};

// The coroutines that wait for one thing, in the order in which they came.
class WaitList {
 public:
  WaitList() = default;
  WaitList(const WaitList&) = delete;
  ~WaitList();
  void Add(Waiter& waiter);
  void Remove(Waiter& waiter);
  bool Empty() const { return !first_; }
  Waiter* first() const { return first_; }
  // Resumes everyone here before it returns, and whoever waited for those that end through it: one after
  // another from a queue of this call, never inside one another.
  void ResumeAll();
  // Hands everyone to the innermost such call: for coroutines that end while they are being resumed.
  void Pass();
  void TakeFrom(WaitList& other);  // puts them in front

 private:
  Waiter *first_ = nullptr, *last_ = nullptr;
};

inline Waiter::~Waiter() {
  if (list) list->Remove(*this);
}
