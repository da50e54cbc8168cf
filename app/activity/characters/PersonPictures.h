#pragma once
#include "app/interface/panels/FaceDisc.h"

namespace Quelt::Creator {

// Portraits of the people who come with the program. Each is taken when somebody first looks at it, one after the
// other.
struct PersonPictures {
  static constexpr int Size = 160;
  static Task<Own<Sprite>> Of(std::string look);  // as avatars are named; none if they can't be had
  // Of a character of the scene: the one that its maker has taken, or a new one.
  static FaceDisc::Picture Face(const std::string& name);
};

}  // namespace Quelt::Creator
