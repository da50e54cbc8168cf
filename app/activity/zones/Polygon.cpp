/*
 * Answers questions about a closed outline whose last corner joins the first, and keeps nothing
 * between calls. `Side` tells by its sign on which hand of a line a point lies, and `Twice` sums a
 * like product around the outline for its area and its winding. `Nearest` and `Triangles` use that
 * winding to turn their results, so callers may give the corners either way round.
 */
#include "app/activity/zones/Polygon.h"

#include <numeric>

#include "base/LineDistance.h"

namespace Quelt::Creator {

namespace {

// Above 0 if c lies to the left of the way from a to b, 0 if on its line: (0,0), (1,0), (0,1)
// gives 1.
float Side(Vector2 a, Vector2 b, Vector2 c) { return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x); }

bool Cross(Vector2 a, Vector2 b, Vector2 c, Vector2 d) {
  const float ca = Side(c, d, a), cb = Side(c, d, b), ac = Side(a, b, c), ad = Side(a, b, d);
  return (ca > 0) != (cb > 0) && (ac > 0) != (ad > 0);
}

// Takes triangles of either winding; a point on an edge counts as inside.
bool InTriangle(Vector2 p, Vector2 a, Vector2 b, Vector2 c) {
  const float first = Side(a, b, p), second = Side(b, c, p), third = Side(c, a, p);
  return !(std::min({first, second, third}) < 0 && std::max({first, second, third}) > 0);
}

float Twice(Polygon::Corners corners) {  // the area, below 0 if they run clockwise
  float sum = 0;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Vector2 a = corners[i], b = corners[(i + 1) % corners.size()];
    sum += a.x * b.y - b.x * a.y;
  }
  return sum;
}

}  // namespace

bool Polygon::Contains(Corners corners, Vector2 point) {
  if (corners.size() < 3) return false;
  bool inside = false;
  for (size_t i = 0, before = corners.size() - 1; i < corners.size(); before = i++) {
    const Vector2 a = corners[i], b = corners[before];
    // A ray towards greater x flips the answer at each edge it meets. Comparing with > at both
    // ends counts a shared corner once and skips level edges, which would divide by 0.
    if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y))
      inside = !inside;
  }
  return inside;
}

bool Polygon::Crossed(Corners corners, Vector2 from, Vector2 to) {
  if (corners.size() < 3) return false;
  if (Contains(corners, from) || Contains(corners, to)) return true;
  for (size_t i = 0; i < corners.size(); ++i) {
    if (Cross(from, to, corners[i], corners[(i + 1) % corners.size()])) return true;
  }
  return false;
}

float Polygon::Area(Corners corners) { return std::abs(Twice(corners)) / 2; }

Polygon::Edge Polygon::Nearest(Corners corners, Vector2 to) {
  Edge nearest{to, {}};
  const float around = Twice(corners) < 0 ? -1 : 1;
  float best = std::numeric_limits<float>::max();
  for (size_t i = 0; i < corners.size(); ++i) {
    const Vector2 a = corners[i], b = corners[(i + 1) % corners.size()], along = b - a;
    const Vector2 point = a + along * NearestShare(a, b, to), away = to - point;
    if (Dot(away, away) >= best) continue;
    best = Dot(away, away);
    // The right-hand side of an edge is outside if the corners run counter-clockwise: (0,0) to
    // (2,0) gives (0,-1). `around` flips it for the other winding.
    nearest = {point, Vector2{along.y, -along.x} * (around / std::max(along.Length(), 1e-6f))};
  }
  return nearest;
}

// Cuts off one ear after the other.
std::vector<std::array<uint32_t, 3>> Polygon::Triangles(Corners corners) {
  std::vector<std::array<uint32_t, 3>> triangles;
  if (corners.size() < 3) return triangles;
  std::vector<uint32_t> left(corners.size());
  std::iota(left.begin(), left.end(), 0);
  if (Twice(corners) < 0) std::ranges::reverse(left);
  const auto isEar = [&](uint32_t a, uint32_t b, uint32_t c) {
    if (Side(corners[a], corners[b], corners[c]) <= 0) return false;
    return std::ranges::none_of(left, [&](uint32_t other) {
      return other != a && other != b && other != c && InTriangle(corners[other], corners[a], corners[b], corners[c]);
    });
  };
  while (left.size() > 3) {
    const size_t count = left.size();
    size_t ear = 0;
    while (ear < count && !isEar(left[(ear + count - 1) % count], left[ear], left[(ear + 1) % count])) ++ear;
    // No corner can be cut off any more, so the triangles found so far are the answer.
    if (ear == count) return triangles;
    triangles.push_back({left[(ear + count - 1) % count], left[(ear + 1) % count], left[ear]});
    left.erase(left.begin() + static_cast<ptrdiff_t>(ear));
  }
  triangles.push_back({left[0], left[2], left[1]});
  return triangles;
}

}  // namespace Quelt::Creator
