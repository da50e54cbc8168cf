/*
 * Turns areas, shapes, pictures and letters given in units of a box into groups of four corners,
 * appended to a list that the caller owns. Each painting method fills a model corner with kind,
 * colour and shape data, works out places in pixels, and mostly leaves the rest to one of two Add
 * methods: one cuts upright quads to the clip, the other takes four free places as they are. On
 * the way the painted area and whether something was cut are gathered for the caller. KeepSector
 * rewrites the last four corners, so it has to follow directly on the quad it is meant for.
 */
#include "engine/interface/graphics/Brush.h"

#include "base/Rects.h"
#include "engine/interface/graphics/GlyphAtlas.h"

namespace {

uint8_t Byte(float share) { return static_cast<uint8_t>(std::lround(Clamp01(share) * 255)); }

// Letters and pictures have no shape: they keep there what part of their texture is theirs.
void Bound(Corner& like, Rect part) {
  // A mirrored part has a negative width or height, so the lower and upper limits are sorted out
  // here.
  like.shape[0] = std::min(part.x, part.right());
  like.shape[1] = std::min(part.y, part.top());
  like.shape[2] = std::max(part.x, part.right());
  like.shape[3] = std::max(part.y, part.top());
}

}  // namespace

Brush::Brush(std::vector<Corner>& into, const Matrix4& toPixels, Rect clip, bool resting, float letterDensity,
             const Color& tint)
    : into_(into),
      origin_(toPixels.place()),
      right_(toPixels.Direction({1, 0, 0})),
      up_(toPixels.Direction({0, 1, 0})),
      clip_(clip),
      density_(std::sqrt(right_.Length() * up_.Length())),
      letterDensity_(letterDensity),
      tint_(tint) {
  // The tolerance grows with the scale, so a large canvas isn't taken for a turned one because of
  // rounding. Mirrored axes fail the test too, as both must point the positive way.
  float slack = density_ * 1e-4f;
  upright_ = std::abs(right_.y) < slack && std::abs(up_.x) < slack && std::abs(right_.z) < slack &&
             std::abs(up_.z) < slack && std::abs(origin_.z) < 0.01f && right_.x > 0 && up_.y > 0;
  snaps_ = upright_ && resting;
}

// Once turned, any of the four corners may be the outermost, so all of them are measured.
Rect Brush::InPixels(Rect area) const {
  Vector3 low = At(area.x, area.y), high = low;
  for (Vector3 corner : {At(area.right(), area.y), At(area.x, area.top()), At(area.right(), area.top())}) {
    low = Min(low, corner);
    high = Max(high, corner);
  }
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

bool Brush::Hides(Rect area) {
  Rect pixels = InPixels(area);
  if (tint_.a > 0 && pixels.right() > clip_.x && pixels.x < clip_.right() && pixels.top() > clip_.y &&
      pixels.y < clip_.top())
    return false;
  // What is skipped still counts as seen area, and the cut mark tells that the corners don't hold
  // everything.
  See(pixels);
  return cut_ = true;
}

void Brush::See(Rect pixels) {
  low_ = {std::min(low_.x, pixels.x), std::min(low_.y, pixels.y)};
  high_ = {std::max(high_.x, pixels.right()), std::max(high_.y, pixels.top())};
}

// Rounds to whole pixels, but never to nothing: a line of one unit shows on the smallest screen. Two areas that meet in
// the middle of a pixel come to the same one, although their numbers differ a little.
static float WholePixel(float at) { return std::floor(at + 0.5f + 1.0f / 128); }

Rect Brush::Snap(Rect area) const {
  Vector3 low = At(area.x, area.y), high = At(area.right(), area.top());
  Rect pixels{low.x, low.y, high.x - low.x, high.y - low.y};
  if (!snaps_) return pixels;
  float left = WholePixel(low.x), bottom = WholePixel(low.y);
  float right = WholePixel(high.x), top = WholePixel(high.y);
  // Rounding each edge alone could spoil a square: 10.4 pixels from 0.3 would become 11 wide, but
  // from 0 only 10 high. One rounded size, here 10, is laid around the middle instead.
  if (std::abs(pixels.width - pixels.height) < 0.5f) {  // squares stay square, and circles round
    float size = std::max(std::round((pixels.width + pixels.height) / 2), 1.0f);
    return {std::round(pixels.center().x - size / 2), std::round(pixels.center().y - size / 2), size, size};
  }
  // An area without any width or height stays empty; a thin one gets its pixel.
  if (area.width > 0) right = std::max(right, left + 1);
  if (area.height > 0) top = std::max(top, bottom + 1);
  return {left, bottom, right - left, top - bottom};
}

void Brush::Paint(Corner& corner, const Color& color) const {
  Color seen = color * tint_;
  corner.color[0] = Byte(seen.r);
  corner.color[1] = Byte(seen.g);
  corner.color[2] = Byte(seen.b);
  corner.color[3] = Byte(seen.a);
}

// Upright quads are cut to what the clip leaves of them.
void Brush::Add(Rect pixels, Rect part, const Corner& like) {
  // Noted before the cut, so that seen() covers the whole area.
  See(pixels);
  float left = std::max(pixels.x, clip_.x), right = std::min(pixels.right(), clip_.right());
  float bottom = std::max(pixels.y, clip_.y), top = std::min(pixels.top(), clip_.top());
  if (right - left < pixels.width || top - bottom < pixels.height) cut_ = true;
  // Past this the width and height are above zero, so the divisions below hold.
  if (!(left < right && bottom < top)) return;
  // Texture places move along with the cut edges: if the clip takes 4 of 10 pixels on the left and
  // u runs from 0 to 1, the quad starts at u 0.4.
  float across = part.width / pixels.width, along = part.height / pixels.height;
  float u0 = part.x + (left - pixels.x) * across, u1 = part.x + (right - pixels.x) * across;
  float v0 = part.y + (bottom - pixels.y) * along, v1 = part.y + (top - pixels.y) * along;
  size_t at = into_.size();
  // The order is lower left, upper left, upper right, lower right; KeepSector and the triangle
  // indices count on it.
  into_.resize(at + 4, like);
  Corner* corner = &into_[at];
  corner[0].x = left;
  corner[0].y = bottom;
  corner[0].u = u0;
  corner[0].v = v0;
  corner[1].x = left;
  corner[1].y = top;
  corner[1].u = u0;
  corner[1].v = v1;
  corner[2].x = right;
  corner[2].y = top;
  corner[2].u = u1;
  corner[2].v = v1;
  corner[3].x = right;
  corner[3].y = bottom;
  corner[3].u = u1;
  corner[3].v = v0;
}

// Nothing is cut here and the cut mark stays as it was, since a turned quad can't be trimmed by
// moving its edges.
void Brush::Add(const Vector3 (&places)[4], const Vector2 (&parts)[4], const Corner& like) {
  for (int i = 0; i < 4; ++i) {
    Corner& corner = into_.emplace_back(like);
    corner.x = places[i].x;
    corner.y = places[i].y;
    corner.z = places[i].z;
    corner.u = parts[i].x;
    corner.v = parts[i].y;
    See({places[i].x, places[i].y, 0, 0});
  }
}

void Brush::Fill(Rect area, const Color& color) { Shape(area, {}, color); }

void Brush::Blend(Rect area, const Color& from, const Color& to, bool upwards) {
  // The white picture is there for its snapping and cutting. Its u and v run from 0 to 1 over the
  // whole area, so a corner cut off halfway gets the colour from halfway. If nothing was added,
  // the loop has nothing to do.
  size_t first = into_.size();
  Picture(area, {0, 0, 1, 1}, {1, 1, 1, 1});
  for (size_t i = first; i < into_.size(); ++i) {
    into_[i].kind = Corner::Blend;
    Paint(into_[i], Lerp(from, to, upwards ? into_[i].v : into_[i].u));
  }
}

void Brush::Shape(Rect area, const ShapeOf& shape, const Color& color) {
  if (onlyPictures_) return Picture(area, {0, 0, 1, 1}, color);
  // Written as negations so that values that are no numbers are turned away as well.
  if (!(color.a * tint_.a > 0) || !(area.width > 0) || !(area.height > 0)) return;
  Corner like;
  Paint(like, color);
  Rect pixels = Snap(area);
  // The shape is measured in pixels along its own axes; for a turned one, the rectangle around it
  // would be too large.
  float width = upright_ ? pixels.width : area.width * right_.Length(),
        height = upright_ ? pixels.height : area.height * up_.Length();
  Vector2 half{width / 2, height / 2}, middle;  // the middle of the quad, from that of the shape
  // A radius can't be more than half the shorter side, where the ends become round.
  float radius = std::min({shape.radius * density_, half.x, half.y});
  switch (shape.kind) {
    case ShapeOf::Filled:
      // With sharp corners on whole pixels there is no edge to smooth, so the plainer kind will
      // do.
      like.kind = radius <= 0 && snaps_ ? Corner::Solid : Corner::Shape;
      // Filled shapes share their kind with outlines; a thickness beyond any shape leaves no
      // hollow.
      like.shape[3] = 1e6f;
      if (like.kind == Corner::Solid) half = {1e4f, 1e4f};  // far from every edge
      break;
    case ShapeOf::Outline: {
      float thickness = shape.thickness * density_;
      like.kind = Corner::Shape;
      like.shape[3] = snaps_ ? std::max(std::round(thickness), 1.0f) : std::max(thickness, 1.0f);
      break;
    }
    case ShapeOf::Shadow: {
      like.kind = Corner::Shadow;
      // The box holds the shadow with its spread, so the shape inside is smaller. With a height of
      // 100, 10 above and 30 below, half the height is 50 - 20 = 30, and the quad's middle lies
      // (10 - 30) / 2 = -10 from that of the shape. What above takes is no longer there for below.
      float above = std::min(shape.above * density_, height), below = std::min(shape.below * density_, height - above);
      float side = std::min(shape.side * density_, half.x);
      // These travel as single bytes, so they end at 255 pixels and lose their fractions.
      like.above = static_cast<uint8_t>(std::clamp(above, 0.0f, 255.0f));
      like.below = static_cast<uint8_t>(std::clamp(below, 0.0f, 255.0f));
      middle.y = (above - below) / 2;
      half = {half.x - side, half.y - (above + below) / 2};
      // The shape has shrunk since the radius was first limited.
      radius = std::min({shape.radius * density_, half.x, half.y});
      like.shape[3] = side;
      break;
    }
    case ShapeOf::Glow: like.kind = Corner::Glow; break;
  }
  like.shape[0] = half.x;
  like.shape[1] = half.y;
  like.shape[2] = radius;
  Rect part{middle.x - width / 2, middle.y - height / 2, width, height};
  // A pixel more all around, for edges that end within one.
  float more = snaps_ ? 0 : 1;
  // Quad and part grow by the same amount, so that a step of one in the part remains one pixel.
  part = Grown(part, more);
  if (upright_) {
    Add(Grown(pixels, more), part, like);
    return;
  }
  // One pixel, turned back into units along each axis.
  float x = more / right_.Length(), y = more / up_.Length();
  Add({At(area.x - x, area.y - y), At(area.x - x, area.top() + y), At(area.right() + x, area.top() + y),
       At(area.right() + x, area.y - y)},
      {{part.x, part.y}, {part.x, part.top()}, {part.right(), part.top()}, {part.right(), part.y}}, like);
}

void Brush::Picture(Rect area, Rect part, const Color& color) {
  // Negative sizes pass, unlike in Shape: they mirror the picture and take the way through four
  // free places below.
  if (!(color.a * tint_.a > 0) || area.width == 0 || area.height == 0) return;
  Corner like;
  like.kind = Corner::Picture;
  Bound(like, part);
  Paint(like, color);
  if (upright_ && area.width > 0 && area.height > 0) {
    Rect pixels = Snap(area);
    if (snaps_ && part.size() != Vector2{1, 1}) {
      // Beside it lies the next piece of the picture: a square that kept its size could cover a line of that.
      const Vector3 low = At(area.x, area.y), high = At(area.right(), area.top());
      pixels = {WholePixel(low.x), WholePixel(low.y), WholePixel(high.x) - WholePixel(low.x),
                WholePixel(high.y) - WholePixel(low.y)};
    }
    return Add(pixels, part, like);
  }
  Add({At(area.x, area.y), At(area.x, area.top()), At(area.right(), area.top()), At(area.right(), area.y)},
      {{part.x, part.y}, {part.x, part.top()}, {part.right(), part.top()}, {part.right(), part.y}}, like);
}

void Brush::KeepSector(float from, float degrees) {
  // A full circle leaves the quad whole; nothing or less removes it.
  if (into_.size() < 4 || degrees >= 360) return;
  const std::array<Corner, 4> quad{into_[into_.size() - 4], into_[into_.size() - 3], into_[into_.size() - 2],
                                   into_[into_.size() - 1]};
  into_.resize(into_.size() - 4);
  if (degrees <= 0) return;
  // A point of the quad by its shares to the right and upwards.
  auto at = [&](Vector2 share) {
    Corner corner = quad[0];
    // Mixes along the lower and upper edges first, then between them. Colour, kind and shape come
    // from the first corner alone.
    auto mix = [&](float Corner::* field) {
      corner.*field =
          Lerp(Lerp(quad[0].*field, quad[3].*field, share.x), Lerp(quad[1].*field, quad[2].*field, share.x), share.y);
    };
    for (float Corner::* field : {&Corner::x, &Corner::y, &Corner::z, &Corner::u, &Corner::v}) mix(field);
    return corner;
  };
  auto edge = [](float angle) {
    // Stretches the direction until its longer side reaches the border: 90 degrees gives (1, 0.5),
    // 45 degrees the corner (1, 1).
    float x = std::sin(angle * ToRadians), y = std::cos(angle * ToRadians),
          reach = 0.5f / std::max(std::abs(x), std::abs(y));
    return Vector2{0.5f + x * reach, 0.5f + y * reach};
  };
  Corner middle = at({0.5f, 0.5f});
  for (float angle = from, end = from + degrees; angle < end;) {
    // Each step ends at the next corner at 45, 135 and so on, or at the end: 100 degrees from 0 go
    // to 45, then to 100. The small addition keeps a step that starts on a corner from finding the
    // same one again.
    float next =
        std::min((std::floor((angle + 45) / 90 + 1e-4f) + 1) * 90 - 45, end);  // the quad's corners lie between
    Corner last = at(edge(next));
    into_.insert(into_.end(), {middle, at(edge(angle)), last, last});
    angle = next;
  }
}

void Brush::Triangle(const Point& a, const Point& b, const Point& c) {
  // As a quad whose last two corners are one, so that everything is made of quads.
  auto [left, right] = std::minmax({a.part.x, b.part.x, c.part.x});
  auto [low, high] = std::minmax({a.part.y, b.part.y, c.part.y});
  for (const Point* point : {&a, &b, &c, &c}) {
    Corner& corner = into_.emplace_back();
    Vector3 place = At(point->place.x, point->place.y);
    corner.x = place.x;
    corner.y = place.y;
    corner.z = place.z;
    corner.u = point->part.x;
    corner.v = point->part.y;
    // The texture limits are the rectangle around all three parts, the same for each corner.
    Bound(corner, {left, low, right - left, high - low});
    See({place.x, place.y, 0, 0});
    corner.kind = Corner::Picture;
    Paint(corner, point->color);
  }
}

void Brush::Letter(uint16_t face, uint16_t glyph, float size, Vector2 place, const Color& color) {
  Corner like;
  Paint(like, color);
  // Checked after rounding to a byte, so a letter too faint to show asks nothing of the atlas.
  if (like.color[3] == 0) return;
  constexpr float Largest = 400;  // in pixels: what is larger is stretched
  Vector3 origin = At(place.x, place.y);
  if (snaps_ && size * density_ <= Largest) {
    // Letters may start between pixels, in as many steps as there are phases. With four, 10.3
    // becomes 41 steps, so whole pixel 10 and phase 1. Rounding down keeps the phase from turning
    // negative left of zero.
    float quarters = std::floor(origin.x * GlyphAtlas::Phases + 0.5f),
          whole = std::floor(quarters / GlyphAtlas::Phases);
    auto phase = static_cast<int>(quarters - whole * GlyphAtlas::Phases);
    GlyphAtlas::Cell cell = GlyphAtlas::Get(face, glyph, size * density_, phase);
    if (!cell.width) return;
    if (cell.colored) like.kind = Corner::ColoredLetter;
    Rect texels{static_cast<float>(cell.x), static_cast<float>(cell.y), static_cast<float>(cell.width),
                static_cast<float>(cell.height)};
    Bound(like, texels);
    // One texel lies on exactly one pixel here.
    return Add({whole + cell.left, std::round(origin.y) + cell.bottom, texels.width, texels.height}, texels, like);
  }
  // Otherwise the letter is drawn at a density apart from its present scale and stretched. A size
  // of 100 at density 8 would exceed the limit, so density 4 is used.
  float density = std::min(letterDensity_, Largest / std::max(size, 0.001f));
  GlyphAtlas::Cell cell = GlyphAtlas::Get(face, glyph, size * density);
  if (!cell.width) return;
  if (cell.colored) like.kind = Corner::ColoredLetter;
  float unit = 1 / density;
  Rect texels{static_cast<float>(cell.x), static_cast<float>(cell.y), static_cast<float>(cell.width),
              static_cast<float>(cell.height)};
  Bound(like, texels);
  Rect area{place.x + cell.left * unit, place.y + cell.bottom * unit, texels.width * unit, texels.height * unit};
  if (upright_) return Add(InPixels(area), texels, like);
  Add({At(area.x, area.y), At(area.x, area.top()), At(area.right(), area.top()), At(area.right(), area.y)},
      {{texels.x, texels.y}, {texels.x, texels.top()}, {texels.right(), texels.top()}, {texels.right(), texels.y}},
      like);
}
