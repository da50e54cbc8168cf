#pragma once
#include "base/Cancel.h"
#include "base/Event.h"

// Work that a component does over several frames: `Run(Leave(3.5f))`. Runs its first step inside the call
// that starts it, may `co_await` frames, seconds, tasks and other routines, and ends when the component's
// node is hidden or destroyed.
class [[nodiscard]] Routine {
 public:
  struct promise_type;

  Routine(Routine&& other) noexcept : frame_(std::exchange(other.frame_, nullptr)) { Hold(); }
  Routine& operator=(Routine&&) = delete;
  ~Routine();

  bool await_ready() const { return !frame_; }
  void await_suspend(std::coroutine_handle<promise_type> parent);
  void await_resume();

 private:
  friend class RunningRoutine;
  explicit Routine(std::coroutine_handle<promise_type> frame) : frame_(frame) { Hold(); }
  void Hold();
  std::coroutine_handle<promise_type> frame_;
};

// One that was started, with all the routines it waits in. Remember it with a Ref to stop it.
class RunningRoutine final : public Object, public Strand {
 public:
  explicit RunningRoutine(Routine first);
  ~RunningRoutine() override;
  void Continue() override;
  void Stop();
  Event<> ended;  // stopped or done

 private:
  friend class Routine;
  void Drop();
  Routine root_;
  std::coroutine_handle<Routine::promise_type> leaf_;
  bool running_ = false, moved_ = false, stopped_ = false;
};

struct Routine::promise_type {
  RunningRoutine* strand = nullptr;
  Routine* holder = nullptr;
  std::coroutine_handle<promise_type> parent;
  std::exception_ptr error;

  Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
  std::suspend_always initial_suspend() noexcept { return {}; }
  struct End {
    bool await_ready() const noexcept { return false; }
    void await_suspend(std::coroutine_handle<promise_type> frame) const noexcept;
    void await_resume() const noexcept {}
  };
  End final_suspend() noexcept { return {}; }
  void return_void() {}
  void unhandled_exception() { error = std::current_exception(); }
  static void* operator new(size_t size) { return Pool::Take(size); }
  static void operator delete(void* memory, size_t size) { Pool::Give(memory, size); }
};

template <class... Args>
struct RoutineParameters : std::false_type {};
template <class First, class... Rest>
struct RoutineParameters<First, Rest...>
    : std::bool_constant<std::is_base_of_v<Object, std::remove_cvref_t<First>> && (!std::is_reference_v<Rest> && ...)> {
};

template <class... Args>
struct std::coroutine_traits<Routine, Args...> {
  static_assert(RoutineParameters<Args...>::value,
                "A routine is a member of a component, never a lambda, and takes parameters by value");
  using promise_type = Routine::promise_type;
};
