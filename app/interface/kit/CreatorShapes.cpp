/*
 * Makes each shape when it is first asked for and keeps it for later calls. Disc and ring come
 * from sprites that are described by their shape, while the two stars are drawn pixel by pixel:
 * MakeStar gives the corners, Inside and Distance test points against them, and DrawStar turns the
 * result into alpha.
 */
#include "app/interface/kit/CreatorShapes.h"

#include "app/interface/kit/QueltSprites.h"
#include "base/PerRun.h"
#include "engine/device/Texture.h"

namespace Quelt::Creator {

namespace {

constexpr int StarSize = 128, Corners = 10;
using Star = std::array<Vector2, Corners>;

// Corners lie 36 degrees apart, by turns far out and near the middle. The first is at 90 degrees:
// 66.56 + 61.44 = 128, just at the picture's edge.
Star MakeStar() {
  Star star;
  for (int i = 0; i < Corners; ++i) {
    const float angle = static_cast<float>(i) * Pi / 5 + Pi / 2, radius = i % 2 ? 25.6f : 61.44f;
    star[static_cast<size_t>(i)] = {64 + radius * std::cos(angle), 66.56f + radius * std::sin(angle)};
  }
  return star;
}

// Counts the edges to the right of the point; an odd number means inside. Comparing y with < on
// both ends counts a shared corner once and skips level edges, so nothing is divided by 0.
bool Inside(const Star& star, Vector2 point) {
  bool inside = false;
  Vector2 a = star.back();
  for (Vector2 b : star) {
    if ((a.y < point.y) != (b.y < point.y) && point.x < b.x + (point.y - b.y) * (a.x - b.x) / (a.y - b.y))
      inside = !inside;
    a = b;
  }
  return inside;
}

float Distance(const Star& star, Vector2 point) {
  float least = 1e9f;
  Vector2 a = star.back();
  for (Vector2 b : star) {
    const Vector2 edge = b - a, to = point - a;
    // Held between 0 and 1, so that beyond an edge's end the distance is that to its corner.
    const float share = Clamp01((to.x * edge.x + to.y * edge.y) / (edge.x * edge.x + edge.y * edge.y));
    least = std::min(least, (a + edge * share - point).Length());
    a = b;
  }
  return least;
}

// Filled, or as an outline so many pixels wide within its edge.
Own<Sprite> DrawStar(const char* name, float line) {
  const Star star = MakeStar();
  Pixels pixels(StarSize, StarSize);
  for (int y = 0; y < StarSize; ++y) {
    for (int x = 0; x < StarSize; ++x) {
      int covered = 0;
      for (Vector2 sample : {Vector2{0.25f, 0.25f}, {0.75f, 0.25f}, {0.25f, 0.75f}, {0.75f, 0.75f}}) {
        const Vector2 point{static_cast<float>(x) + sample.x, static_cast<float>(y) + sample.y};
        // Distance is the same on both sides of an edge, so Inside has to keep the outline from
        // growing outwards.
        covered += Inside(star, point) && (line <= 0 || Distance(star, point) <= line);
      }
      uint8_t* pixel = pixels.At(x, y);
      pixel[0] = pixel[1] = pixel[2] = 255;
      // Four samples smooth the edge: with two of them covered, alpha is 2 * 255 / 4 = 127.
      pixel[3] = static_cast<uint8_t>(covered * 255 / 4);
    }
  }
  auto texture = Make<Texture>(pixels, TextureOptions{.mips = true});
  texture->name = name;
  return Make<Sprite>(texture);
}

}  // namespace

const Own<Sprite>& CreatorShapes::Disc() { return UI::QueltSprites::Circle(Size); }

const Own<Sprite>& CreatorShapes::Ring(int band) {
  static PerRun<std::map<int, Own<Sprite>>> rings;
  // A new band gets an empty entry, filled below. References into a map stay valid when others are
  // added, so earlier rings may be kept by reference.
  Own<Sprite>& ring = rings.Get()[band];
  if (!ring) {
    ShapeOf shape{.kind = ShapeOf::Outline, .radius = Size / 2.0f, .thickness = static_cast<float>(band)};
    ring = Make<Sprite>(shape, Vector2{Size, Size});
    ring->name = "CreatorRing" + std::to_string(band);
  }
  return ring;
}

const Own<Sprite>& CreatorShapes::Star() {
  static PerRun<Own<Sprite>> star;
  if (!star.Get()) star = DrawStar("CreatorStar", 0);
  return star;
}

const Own<Sprite>& CreatorShapes::StarOutline() {
  static PerRun<Own<Sprite>> star;
  if (!star.Get()) star = DrawStar("CreatorStarOutline", 9);
  return star;
}

}  // namespace Quelt::Creator
