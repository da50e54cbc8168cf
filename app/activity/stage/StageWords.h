#pragma once
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// Words over pictures: they keep their size and colour, whatever the theme is.
struct StageWords {
  struct Look {
    float size = 20;
    Color colour{1, 1, 1, 1};
    bool bold = false, italic = false, upper = false;
    float spacing = 0;  // between letters, in hundredths of their size
    bool wraps = true;
    AlignX align = AlignX::Center;
  };
  static Label& Add(Node& parent, std::string name, std::string_view words, const Look& look);
};

}  // namespace Quelt::Creator
