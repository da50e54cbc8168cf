#pragma once
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// What makers open at the right of a room. On phones it has all the height: the top bar goes meanwhile, and the bar of
// tools ends beside it.
class RightPanels {
 public:
  static constexpr float Width = 380;  // of each: one takes another's place
  static inline PerRun<AnyOf<>> Open;
  static bool HaveAllHeight() { return QueltPhoneSize::IsPhone() && (*Open)(); }
  static float Top() { return QueltPhoneSize::IsPhone() ? 8 : 100; }  // how far from above they begin
};

}  // namespace Quelt::UI
