#pragma once
#include "base/Math.h"

// The part of a camera that the interface needs. Pixels count from the bottom left of the camera's whole picture, which
// is the screen or a texture. A canvas without a camera is its own: its world is measured in screen pixels.
class View {
 public:
  virtual ~View() = default;
  virtual Vector2 PixelSize() const = 0;
  virtual Rect Area() const { return {0, 0, PixelSize().x, PixelSize().y}; }  // the part of it that it draws into
  virtual Vector3 ToScreen(Vector3 world) const = 0;                          // z: metres in front of the camera
  virtual Ray Through(Vector2 pixel) const = 0;
  virtual float Rank() const { return 0; }  // higher ones draw later, over the others
};
