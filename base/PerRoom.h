#pragma once
#include <vector>

#include "base/PerRun.h"

// State that belongs to the room one is in, and starts afresh with each room. A dropped line doesn't end a room.
// `PerRoom<std::set<std::string>> greeted;`
class PerRoomState {
 public:
  // Drops all such state, the youngest first.
  static void EndRoom() {
    const std::vector<PerRoomState*> begun = std::exchange(begun_.Get(), {});
    for (auto state = begun.rbegin(); state != begun.rend(); ++state) (*state)->Drop();
  }

 protected:
  virtual void Drop() = 0;
  void Touched() { begun_->push_back(this); }
  ~PerRoomState() = default;

 private:
  static inline PerRun<std::vector<PerRoomState*>> begun_;
};

template <class T>
class PerRoom final : PerRoomState {
 public:
  PerRoom() = default;
  PerRoom(const PerRoom&) = delete;

  T& Get() {
    std::optional<T>& value = *value_;
    if (!value) [[unlikely]] {
      value.emplace();
      Touched();
    }
    return *value;
  }
  operator T&() { return Get(); }
  T& operator*() { return Get(); }
  T* operator->() { return &Get(); }
  template <class U>
  PerRoom& operator=(U&& value) {
    Get() = std::forward<U>(value);
    return *this;
  }

 private:
  void Drop() override { value_->reset(); }
  PerRun<std::optional<T>> value_;
};
