#pragma once
#include <optional>

#include "app/activity/screens/ScreenBlock.h"
#include "base/Math.h"

class DrawingFace;
class Node;

namespace Quelt::Creator {

// Where the glass of a screen lies on its thing, in the world.
struct ScreenFace {
  static constexpr float Least = 0.05f, InFront = 0.004f;  // metres
  Vector3 place;
  Quaternion turn;  // its glass is seen from behind this direction
  Vector2 size;     // metres

  static ScreenFace Of(const Node& thing, const Bounds& box, const ScreenBlock& block);
  // Around what the thing draws, measured in its own frame: turning it changes nothing.
  static Bounds LocalBounds(const Node& thing);
  static Bounds LocalBounds(const Node& thing, const DrawingFace& board);
  // On that side of the thing; none if people don't draw there.
  static DrawingFace* DrawingFaceOn(const Node& thing, std::string_view face);
  // Where a screen is made for whoever stands there. People see a board where they draw, wherever its maker stands.
  static const char* FaceToward(const Node& thing, Vector3 viewer);
  static const char* VisibleSide(const Node& thing);  // where its picture looks to: front or back
};

}  // namespace Quelt::Creator
