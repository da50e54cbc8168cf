#pragma once
#include "base/Object.h"

// As long as one lives, this collider or body is out of the physics though it is enabled: `Off<Body> rests(body)`.
template <class T>
class Off {
 public:
  explicit Off(T& part) : part_(part) { part.CountOff(1); }
  Off(Off&&) noexcept = default;
  Off& operator=(Off&& other) noexcept {
    std::swap(part_, other.part_);
    return *this;
  }
  ~Off() {
    if (part_) part_->CountOff(-1);
  }

 private:
  Ref<T> part_;
};
