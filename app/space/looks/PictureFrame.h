#pragma once
#include "engine/interface/graphics/SpriteRenderer.h"

struct QueltElementProps;

// Fits the picture of an element into a frame: cropped to it, whole, or whole before a dark plate.
class PictureFrame {
 public:
  static float Aspect(std::string_view frame);                         // width by height; 0: as the picture is
  static Rect Crop(Vector2 picture, float aspect);                     // the middle of it, in pixels
  bool Wear(SpriteRenderer& picture, const QueltElementProps& props);  // whether that changed anything

 private:
  void Back(SpriteRenderer& picture, float aspect);
  Own<Sprite> plain_, shaped_;  // as it came, and as it was cut
  std::string frame_, fit_;
  const Sprite* framed_ = nullptr;  // the plain one that all this was done for
  Ref<Node> plate_;
};
