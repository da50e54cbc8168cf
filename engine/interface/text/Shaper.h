#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/interface/text/Face.h"

class Font;

// The shapes and places of the letters of one text, in the order in which it is read. Lengths are shares of the font
// size, so that one result serves all sizes that use the same cut.
struct Shaped {
  struct Glyph {
    uint32_t at;  // the byte of the text that it stands for; several glyphs may share one
    Face::Id face;
    uint16_t glyph;
    float x, y, advance;  // where it is drawn from the pen, and how far that moves on
  };
  std::vector<Glyph> glyphs;
  float width = 0;
};

// Remembers what it has shaped: many features measure the same label in every frame.
namespace Shaper {

struct Style {
  const Font* font;
  float size;  // only chooses the cut
  bool bold = false, italic = false;
  bool evenDigits = false;  // all digits of one width, for numbers that change
  bool back = false;        // the text is read from the right
};

// The text is valid UTF-8 without line breaks, and all of it is read in one direction. The result stays until the next
// call. Glyphs that stand for the same byte are in the order in which they are drawn.
const Shaped& Shape(std::string_view text, const Style& style);

}  // namespace Shaper
