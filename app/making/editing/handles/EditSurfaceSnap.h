#pragma once
#include <cstdint>

#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Editing {

// What something that is moved settles on and follows.
enum class EditSnapTo : int32_t { None = 0, Shell = 1, Placed = 2, Grid = 4, Surface = 8, Default = 15 };

// Whether what is moved settles on floors, walls and other things.
class EditSurfaceSnap {
 public:
  static inline PerRun<Event<>> Changed;
  static EditSnapTo To() { return to_; }
  static void SetTo(EditSnapTo to) {
    if (std::exchange(to_.Get(), to) != to) (*Changed)();
  }
  static bool Enabled() { return To() != EditSnapTo::None; }
  static bool ToGrid() { return int32_t(To()) & int32_t(EditSnapTo::Grid); }
  static void SetEnabled(bool on) { SetTo(on ? EditSnapTo::Default : EditSnapTo::None); }

 private:
  static inline PerRun<EditSnapTo> to_{EditSnapTo::None};
};

}  // namespace Quelt::Editing
