#pragma once
#include <optional>

#include "base/Math.h"

class Camera;

// What one sees of one's own head and back, as a share of the picture: a name or a prompt on it seems to belong to
// oneself.
struct OwnBack {
  static std::optional<Rect> SeenBy(const Camera& eye);
};
