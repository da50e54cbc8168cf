#pragma once
#include "base/PerRun.h"
#include "engine/interface/graphics/Brush.h"

class Canvas;

// How large icons are drawn. The font draws a cross half as tall as a globe, and under fingers all are seen in a bar of
// large buttons: there, each fills its place alike, and none is smaller than one can make out.
class IconSize {
 public:
  static inline PerRun<float (*)()> Least;  // pixels, of the longer side; none or 0: as the font has them
  // From its baseline, as `Brush::Letter` does it. It grows around its middle, and its place in a layout stays.
  static void Draw(Brush& brush, const Canvas* on, uint16_t face, uint16_t glyph, float size, Vector2 place,
                   const Color& color);

 private:
  static float Growth(Vector2 ink, float pixels, float least);
};
