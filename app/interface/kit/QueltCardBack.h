#pragma once
#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

// How far the shadow of a card reaches around it: what hovers higher throws a wider one.
struct QueltLift {
  int side, above, below;
  static const QueltLift Menu, Dialog;
};

// Adds the shadow, plate and edge behind the content of a floating card. The card's layout passes them over. Returns
// the plate.
Image& AddCardBack(Node& card, ColorRole role, float radius, const QueltLift& lift);

}  // namespace Quelt::UI
