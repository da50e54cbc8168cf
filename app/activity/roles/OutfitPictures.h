#pragma once
#include <string>

#include "base/Task.h"
#include "engine/interface/graphics/Sprite.h"

namespace Quelt::Creator {

// Small pictures of what people can wear in a role, each on somebody, seen from where one sees it best.
class OutfitPictures {
 public:
  static constexpr int Width = 216, Height = 162;      // pixels
  static Task<Own<Sprite>> Of(std::string accessory);  // none if it can't be had
};

}  // namespace Quelt::Creator
