#pragma once
#include <cstdint>

#include "engine/interface/text/Face.h"

class Texture;

// All letters that were drawn lately, in two textures, each at the very size in pixels at which it shows.
namespace GlyphAtlas {

struct Cell {
  uint16_t x = 0, y = 0;           // its lower left texel
  uint16_t width = 0, height = 0;  // 0: nothing to see
  int16_t left = 0, bottom = 0;    // from the glyph's origin to that texel; one empty texel lies around it
  bool colored = false;            // in the other texture
};

constexpr int Phases = 4;  // places within a pixel at which a letter is drawn anew

// `phase` moves it right by so many parts of a pixel.
Cell Get(Face::Id face, uint16_t glyph, float pixels, int phase = 0);
// Changes when all cells have lost their places, because the texture was full: whoever keeps some asks again.
uint32_t Generation();
const Texture& Letters();         // with everything that was asked for so far
const Texture& ColoredLetters();  // multiplied by their alpha

}  // namespace GlyphAtlas
