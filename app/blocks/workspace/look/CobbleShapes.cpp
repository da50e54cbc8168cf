#include "app/blocks/workspace/look/CobbleShapes.h"

#include <cmath>

#include "app/blocks/workspace/look/CobbleTheme.h"
#include "base/LineDistance.h"
#include "base/PerRun.h"
#include "base/Workers.h"

namespace {

using T = CobbleTheme;

// ---- the shapes that the masks are drawn from. Lengths in units, downwards from the upper left corner.

constexpr float Halo = 6;     // around each
constexpr float PerUnit = 2;  // pixels
constexpr float Right = 5, Middle = 8, Left = 80, HatLeft = 125;

struct Corner5 {
  Vector2 at;
  float radius = 0;
};
using Path = std::vector<Corner5>;

void Curve(std::vector<Vector2>& into, Vector2 before, Vector2 at, Vector2 after, float radius) {
  if (radius <= 0) return into.push_back(at);
  Vector2 back = (before - at) * (radius / (before - at).Length()),
          on = (after - at) * (radius / (after - at).Length());
  constexpr int Steps = 8;
  for (int i = 0; i <= Steps; ++i) {  // a quarter of a circle around the corner's inner side
    float angle = static_cast<float>(i) / Steps * Pi / 2;
    into.push_back(at + back * (1 - std::sin(angle)) + on * (1 - std::cos(angle)));
  }
}

std::vector<Vector2> Round(const Path& path) {
  std::vector<Vector2> points;
  for (size_t i = 0; i < path.size(); ++i) {
    const Corner5 &before = path[(i + path.size() - 1) % path.size()], &after = path[(i + 1) % path.size()];
    Curve(points, before.at, path[i].at, after.at, path[i].radius);
  }
  return points;
}

// Adds the points of a notch or tab, from the left: they bulge downwards.
void AddNotch(Path& path, float x, float y, bool leftwards) {
  Path notch{{{x + T::NotchX, y}},
             {{x + T::NotchX + T::NotchRamp, y + T::NotchDepth}},
             {{x + T::NotchX + T::NotchW - T::NotchRamp, y + T::NotchDepth}},
             {{x + T::NotchX + T::NotchW, y}}};
  if (leftwards) std::reverse(notch.begin(), notch.end());
  path.insert(path.end(), notch.begin(), notch.end());
}

struct Shape {
  Vector2 size;     // without the margin
  float above = 0;  // how much of it lies above 0
  std::vector<Vector2> outline;
  Vector2 places[3];  // of its masks in the texture, in pixels: their lower left corners
};

// A block with a mouth. Its bands, from the top: 0 to 14 the notch, to 18 stretched, to 38 the upper end of the mouth
// at 24, to 42 stretched, to 54 the lower end at 48, to 58 stretched, then the lower edge at 64 with the tab.
struct Band {
  int shape;
  float from, edge, to;  // edge: where the bar or the mouth ends
  float left = Left;
};
enum Shapes { Mouthed, Bare, Domed, Pill, Hexagon, Count };
constexpr Band TopNotch{Mouthed, -Halo, 0, 14}, TopPlain{Bare, -Halo, 0, 14},
    TopHat{Domed, -T::HatRise - Halo, 0, 14, HatLeft}, Bar{Mouthed, 15, 15, 17}, MouthTop{Mouthed, 18, 24, 38},
    Mouth{Mouthed, 39, 39, 41}, MouthEnd{Mouthed, 42, 48, 54}, Bottom{Mouthed, 58, 64, 74 + Halo},
    BottomPlain{Bare, 24, 30, 30 + Halo};

Shape Make(int which) {
  constexpr float r = T::CornerRadius, width = Left + Middle + Right;
  Path path;
  Shape shape;
  switch (which) {
    case Mouthed:
      shape.size = {width, 74};
      path = {{{0, 0}, r}};
      AddNotch(path, 0, 0, false);
      path.insert(path.end(), {{{width, 0}, r}, {{width, 24}, r}});
      AddNotch(path, T::ArmWidth, 24, true);
      path.insert(path.end(), {{{T::ArmWidth, 24}, r}, {{T::ArmWidth, 48}, r}, {{width, 48}, r}, {{width, 64}, r}});
      AddNotch(path, 0, 64, true);
      path.push_back({{0, 64}, r});
      break;
    case Bare:
      shape.size = {width, 30};
      path = {{{0, 0}, r}, {{width, 0}, r}, {{width, 30}, r}, {{0, 30}, r}};
      break;
    case Domed: {
      shape.size = {HatLeft + Middle + Right, T::HatRise + 24};
      shape.above = T::HatRise;
      constexpr int Steps = 40;
      for (int i = 0; i <= Steps; ++i) {
        float t = static_cast<float>(i) / Steps, u = 1 - t;
        path.push_back(
            {{(3 * u * u * t * 0.2604f + 3 * u * t * t * 0.7396f + t * t * t) * T::HatWidth, -4 * t * u * T::HatRise}});
      }
      path.insert(path.end(), {{{shape.size.x, 0}, r}, {{shape.size.x, 24}}, {{0, 24}}});
      break;
    }
    case Pill: {
      constexpr float d = T::ReporterRadius * 2;
      shape.size = {d + Middle, d + 2};
      constexpr float R = T::ReporterRadius;
      path = {{{0, 0}, R}, {{d + Middle, 0}, R}, {{d + Middle, d + 2}, R}, {{0, d + 2}, R}};
      break;
    }
    default: {
      constexpr float w = 2 * T::BooleanPoint + Middle, h = T::BooleanHeight;
      shape.size = {w, h};
      path = {{{0, h / 2}}, {{T::BooleanPoint, 0}},     {{w - T::BooleanPoint, 0}},
              {{w, h / 2}}, {{w - T::BooleanPoint, h}}, {{T::BooleanPoint, h}}};
    }
  }
  shape.outline = Round(path);
  return shape;
}

// How far a point lies outside; beyond `Far` it doesn't matter.
constexpr float Far = 8;
float Outside(const std::vector<Vector2>& outline, Vector2 at) {
  float nearest = Far * Far;
  bool inside = false;
  for (size_t i = 0, before = outline.size() - 1; i < outline.size(); before = i++) {
    Vector2 a = outline[before], b = outline[i], along = b - a;
    if ((a.y > at.y) != (b.y > at.y) && at.x < a.x + along.x * (at.y - a.y) / along.y) inside = !inside;
    // Most edges are too far away to look at.
    float x = std::max({std::min(a.x, b.x) - at.x, at.x - std::max(a.x, b.x), 0.0f}),
          y = std::max({std::min(a.y, b.y) - at.y, at.y - std::max(a.y, b.y), 0.0f});
    if (x * x + y * y >= nearest) continue;
    Vector2 away = a + along * NearestShare(a, b, at) - at;
    nearest = std::min(nearest, Dot(away, away));
  }
  return std::sqrt(nearest) * (inside ? -1.0f : 1.0f);
}

struct Atlas {
  std::array<Shape, Count> shapes;
  Own<Texture> texture;

  Atlas() {
    int width = 0, height = 0;
    struct Area {
      int width, height, y;
    };
    std::array<Area, Count> areas;
    for (int i = 0; i < Count; ++i) {
      shapes[i] = Make(i);
      Vector2 pixels = (shapes[i].size + Vector2{2, 2} * Halo) * PerUnit;
      areas[i] = {static_cast<int>(std::ceil(pixels.x)), static_cast<int>(std::ceil(pixels.y)), height};
      for (int mask = 0; mask < 3; ++mask)
        shapes[i].places[mask] = {static_cast<float>(areas[i].width * mask), static_cast<float>(height)};
      height += areas[i].height;
      width = std::max(width, areas[i].width * 3);
    }
    Pixels pixels(width, height);
    Workers::Each(Count, [&](size_t i) {
      const Shape& shape = shapes[i];
      for (int y = 0; y < areas[i].height; ++y) {
        for (int x = 0; x < areas[i].width; ++x) {
          Vector2 at{(static_cast<float>(x) + 0.5f) / PerUnit - Halo,
                     shape.size.y + Halo - shape.above - (static_cast<float>(y) + 0.5f) / PerUnit};
          float away = Outside(shape.outline, at);
          auto within = [&](float edge) { return Clamp01(0.5f - (away - edge) * PerUnit); };
          const float covers[] = {within(0), within(0) - within(-T::Outline),
                                  within(CobbleShapes::HaloWidth) - within(-0.5f)};
          for (int mask = 0; mask < 3; ++mask) {
            uint8_t* pixel = pixels.At(x + areas[i].width * mask, areas[i].y + y);
            pixel[0] = pixel[1] = pixel[2] = 255;
            pixel[3] = static_cast<uint8_t>(std::lround(covers[mask] * 255));
          }
        }
      }
    });
    texture = ::Make<Texture>(width, height, TextureOptions{.mips = true});
    texture->name = "Cobble_Shapes";
    std::vector<Pixels> copies = Pixels::Halvings(std::move(pixels));  // quicker than the device makes them
    for (int i = 0; i < static_cast<int>(copies.size()); ++i)
      texture->Write(0, 0, copies[i].width, copies[i].height, copies[i].rgba.data(), i);
  }
};
PerRun<Atlas> atlas;

// A piece of a mask. Pieces that would be squares are drawn in two: a square is moved to whole pixels as one, and would
// part from its neighbours.
void Piece(Brush& brush, const Shape& shape, int mask, Rect from, Rect to, const Color& color) {
  if (to.width <= 1e-3f || to.height <= 1e-3f) return;
  if (std::abs(to.width - to.height) * brush.density() < 1) {
    Rect half = from, part = to;
    half.width /= 2;
    part.width /= 2;
    Piece(brush, shape, mask, half, part, color);
    half.x += half.width;
    part.x += part.width;
    part.width = to.right() - part.x;
    return Piece(brush, shape, mask, half, part, color);
  }
  Vector2 texture{static_cast<float>(atlas->texture->width()), static_cast<float>(atlas->texture->height())};
  Vector2 corner =
      shape.places[mask] + Vector2{from.x + Halo, shape.size.y - shape.above + Halo - from.top()} * PerUnit;
  brush.Picture(
      to,
      {corner.x / texture.x, corner.y / texture.y, from.width * PerUnit / texture.x, from.height * PerUnit / texture.y},
      color);
}

struct Pen {
  Brush& brush;
  const BlockOutline& outline;
  int mask;
  const Color& color;

  // From `top` downwards, across the whole block.
  void Row(const Band& band, float top, float height) const {
    const Shape& shape = atlas->shapes[band.shape];
    const Rect& area = outline.area;
    float left = std::min(band.left, area.width - Right);
    const float from[] = {-Halo, left, shape.size.x - Right, shape.size.x + Halo};
    const float to[] = {area.x - Halo, area.x + left, area.right() - Right, area.right() + Halo};
    for (int i = 0; i < 3; ++i) {
      // The middle is the same all along: a narrow strip of it will do.
      float x = i == 1 ? shape.size.x - Right - Middle / 2 : from[i], width = i == 1 ? 1 : from[i + 1] - from[i];
      Piece(brush, shape, mask, {x, band.from, width, band.to - band.from},
            {to[i], top - height, to[i + 1] - to[i], height}, color);
    }
  }
  void Row(const Band& band, float top) const { Row(band, top, band.to - band.from); }

  void Statement() const {
    const Band& head = outline.top == BlockOutline::Notch ? TopNotch
                       : outline.top == BlockOutline::Hat ? TopHat
                                                          : TopPlain;
    const Band& foot = outline.tab ? Bottom : BottomPlain;
    // `at` is what is done so far; each band begins before its edge and ends behind it.
    float edge = outline.area.top() - (outline.top == BlockOutline::Hat ? T::HatRise : 0);
    Row(head, edge - head.from);
    float at = edge - head.to;
    for (size_t i = 0; i < outline.parts; ++i) {
      edge -= outline.heights[i];
      bool mouth = i % 2, last = i + 1 == outline.parts;
      const Band& end = last ? foot : mouth ? MouthEnd : MouthTop;
      float begins = edge + end.edge - end.from;
      if (begins < at) Row(mouth ? Mouth : Bar, at, at - begins);
      Row(end, begins);
      at = begins - (end.to - end.from);
    }
  }

  // With borders of these sizes; a border of 0 up and down stretches all of its height.
  void Nine(int which, float side, float up) const {
    const Shape& shape = atlas->shapes[which];
    const Rect& area = outline.area;
    const float x[] = {-Halo, side, shape.size.x - side, shape.size.x + Halo},
                y[] = {-Halo, up, shape.size.y - up, shape.size.y + Halo};
    float wide = std::min(side, area.width / 2), high = std::min(up, area.height / 2);
    const float toX[] = {area.x - Halo, area.x + wide, area.right() - wide, area.right() + Halo},
                toY[] = {area.top() + Halo, area.top() - high, area.y + high, area.y - Halo};
    for (int row = 0; row < 3; ++row) {
      for (int column = 0; column < 3; ++column) {
        Piece(brush, shape, mask, {x[column], y[row], x[column + 1] - x[column], y[row + 1] - y[row]},
              {toX[column], toY[row + 1], toX[column + 1] - toX[column], toY[row] - toY[row + 1]}, color);
      }
    }
  }
};

}  // namespace

const Texture& CobbleShapes::Masks() { return *atlas->texture; }

void CobbleShapes::Paint(Brush& brush, const BlockOutline& outline, Mask mask, const Color& color) {
  Pen pen{brush, outline, mask, color};
  switch (outline.kind) {
    case BlockOutline::Statement: return pen.Statement();
    case BlockOutline::Reporter: return pen.Nine(Pill, T::ReporterRadius, T::ReporterRadius);
    case BlockOutline::Boolean: return pen.Nine(Hexagon, T::BooleanPoint + 1, 0);
  }
}

bool CobbleShapes::Contains(const BlockOutline& outline, Vector2 point) {
  if (!outline.area.Contains(point)) return false;
  if (outline.kind != BlockOutline::Statement || point.x < outline.area.x + T::ArmWidth) return true;
  float edge = outline.area.top() - (outline.top == BlockOutline::Hat ? T::HatRise : 0);
  if (point.y > edge) return point.x < outline.area.x + T::HatWidth;
  for (size_t i = 0; i < outline.parts; ++i) {
    edge -= outline.heights[i];
    if (point.y > edge) return i % 2 == 0;
  }
  return true;
}
