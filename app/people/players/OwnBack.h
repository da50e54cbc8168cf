#pragma once
#include <array>
#include <optional>

#include "base/Math.h"

class Camera;

// What one sees of one's own head and back, as a share of the picture: a name or a prompt on it seems to belong to
// oneself.
struct OwnBack {
  static std::optional<Rect> SeenBy(const Camera& eye);
  // How much of an area, a share of the picture too, one's whole body covers from head to feet, up to 1. It may have
  // faded already.
  static float Covers(const Camera& eye, const Rect& area);
  // Head, trunk and legs, in pixels. Without a size where the view doesn't see them.
  using Parts = std::array<Rect, 3>;
  static Parts PartsIn(const Camera& eye);
};
