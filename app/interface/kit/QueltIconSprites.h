#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Icons as pictures, by name.
class QueltIconSprites {
 public:
  static Own<Sprite> Get(std::string_view name);  // none, with a line in the log, if there is none
  static Image& Make(Node& parent, std::string objectName, std::string_view icon, float size, const Color& color);
  static void Set(Image* image, std::string_view icon);
  static std::string_view ForGlyph(std::string_view glyph);  // empty if it has no picture
};

}  // namespace Quelt::UI
