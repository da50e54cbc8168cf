/*
 * Draws curves as soft-edged bands, with an arrowhead where one is asked for. Paint has WayOf turn
 * each curve into a row of points, either along a Bézier curve or around through a lane with
 * rounded corners, and PaintBand lays triangles along them. Lane and Middle use the same geometry,
 * so what is placed by them meets the line.
 */
#include "app/interface/panels/QueltCurves.h"

namespace Quelt::Creator {

namespace {

constexpr int Pieces = 28;
using Points = std::vector<Vector2>;

// A cubic Bézier curve that leaves and arrives level.
struct Bends {
  Vector2 a, b, c, d;
  explicit Bends(const QueltCurves::Curve& curve) {
    // Half the distance across, within limits: 300 gives 150, 20 gives 40 and 1000 gives 200.
    const float reach = std::clamp(std::abs(curve.to.x - curve.from.x) * 0.5f, 40.0f, 200.0f);
    a = curve.from;
    d = curve.to;
    b = {a.x + reach, a.y};
    c = {d.x - reach, d.y};
    if (!curve.arrow) return;
    c.x -= 8;  // the line ends within the arrow
    d.x -= 9;
  }
  Vector2 At(float t) const {
    const float s = 1 - t;
    return a * (s * s * s) + b * (3 * s * s * t) + c * (3 * s * t * t) + d * (t * t * t);
  }
};

// Its bends are as wide as there is room, like those of the curves beside it.
Points Rounded(const Points& corners) {
  constexpr float Radius = 56;
  constexpr int Steps = 12;
  Points way{corners.front()};
  for (size_t i = 1; i + 1 < corners.size(); ++i) {
    const Vector2 corner = corners[i];
    const auto towards = [&](size_t other) {
      const Vector2 along = corners[other] - corner;
      // A piece between two bends is halved, so that they can't overlap: at a length of 60 each
      // gets 30 instead of 56.
      const bool shared = other > 0 && other + 1 < corners.size();  // with the bend at its other end
      const float length = along.Length(), room = shared ? length / 2 : length;
      return length > 0 ? corner + along * (std::min(Radius, room) / length) : corner;
    };
    const Vector2 from = towards(i - 1), to = towards(i + 1);
    for (int step = 0; step <= Steps; ++step) {
      const float t = static_cast<float>(step) / Steps, s = 1 - t;
      way.push_back(from * (s * s) + corner * (2 * s * t) + to * (t * t));
    }
  }
  way.push_back(corners.back());
  return way;
}

Points WayOf(const QueltCurves::Curve& curve) {
  Points way;
  if (curve.around) {
    const float lane = QueltCurves::Lane(curve), left = curve.to.x - 40, right = curve.from.x + 32;
    way = {curve.from, {right, curve.from.y}, {right, lane}, {left, lane}, {left, curve.to.y}, curve.to};
    if (curve.arrow) way.back().x -= 9;
    way = Rounded(way);
  } else {
    const Bends bends(curve);
    for (int i = 0; i <= Pieces; ++i) way.push_back(bends.At(static_cast<float>(i) / Pieces));
  }
  // Points that lie on one another have no direction.
  way.erase(std::unique(way.begin(), way.end(), [](Vector2 p, Vector2 q) { return (p - q).Length() < 0.01f; }),
            way.end());
  return way;
}

Vector2 Across(Vector2 from, Vector2 to) {
  const Vector2 along = (to - from) * (1 / (to - from).Length());
  return {-along.y, along.x};
}

// As one band, whose edges fade over a pixel.
void PaintBand(Brush& brush, const Points& way, float half, const Color& colour) {
  // At density 1 and half a width of 2, the colour is full up to 1.5 and gone at 2.5.
  const float soft = 1 / std::max(brush.density(), 0.01f), inner = std::max(half - soft / 2, 0.0f);
  const float places[] = {-inner - soft, -inner, inner, inner + soft};
  Brush::Point before[4], now[4];
  for (size_t i = 0; i < way.size(); ++i) {
    const Vector2 in = i ? Across(way[i - 1], way[i]) : Across(way[0], way[1]);
    const Vector2 out = i + 1 < way.size() ? Across(way[i], way[i + 1]) : in;
    Vector2 side = in + out;
    // On a straight piece this gives length 1, at a right angle about 1.41. The floor of 0.5 keeps
    // sharp turns from shooting out.
    side = side * (2 / std::max(side.x * side.x + side.y * side.y, 0.5f));  // as wide in its bends as between them
    // The outer two of the four points are transparent, which makes the fade.
    for (int j = 0; j < 4; ++j) now[j] = {way[i] + side * places[j], {}, colour.WithAlpha(j % 3 ? colour.a : 0)};
    for (int j = 0; i && j < 3; ++j) {
      brush.Triangle(before[j], before[j + 1], now[j + 1]);
      brush.Triangle(before[j], now[j + 1], now[j]);
    }
    std::copy(now, now + 4, before);
  }
}

}  // namespace

void QueltCurves::SetAll(std::vector<Curve> all) {
  curves_ = std::move(all);
  Repaint();
}

// Without a drop above zero the lane lies 100 below the start.
float QueltCurves::Lane(const Curve& curve) { return curve.from.y - (curve.drop > 0 ? curve.drop : 100); }

Vector2 QueltCurves::Middle(const Curve& curve) {
  if (curve.around) return {(curve.from.x + curve.to.x) / 2, Lane(curve)};
  return Bends(curve).At(0.5f);
}

void QueltCurves::Paint(Brush& brush) {
  // Half a width, in units: even the finest line stays 1.2 pixels wide.
  const float thinnest = 0.6f / std::max(brush.density(), 0.01f);
  for (const Curve& curve : curves_) {
    const Points way = WayOf(curve);
    // A single point has no direction to draw a band along.
    if (way.size() > 1) PaintBand(brush, way, std::max(thinnest, curve.width / 2), curve.colour);
    if (!curve.arrow) continue;
    const Vector2 tip = curve.to;
    brush.Triangle({tip, {}, curve.colour}, {{tip.x - 10, tip.y + 6}, {}, curve.colour},
                   {{tip.x - 10, tip.y - 6}, {}, curve.colour});
  }
}

}  // namespace Quelt::Creator
