#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"

// Whether the person here edits the space at this moment.
struct EditMode {
  static bool IsOn() { return (*editors)(); }
  static inline PerRun<AnyOf<>> editors;  // each says whether it is open
};
