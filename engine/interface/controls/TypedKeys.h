#pragma once
#include "base/PerRun.h"
#include "engine/scene/Clock.h"

// Whether the keys of this frame went into a text field, also where that has ended the typing.
class TypedKeys {
 public:
  static bool Now() { return *frame_ == Clock::Frame(); }
  static void Take() { frame_ = Clock::Frame(); }

 private:
  static inline PerRun<int64_t> frame_{int64_t{-1}};
};
