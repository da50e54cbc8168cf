/*
 * Builds a line through stops as one chain of points for each gap between them, and finds places
 * along it by distance. Build looks up the shape by name and lets it fill in the points of each
 * gap. A Span adds up the distances between its points once, so that At can turn metres into a
 * position and a heading by binary search. The methods of the whole line walk through its spans in
 * order.
 */
#include "app/activity/paths/PathGeometry.h"

#include "base/AlongGround.h"

namespace Quelt::Creator {

PathLine::Span::Span(std::vector<Vector3> points) : points_(std::move(points)) {
  // The sums never decrease and there is one for each point, the first being 0; At searches them.
  float along = 0;
  for (size_t i = 0; i < points_.size(); ++i) {
    if (i > 0) along += Distance(points_[i - 1], points_[i]);
    along_.push_back(along);
  }
}

PathLine::Place PathLine::Span::At(float along) const {
  if (points_.size() < 2) return {points_.empty() ? Vector3{} : points_[0]};
  along = std::clamp(along, 0.0f, Length());
  // The piece that begins last at or before there; never the last point, where none begins.
  const auto after = std::upper_bound(along_.begin() + 1, along_.end() - 1, along);
  // With points at 0, 2 and 5 metres, 3 metres gives to = 2 and from = 1, a third of the way
  // between them.
  const auto to = static_cast<size_t>(after - along_.begin()), from = to - 1;
  const float length = along_[to] - along_[from];
  const Vector3 piece = points_[to] - points_[from];
  // Two points in the same place would divide by zero, so the first of them is used.
  return {points_[from] + piece * (length > 1e-6f ? Clamp01((along - along_[from]) / length) : 0),
          HeadingOf(piece.Unit())};
}

void PathLine::Straight(std::span<const Vector3> stops, size_t from, bool, std::vector<Vector3>& points) {
  points.push_back(stops[from]);
  points.push_back(stops[(from + 1) % stops.size()]);
}

// A curve through all stops that never overshoots where they stand close together: the square root of each distance is
// the time that it takes.
void PathLine::Smooth(std::span<const Vector3> stops, size_t from, bool closed, std::vector<Vector3>& points) {
  constexpr int Steps = 16;
  const size_t count = stops.size();
  const Vector3 b = stops[from], c = stops[(from + 1) % count];
  // An open line has no neighbour beyond its ends, so one is made by mirroring the next stop. A
  // closed line wraps round instead.
  const Vector3 a = from > 0 ? stops[from - 1] : closed ? stops[count - 1] : b * 2 - c;
  const Vector3 d = from + 2 < count || closed ? stops[(from + 2) % count] : c * 2 - b;
  const auto knot = [](Vector3 p, Vector3 q) { return std::max(std::sqrt(Distance(p, q)), 0.0001f); };
  // Gaps of 4, 9 and 1 metres give the knots 2, 5 and 6. The lower bound in knot keeps them rising
  // where stops coincide.
  const float t1 = knot(a, b), t2 = t1 + knot(b, c), t3 = t2 + knot(c, d);
  // Two points are still added, so that the span exists and its index goes on matching its stop.
  if (b == c) {
    points.push_back(b);
    points.push_back(c);
    return;
  }
  const auto mix = [](Vector3 p, Vector3 q, float begin, float end, float t) {
    return end - begin < 1e-6f ? p : Lerp(p, q, (t - begin) / (end - begin));
  };
  for (int step = 0; step <= Steps; ++step) {
    const float t = Lerp(t1, t2, static_cast<float>(step) / Steps);
    // Three rounds of mixing blend the neighbours in, so that the curve is at b when t is t1 and
    // at c when it is t2.
    const Vector3 ab = mix(a, b, 0, t1, t), bc = mix(b, c, t1, t2, t), cd = mix(c, d, t2, t3, t);
    points.push_back(mix(mix(ab, bc, 0, t2, t), mix(bc, cd, t1, t3, t), t1, t2, t));
  }
  // Rounding could miss the stop slightly; the next span has to begin exactly here.
  points.back() = c;
}

PathLine PathLine::Build(std::vector<Vector3> stops, std::string_view shape, bool closed) {
  PathLine line;
  line.stops_ = std::move(stops);
  const size_t count = line.stops_.size();
  line.closed_ = closed && count > 2;
  const auto known = shapes->find(shape);
  const Shape bend = known == shapes->end() ? &Smooth : known->second;
  // A closed line gets as many spans as stops, an open one fewer by one. Adding on the left avoids
  // subtracting from an unsigned count of 0.
  for (size_t i = 0; i + (line.closed_ ? 0 : 1) < count; ++i) {
    std::vector<Vector3> points;
    bend(line.stops_, i, line.closed_, points);
    line.spans_.emplace_back(std::move(points));
  }
  return line;
}

float PathLine::Length() const {
  float length = 0;
  for (const Span& span : spans_) length += span.Length();
  return length;
}

Vector3 PathLine::PositionAt(float along) const {
  for (const Span& span : spans_) {
    // What is left after each span is carried into the next. Past the end, a closed line is back
    // at its first stop.
    if (along <= span.Length()) return span.At(along).position;
    along -= span.Length();
  }
  return stops_.empty() ? Vector3{} : closed_ ? stops_.front() : stops_.back();
}

std::vector<Vector3> PathLine::Drawn() const {
  std::vector<Vector3> drawn;
  // Later spans leave out their first point, which repeats the last one of the span before.
  for (const Span& span : spans_)
    drawn.insert(drawn.end(), span.points().begin() + (drawn.empty() ? 0 : 1), span.points().end());
  return drawn;
}

}  // namespace Quelt::Creator
