#pragma once
#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

// How far the shadow of a card reaches around it: what hovers higher throws a wider one.
struct QueltLift {
  int side, above, below;
  static const QueltLift Menu, Dialog;
};

// What lies behind the content of a card that floats over other things: its shadow, its plate and its edge. The
// layout of the card passes them over. Answers the plate.
Image& AddCardBack(Node& card, ColorRole role, float radius, const QueltLift& lift);

}  // namespace Quelt::UI
