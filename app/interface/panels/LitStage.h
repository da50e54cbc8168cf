#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// The ground on which people and things are shown in windows: a cream wall, an oak floor and daylight from the left, as
// in the house.
struct LitStage {
  static constexpr Color Ink{0.36f, 0.24f, 0.13f, 1};                       // for signs on it
  static constexpr float Floor = 0.2f, UnderThings = 0.34f;                 // of the height; all feet stand on it
  static void Paint(Image& plate, float radius = 12, float floor = Floor);  // in place of its colour
  // The share to give to `Paint`, so that the floor with its skirting board is so high on a plate of this height.
  static float FloorFor(float high, float plate, float radius);
  static void Under(Node& place, float floor = Floor);  // behind all that is built there from now on
  // An icon on a small one of its own: where there is nothing yet.
  static Image& Sign(Node& parent, std::string_view icon, float size = 64);
};

}  // namespace Quelt::Creator
