#include "engine/interface/graphics/IconSize.h"

#include <hb.h>

#include <algorithm>

#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/text/Face.h"

namespace {

// What the letter covers, from its origin upwards, as a share of its size.
Rect InkOf(const Face& face, uint16_t glyph) {
  hb_glyph_extents_t ink{};
  if (!hb_font_get_glyph_extents(face.shaping(), glyph, &ink)) return {};
  const auto share = [](hb_position_t length) { return static_cast<float>(length) / 65536; };
  return {share(ink.x_bearing), share(ink.y_bearing + ink.height), share(ink.width), share(-ink.height)};
}

}  // namespace

float IconSize::Growth(Vector2 ink, float pixels, float least) {
  constexpr float Full = 0.83f, MostAlike = 1.25f;  // of its place; a small sign stays a smaller one
  constexpr float Beyond = 1.1f;                    // of its place: what stands beside it stays free
  const float longer = std::max(ink.x, ink.y);
  if (longer <= 0 || pixels <= 0) return 1;
  const float alike = std::clamp(Full / longer, 1.0f, MostAlike), seen = least / (longer * pixels);
  return std::max(alike, std::min(seen, Beyond / longer));
}

void IconSize::Draw(Brush& brush, const Canvas* on, uint16_t face, uint16_t glyph, float size, Vector2 place,
                    const Color& color) {
  const float least = *Least ? (*Least)() : 0;
  if (least > 0 && on && on->Root().kind() == Canvas::Kind::Overlay) {
    const Rect ink = InkOf(Face::Get(face), glyph);
    const float growth = Growth(ink.size(), size * brush.density(), least);
    place = place - ink.center() * (size * (growth - 1));
    size *= growth;
  }
  brush.Letter(face, glyph, size, place, color);
}
