#pragma once
#include <string>

#include "engine/interface/graphics/Sprite.h"

namespace Quelt::UI {

// The basic shapes of all widgets: white, tinted by who shows them, sharp at every size. Their names say what
// they are; others read the radius back from them.
class QueltSprites {
 public:
  static constexpr std::string_view ResourceFolder = "QUELT/Shapes/";

  static const Own<Sprite>& Rounded(int radius);
  static const Own<Sprite>& RoundedOutline(int radius, int thickness);
  static const Own<Sprite>& Circle(int diameter);
  static const Own<Sprite>& SoftCircle(int diameter);
  static const Own<Sprite>& Shadow(int radius, int side, int top, int bottom);

  static std::string RoundedName(int radius);
  static std::string OutlineName(int radius, int thickness);
  static std::string CircleName(int diameter);
  static std::string SoftCircleName(int diameter);
  static std::string ShadowName(int radius, int side, int top, int bottom);
};

}  // namespace Quelt::UI
