#pragma once
#include "base/Task.h"
#include "engine/interface/graphics/Sprite.h"

namespace Quelt::Creator {

// Portraits of the people who come with the program. Each is taken when somebody first looks at it, one after the
// other.
struct PersonPictures {
  static constexpr int Size = 160;
  static Task<Own<Sprite>> Of(std::string look);  // as avatars are named; none if they can't be had
};

}  // namespace Quelt::Creator
