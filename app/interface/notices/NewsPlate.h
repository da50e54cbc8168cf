#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// The plate of all that is told for a moment, or as long as it lasts: a sign or a picture at the left, and one or two
// lines beside it. It is one of the light cards while people play in a room, and dark over the work of makers.
//
//   NewsPlate::Under(row);  // a row or a column of its own
//   QueltIconSprites::Make(NewsPlate::Sign(row, ColorRole::Success), "Mark", "flag", 22, ...);
struct NewsPlate {
  static constexpr float SignSize = 40;
  static Image& Under(Node& content);            // the ground
  static Node& Sign(Node& row, ColorRole tint);  // a round place for one, in a hint of its colour
  static bool IsInPlay();                        // what is built now is light
};

}  // namespace Quelt::UI
