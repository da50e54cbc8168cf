#pragma once
#include "engine/scene/Component.h"

// As long as one lives, the component is off, whatever `enabled()` says: `Off rests(body)`. Several may hold the same
// one; it goes on when the last of them has ended.
class Off {
 public:
  explicit Off(Component& part) : part_(part) { part.CountOff(1); }
  Off(Off&&) noexcept = default;
  Off& operator=(Off&& other) noexcept {
    std::swap(part_, other.part_);
    return *this;
  }
  ~Off() {
    if (part_) part_->CountOff(-1);
  }
  explicit operator bool() const { return bool(part_); }  // false once the component has ended

 private:
  Ref<Component> part_;
};
