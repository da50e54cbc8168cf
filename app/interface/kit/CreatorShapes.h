#pragma once
#include "engine/interface/graphics/Sprite.h"

namespace Quelt::Creator {

// White shapes for dials, badges and marks, tinted by the image that shows them. Each is made once.
class CreatorShapes {
 public:
  static constexpr int Size = 256;
  static const Own<Sprite>& Disc();
  static const Own<Sprite>& Ring(int band);  // its width, where the whole is 256 wide
  static const Own<Sprite>& Star();
  static const Own<Sprite>& StarOutline();
};

}  // namespace Quelt::Creator
