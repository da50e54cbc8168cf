#pragma once
#include <array>

#include "engine/device/Texture.h"
#include "engine/interface/graphics/Brush.h"

// The outline of one block. A statement is a pile of bars and mouths: its head, and for each mouth the mouth and the
// bar below it.
struct BlockOutline {
  enum Kind : uint8_t { Statement, Reporter, Boolean } kind = Statement;
  enum Top : uint8_t { Notch, Hat, Plain } top = Notch;
  bool tab = true;  // others may hang below it
  Rect area;        // without the tab; with the dome of a hat
  static constexpr size_t MostParts = 15;
  std::array<float, MostParts> heights{};  // of the head, a mouth, a bar, a mouth, a bar...
  size_t parts = 1;
  void Add(float height) {
    if (parts < MostParts) heights[parts++] = height;
  }
};

// Draws the outlines of blocks from small masks, of which the corners, notches and domes keep their size while the rest
// is stretched. The masks are drawn once, from the shapes themselves.
class CobbleShapes {
 public:
  enum Mask : uint8_t { Fill, Stroke, Halo };  // halo: around the shape, for what is selected
  static constexpr float HaloWidth = 4.375f;

  static const Texture& Masks();  // what a graphic must name as its picture
  static void Paint(Brush& brush, const BlockOutline& outline, Mask mask, const Color& color);
  static bool Contains(const BlockOutline& outline, Vector2 point);  // as one points at it: without the mouths
};
