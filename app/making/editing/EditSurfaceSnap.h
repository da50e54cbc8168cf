#pragma once
#include <cstdint>

#include "base/PerRun.h"

namespace Quelt::Editing {

// What something that is moved settles on and follows.
enum class EditSnapTo : int32_t { None = 0, Shell = 1, Placed = 2, Grid = 4, Surface = 8, Default = 15 };

// Whether what is moved settles on floors, walls and other things.
class EditSurfaceSnap {
 public:
  static inline PerRun<EditSnapTo> To{EditSnapTo::None};
  static bool Enabled() { return To.Get() != EditSnapTo::None; }
  static void SetEnabled(bool on) { To = on ? EditSnapTo::Default : EditSnapTo::None; }
};

}  // namespace Quelt::Editing
