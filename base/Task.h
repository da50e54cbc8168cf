#pragma once
#include <optional>
#include <type_traits>
#include <vector>

#include "base/Action.h"
#include "base/Cancel.h"
#include "base/Stack.h"

template <class T>
class Task;

// The state that a task shares with its awaiters and with the one who completes it.
class TaskState {
 public:
  WaitList waiters;
  std::exception_ptr error;
  bool done = false, heard = false;

  void AddOwner() { ++owners_; }
  void RemoveOwner() {
    if (--owners_ == 0) Free();
  }
  uint32_t owners() const { return owners_; }
  void Rethrow() {
    heard = true;
    if (error) std::rethrow_exception(error);
  }

 protected:
  TaskState() = default;
  virtual ~TaskState();  // says so when nobody ever heard of a failure
  virtual void Free() = 0;

 private:
  uint32_t owners_ = 0;
};

template <class T>
struct TaskResult : TaskState {
  std::optional<T> value;
  template <class U>
  void Set(U&& result) {
    value.emplace(std::forward<U>(result));
  }
};
template <>
struct TaskResult<void> : TaskState {
  void Set() {}
};

// A result that may be awaited by several. A coroutine that returns one runs its first step at once, and keeps
// the object in memory whose member it is: after an await, ask `Ended()`. Dropping it does not stop the work.
template <class T = void>
class [[nodiscard]] Task {
 public:
  struct promise_type;

  Task() = default;
  explicit Task(TaskResult<T>& state) : state_(&state) { state_->AddOwner(); }
  Task(const Task& other) : state_(other.state_) {
    if (state_) state_->AddOwner();
  }
  Task(Task&& other) noexcept : state_(std::exchange(other.state_, nullptr)) {}
  Task& operator=(Task other) noexcept {
    std::swap(state_, other.state_);
    return *this;
  }
  ~Task() {
    if (state_) state_->RemoveOwner();
  }
  explicit operator bool() const { return state_; }
  bool Done() const { return state_ && state_->done; }
  bool Failed() const { return Done() && state_->error; }
  T Result() const { return Taken(false); }  // of a task that is done; throws what ended it
  // Ends this wait, not the task, when the Cancel is requested.
  auto Until(Cancel cancel) const& { return Awaiter(*this, std::move(cancel)); }
  auto operator co_await() const& { return Awaiter(*this, {}); }
  auto operator co_await() && { return Awaiter(std::move(*this), {}); }
  // Starts and forgets: a failure is logged, being cancelled is not.
  void Forget() && {}

 private:
  template <class>
  friend class TaskSource;
  class Awaiter : Wait {
   public:
    Awaiter(Task task, Cancel cancel) : Wait(std::move(cancel)), task_(std::move(task)) {}
    bool await_ready() const { return task_.state_->done || Over(); }
    template <class Promise>
    void await_suspend(std::coroutine_handle<Promise> coroutine) {
      StandIn(task_.state_->waiters, coroutine);
    }
    T await_resume() {
      if (!task_.state_->done) {
        Finish();
        throw Cancelled();
      }
      return task_.Taken(true);
    }

   private:
    Task task_;
  };

  T Taken(bool may) const {
    state_->Rethrow();
    if constexpr (std::is_void_v<T>) {
      return;
    } else if constexpr (std::is_copy_constructible_v<T>) {
      if (may && state_->owners() == 1) return std::move(*state_->value);
      return *state_->value;
    } else {
      return std::move(*state_->value);
    }
  }
  TaskResult<T>* state_ = nullptr;
};

// The frame of a task's coroutine: kept in a list while it runs, so that a run can end them all.
class RunningTask {
 public:
  static void EndAll();

 protected:
  RunningTask();
  ~RunningTask() { Leave(); }
  void Leave();
  std::coroutine_handle<> frame_;

 private:
  RunningTask *before_ = nullptr, *after_ = nullptr;
  bool listed_ = true;
};

template <class T>
struct TaskReturn : TaskResult<T> {
  template <class U = T>
  void return_value(U&& value) {
    this->Set(std::forward<U>(value));
  }
};
template <>
struct TaskReturn<void> : TaskResult<void> {
  void return_void() {}
};

template <class T>
struct Task<T>::promise_type final : TaskReturn<T>, RunningTask {
  promise_type() {}
  template <class First, class... Rest>
  explicit promise_type(First& first, Rest&...) {
    if constexpr (std::is_convertible_v<First*, const Object*>) {
      if (first.owned()) keeper_ = Own<const Object>(&first);
    }
  }
  Task get_return_object() {
    frame_ = std::coroutine_handle<promise_type>::from_promise(*this);
    this->AddOwner();
    return Task(*this);
  }
  auto initial_suspend() {
    struct Begin {
      bool await_ready() const { return !Stack::Low(); }
      void await_suspend(std::coroutine_handle<> frame) const { Stack::RunOnFresh(frame); }
      void await_resume() const {}
    };
    return Begin();
  }
  auto final_suspend() noexcept {
    struct End {
      bool await_ready() const noexcept { return false; }
      void await_suspend(std::coroutine_handle<promise_type> frame) const noexcept {
        promise_type& promise = frame.promise();
        promise.done = true;
        promise.Leave();
        promise.keeper_ = nullptr;
        promise.waiters.Pass();
        promise.RemoveOwner();
      }
      void await_resume() const noexcept {}
    };
    return End();
  }
  void unhandled_exception() { this->error = std::current_exception(); }
  void Free() override { frame_.destroy(); }

  static void* operator new(size_t size) { return Pool::Take(size); }
  static void operator delete(void* memory, size_t size) { Pool::Give(memory, size); }

 private:
  Own<const Object> keeper_;
};

// Completes a task by hand. Its waiters are resumed before the completing call returns.
template <class T = void>
class TaskSource {
 public:
  TaskSource() : task_(*new State) {}
  TaskSource(const TaskSource&) : TaskSource() {}  // a copy is a new one
  TaskSource(TaskSource&&) noexcept = default;
  TaskSource& operator=(TaskSource&&) noexcept = default;

  const Task<T>& task() const { return task_; }
  bool Done() const { return task_.Done(); }
  // Only the first of these calls counts; the others answer false.
  template <class... Value>
  bool Complete(Value&&... value) {
    return End([&](State& state) { state.Set(std::forward<Value>(value)...); });
  }
  bool Fail(std::exception_ptr error) {
    return End([&](State& state) { state.error = std::move(error); });
  }
  bool GiveUp() { return Fail(std::make_exception_ptr(Cancelled())); }

 private:
  struct State final : TaskResult<T> {
    explicit State() = default;
    void Free() override { delete this; }
    ~State() override = default;
  };
  template <class F>
  bool End(F set) {
    if (task_.Done()) return false;
    Task<T> keep = task_;
    set(static_cast<State&>(*keep.state_));
    keep.state_->done = true;
    keep.state_->waiters.ResumeAll();
    return true;
  }
  Task<T> task_;
};

// Ends with the number of the first that ends, failed or not.
Task<size_t> FirstOf(std::vector<Task<>> tasks, Cancel cancel = {});
// Ends when all have ended; throws what the first failed one threw.
Task<> AllOf(std::vector<Task<>> tasks, Cancel cancel = {});

// Coroutines are functions, or members of an Object, and take their parameters by value: a reference, or what a
// lambda captured, may be gone at the first await.
template <class... Args>
struct CoroutineParameters : std::true_type {};
template <class First, class... Rest>
struct CoroutineParameters<First, Rest...>
    : std::bool_constant<(!std::is_reference_v<First> || std::is_base_of_v<Object, std::remove_cvref_t<First>>) &&
                         (!std::is_reference_v<Rest> && ...)> {};

template <class T, class... Args>
struct std::coroutine_traits<Task<T>, Args...> {
  static_assert(CoroutineParameters<Args...>::value,
                "A coroutine is a function or a member of an Object, never a lambda, and takes parameters by value");
  using promise_type = typename Task<T>::promise_type;
};
