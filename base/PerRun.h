#pragma once
#include <optional>
#include <type_traits>
#include <utility>

// State of the whole program that starts afresh with each run: tests start the program many times.
// `static inline PerRun<int> saved{-2};`
class PerRunState {
 public:
  // Ends the run: drops all such state, the youngest first.
  static void EndRun();

 protected:
  virtual void Drop() = 0;
  void Touched();
  ~PerRunState() = default;

 private:
  PerRunState* before_ = nullptr;
};

template <class T>
class PerRun final : PerRunState {
 public:
  PerRun() = default;
  template <class U>
    requires(!std::is_same_v<std::remove_cvref_t<U>, PerRun>)
  PerRun(U first)
      : first_(std::in_place, std::move(first)), begin_([](PerRun& state) { state.value_.emplace(*state.first_); }) {}
  PerRun(const PerRun&) = delete;

  T& Get() {
    if (!value_) [[unlikely]]
      Begin();
    return *value_;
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
    Touched();
  }
  void Drop() override { value_.reset(); }

  std::optional<T> value_, first_;
  void (*begin_)(PerRun&) = [](PerRun& state) { state.value_.emplace(); };
};
