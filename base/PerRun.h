#pragma once
#include <memory>
#include <type_traits>
#include <utility>

// State of the whole program that starts afresh with each run: tests start the program many times.
// `static inline PerRun<int> saved{-2};`
// Hundreds of them stand in headers. They cost nothing before their first use: no source has code that sets them up.
class PerRunState {
 public:
  // Ends the run: drops all such state, the youngest first. The end of the program does it, too.
  static void EndRun();

 protected:
  explicit constexpr PerRunState(void (*drop)(PerRunState&)) : drop_(drop) {}
  void Touched();

 private:
  void (*drop_)(PerRunState&);
  PerRunState* before_ = nullptr;
};

template <class T>
class PerRun final : PerRunState {
 public:
  constexpr PerRun() : PerRunState(&Drop), begin_([](PerRun& state) { std::construct_at(&state.value_); }) {}
  template <class U>
    requires(!std::is_same_v<std::remove_cvref_t<U>, PerRun>)
  constexpr PerRun(U first)
      : PerRunState(&Drop),
        first_(std::move(first)),
        begin_([](PerRun& state) { std::construct_at(&state.value_, state.first_); }) {}
  PerRun(const PerRun&) = delete;
  constexpr ~PerRun() {}

  T& Get() {
    if (!begun_) [[unlikely]]
      Begin();
    return value_;
  }
  operator T&() { return Get(); }
  T& operator*() { return Get(); }
  T* operator->() { return &Get(); }
  template <class U>
  PerRun& operator=(U&& value) {
    Get() = std::forward<U>(value);
    return *this;
  }

 private:
  void Begin() {
    begin_(*this);
    begun_ = true;
    Touched();
  }
  static void Drop(PerRunState& state) {
    auto& self = static_cast<PerRun&>(state);
    self.begun_ = false;
    std::destroy_at(&self.value_);
  }

  union {
    char none_ = 0;
    T value_;
  };
  union {
    char unset_ = 0;
    T first_;
  };
  void (*begin_)(PerRun&);
  bool begun_ = false;
};
