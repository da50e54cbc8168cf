#pragma once
#include <array>
#include <optional>

#include "base/Math.h"
#include "engine/scene/Component.h"

class Box;
class Camera;

// Keeps a plate that hangs in the room where somebody is about to press it, though its thing, people or the view move
// meanwhile. A press also counts where the plate stood a moment ago.
class StaysForPointer final : public Component {
 public:
  void Begin();  // it comes anew
  // Call it in each frame, once the node is where it would stand without a pointer. Answers where the plate is then, in
  // pixels; none if a part of it is behind the camera.
  std::optional<Rect> Keep(const Box& plate, const Camera& camera);
  bool StoodAt(Vector2 pixel) const;

 private:
  struct Seen {
    Rect area;  // in pixels
    double at = -1;
  };
  std::array<Seen, 5> seen_;  // the last one first
  Vector2 way_;               // pixels from where it would stand
  Vector2 before_;            // where the mouse was when it came
  bool isMeant_ = false;      // the mouse has moved since: it doesn't just lie there
};
