#pragma once
#include <array>
#include <optional>

#include "base/Math.h"

class Camera;

// What one sees of one's own head and back, as a share of the picture: a name or a prompt on it seems to belong to
// oneself.
struct OwnBack {
  static std::optional<Rect> SeenBy(const Camera& eye);
  // Head, trunk and legs, in pixels, also once one sees through them. Without a size where the view doesn't see them.
  using Parts = std::array<Rect, 3>;
  static Parts PartsIn(const Camera& eye);
};
