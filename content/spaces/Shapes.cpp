/*
 * Builds triangle shapes from Json lines whose keys give a shape and its measures. Box, Lathe,
 * Tube and Sheet add points in rings or rows of equal length and let Patch::Weave join
 * neighbouring ones, so the order in which points are added fixes the indices that Weave needs.
 * Flat works on an outline in a plane instead, which it fills or draws as a line with a width. The
 * order of a triangle's corners decides where its front is: they run against the clock, seen from
 * there.
 */
#include "content/spaces/Shapes.h"

// Each step makes two triangles: with rows that start at 0 and 4 and a count of 4, the first are
// 0, 4, 5 and 0, 5, 1. `around` also joins the last points to the first. Swapping `above` and
// `below` turns the front to the other side.
void Patch::Weave(uint32_t above, uint32_t below, uint32_t count, bool around) {
  for (uint32_t i = 0; i < (around ? count : count - 1); ++i) {
    uint32_t next = (i + 1) % count;
    faces.push_back({above + i, below + i, below + next});
    faces.push_back({above + i, below + next, above + next});
  }
}

// ---- reading

float Line::Number(const Json& line, const char* key, float usual) {
  auto found = line.find(key);
  return found != line.end() && found->is_number() ? found->get<float>() : usual;
}

std::vector<float> Line::Numbers(const Json& line, const char* key, std::vector<float> usual) {
  auto found = line.find(key);
  if (found == line.end()) return usual;
  if (found->is_number()) return {found->get<float>()};
  return found->get<std::vector<float>>();
}

float Line::Along(const std::vector<float>& values, float share) {
  // Values lie evenly over 0 to 1, and there must be one at least: for 1, 3, 2 and a share of
  // 0.75, `at` is 1.5 and the result 2.5.
  float at = Clamp01(share) * static_cast<float>(values.size() - 1);
  size_t below = std::min(static_cast<size_t>(at), values.size() - 1), above = std::min(below + 1, values.size() - 1);
  return Lerp(values[below], values[above], at - static_cast<float>(below));
}

namespace {

std::vector<Vector3> Points(const Json& list) {
  std::vector<Vector3> points;
  for (const Json& one : list) {
    points.push_back({one[0].get<float>(), one[1].get<float>(), one.size() > 2 ? one[2].get<float>() : 0});
  }
  return points;
}

int Steps(const Json& line, int usual) {
  return static_cast<int>(Line::Number(line, "steps", static_cast<float>(usual)));
}

// Pieces around a circle, a multiple of four: so many that it looks round to who stands before it. Small ones need few.
int Around(float radius) {
  constexpr float Strays = 0.0012f;     // metres between a piece's middle and the circle
  constexpr int Fewest = 3, Most = 18;  // for a quarter
  // With n pieces, the middle of one strays from the circle by about radius * Pi * Pi / (2 * n *
  // n); this is solved for a quarter of n. A radius of 0.5 gives 11 and so 44 pieces; 0.01 gives
  // 2, raised to 3, and so 12.
  return 4 * std::clamp(static_cast<int>(std::lround(Pi / 4 * std::sqrt(radius / (2 * Strays)))), Fewest, Most);
}

// How much larger than its numbers a line's shape becomes.
float Grown(const Json& line) { return std::ranges::max(Line::Numbers(line, "size", {1})); }

}  // namespace

// A Catmull-Rom curve, which passes through the points. Spans get equal parts of `share`, however
// long they are. A neighbour missing at either end is mirrored from the span itself, so two points
// give a straight line. The list must not be empty.
Vector3 Shapes::Curve(const std::vector<Vector3>& points, float share) {
  auto last = static_cast<int>(points.size()) - 1;
  if (last < 1) return points[0];
  float at = Clamp01(share) * static_cast<float>(last);
  int span = std::min(static_cast<int>(at), last - 1);
  float f = at - static_cast<float>(span);
  auto point = [&](int i) { return points[static_cast<size_t>(i)]; };
  Vector3 b = point(span), c = point(span + 1);
  Vector3 a = span > 0 ? point(span - 1) : b * 2 - c, d = span + 2 <= last ? point(span + 2) : c * 2 - b;
  return b + (c - a + (a * 2 - b * 5 + c * 4 - d + ((b - c) * 3 + d - a) * f) * f) * (f / 2);
}

std::vector<Vector3> Shapes::Smooth(const std::vector<Vector3>& points, int pieces) {
  if (pieces < 2 || points.size() < 2) return points;
  std::vector<Vector3> way{points[0]};
  auto spans = static_cast<float>(points.size() - 1);
  for (size_t span = 0; span + 1 < points.size(); ++span) {
    // The spans beside it then have the same point as end and as neighbour, so the curve isn't
    // rounded there. Without such points, three points and 4 pieces give 1 + 2 * 4 = 9.
    if (points[span] == points[span + 1]) continue;  // named twice: a corner
    for (int i = 1; i <= pieces; ++i) {
      way.push_back(
          Curve(points, (static_cast<float>(span) + static_cast<float>(i) / static_cast<float>(pieces)) / spans));
    }
  }
  return way;
}

// ---- boxes and balls: eight rounded corners with flat sides between them

Patch Shapes::Box(const Json& line, bool ball, float chance) {
  Vector3 half = Points(Json::array({line[ball ? "ball" : "box"]}))[0] * 0.5f;
  int steps = Steps(line, ball ? 3 : 1);
  float round = ball ? 1e9f : Line::Number(line, "round", 0.005f), bumps = Line::Number(line, "bumps", 0);
  std::vector<float> puff = Line::Numbers(line, "puff", {0, 0, 0});
  bool puffed = puff[0] != 0 || puff[1] != 0 || puff[2] != 0;
  // A ball is a box rounded as far as it goes: `r` becomes `half`, and nothing is left for `c`,
  // the middles of the corners. In a box, `round` is limited to half of each side.
  Vector3 r = Min(One * round, half), c = half - r;
  int between = puffed ? 3 : 1;  // pieces of the flat parts

  // Angles, each with the side of the middle that it belongs to; between two sides the point runs straight.
  struct Turn {
    float angle, side;  // side: 1 to -1
  };
  auto quarters = [&](float from, float to, float side, std::vector<Turn>& into) {
    for (int i = 0; i <= steps; ++i)
      into.push_back({Lerp(from, to, static_cast<float>(i) / static_cast<float>(steps)), side});
  };
  std::vector<Turn> rows;
  quarters(90, 0, 1, rows);
  // Between the quarters the angle stays 0 and only `side` moves: to 1/3 and -1/3 with three
  // pieces.
  for (int i = 1; i < between; ++i) rows.push_back({0, 1 - 2 * static_cast<float>(i) / static_cast<float>(between)});
  quarters(0, -90, -1, rows);
  struct Column {
    float angle, x, z;
  };
  std::vector<Column> columns;
  // Signs of x and z at the four corners; the fifth entry repeats the first, so that the last
  // quarter has a next one.
  const float sides[5][2] = {{1, -1}, {-1, -1}, {-1, 1}, {1, 1}, {1, -1}};
  for (int quarter = 0; quarter < 4; ++quarter) {
    const float *own = sides[quarter], *next = sides[quarter + 1];
    for (int i = 0; i <= steps; ++i) {
      columns.push_back(
          {(static_cast<float>(quarter) + static_cast<float>(i) / static_cast<float>(steps)) * 90, own[0], own[1]});
    }
    for (int i = 1; i < between; ++i) {
      float share = static_cast<float>(i) / static_cast<float>(between);
      columns.push_back(
          {static_cast<float>(quarter + 1) * 90, Lerp(own[0], next[0], share), Lerp(own[1], next[1], share)});
    }
  }

  Patch patch;
  patch.closed = true;
  auto add = [&](Vector3 middle, Vector3 way) {
    // Bumps depend only on the direction, so points that coincide where two quarters of a ball
    // meet move together and no gap opens.
    if (bumps > 0) {
      Vector3 d = way.Unit();
      way = way * (1 + bumps * (std::sin(5 * d.x + chance) * std::sin(4.3f * d.y + 1.7f * chance) +
                                0.6f * std::sin(6.1f * d.z + 3 * d.x + 2.3f * chance)));
    }
    Vector3 point = middle + Vector3{way.x * r.x, way.y * r.y, way.z * r.z};
    if (puffed) {
      Vector3 u{point.x / half.x, point.y / half.y, point.z / half.z};
      // This is 1 at the middle of a side and 0 at its edges: the middle of the top rises by all
      // of puff[1], while its edges stay in place.
      auto room = [&](int i) { return std::max(0.0f, 1 - u[i] * u[i]); };
      Vector3 before = u;
      point.x += before.x * puff[0] * room(1) * room(2);
      point.y += before.y * puff[1] * room(0) * room(2);
      point.z += before.z * puff[2] * room(0) * room(1);
    }
    patch.Add(point, 0.5f + point.y / (2 * half.y));
  };
  auto count = static_cast<uint32_t>(columns.size());
  auto ring = [&](const Turn& row, float inwards) {
    float up = row.angle * ToRadians, out = std::cos(up);
    for (const Column& column : columns) {
      float around = column.angle * ToRadians;
      add({column.x * c.x * inwards, row.side * c.y, column.z * c.z * inwards},
          {out * std::cos(around), std::sin(up), -out * std::sin(around)});
    }
  };
  // The flat top and bottom close towards the axis.
  int rings = 0;
  auto weave = [&] {
    // The first ring has none above it. Later, rings - 1 is the ring just added and rings - 2 the
    // one over it.
    if (rings++)
      patch.Weave(static_cast<uint32_t>(rings - 2) * count, static_cast<uint32_t>(rings - 1) * count, count, true);
  };
  // `inwards` shrinks only the flat part. In a ball that is zero, and these rings fall together at
  // the pole.
  for (int i = 0; i < between; ++i) {
    ring(rows.front(), static_cast<float>(i) / static_cast<float>(between));
    weave();
  }
  for (const Turn& row : rows) {
    ring(row, 1);
    weave();
  }
  for (int i = between - 1; i >= 0; --i) {
    ring(rows.back(), static_cast<float>(i) / static_cast<float>(between));
    weave();
  }
  return patch;
}

// ---- turned and drawn out

Patch Shapes::Lathe(const Json& line) {
  std::vector<Vector3> outline = Points(line["lathe"]);
  float arc = Line::Number(line, "arc", 360), low = 1e9f, high = -1e9f, widest = 0;
  bool whole = arc >= 360;
  for (Vector3 point : outline) {
    low = std::min(low, point.y);
    high = std::max(high, point.y);
    widest = std::max(widest, std::abs(point.x));
  }
  // Pieces are chosen for the size that the shape ends up with, then for the arc: a radius of 0.5
  // and half a turn give 44 * 180 / 360 = 22. An arc has one column more than pieces, here 23,
  // while a full turn joins its last column to the first.
  int steps = Steps(line, std::max(static_cast<int>(static_cast<float>(Around(widest * Grown(line))) * arc / 360), 1));
  Patch patch;
  patch.closed = whole && outline.front().x == 0 && outline.back().x == 0 && high > low;
  auto count = static_cast<uint32_t>(whole ? steps : steps + 1);
  for (size_t row = 0; row < outline.size(); ++row) {
    Vector3 point = outline[row];
    float share = high > low ? (point.y - low) / (high - low) : 0;
    for (uint32_t i = 0; i < count; ++i) {
      float angle = arc * static_cast<float>(i) / static_cast<float>(steps) * ToRadians;
      patch.Add({point.x * std::sin(angle), point.y, point.x * std::cos(angle)}, share);
    }
    // The earlier row counts as the upper one, so an outline has to run from top to bottom for its
    // front to face outwards.
    if (row) patch.Weave(static_cast<uint32_t>(row - 1) * count, static_cast<uint32_t>(row) * count, count, whole);
  }
  return patch;
}

Patch Shapes::Tube(const Json& line) {
  std::vector<Vector3> way = Smooth(Points(line["tube"]), static_cast<int>(Line::Number(line, "smooth", 1)));
  std::vector<float> radius = Line::Numbers(line, "radius", {0.01f});
  auto count = static_cast<uint32_t>(Steps(line, 8));
  Patch patch;
  patch.closed = true;
  // The first side must not run along the way, or nothing would be left of it once it is made
  // upright to it. Steep tubes therefore start from Right.
  Vector3 first = (way[1] - way[0]).Unit(), side = std::abs(first.y) > 0.9f ? Right : Up;
  auto last = static_cast<uint32_t>(way.size() - 1);
  for (uint32_t row = 0; row <= last; ++row) {
    Vector3 along = (way[std::min(row + 1, last)] - way[row ? row - 1 : 0]).Unit();
    // Each ring takes over the side of the one before and only corrects it for the new direction,
    // so the tube doesn't twist.
    side = (side - along * Dot(side, along)).Unit();
    Vector3 other = Cross(along, side);
    float share = static_cast<float>(row) / static_cast<float>(last), wide = Line::Along(radius, share);
    for (uint32_t i = 0; i < count; ++i) {
      float angle = static_cast<float>(i) / static_cast<float>(count) * 2 * Pi;
      patch.Add(way[row] + (side * std::cos(angle) + other * std::sin(angle)) * wide, share);
    }
    // The way leads up where the ring goes against the clock: the later ring is the upper one.
    if (row) patch.Weave(row * count, (row - 1) * count, count, true);
  }
  for (uint32_t end = 0; end < 2; ++end) {
    uint32_t middle = patch.Add(end ? way.back() : way.front(), static_cast<float>(end)), ring = end ? last * count : 0;
    for (uint32_t i = 0; i < count; ++i) {
      // The caps reuse the points of their rings. They face opposite ways, so a and b change
      // places.
      uint32_t a = ring + i, b = ring + (i + 1) % count;
      if (end)
        patch.faces.push_back({middle, a, b});
      else
        patch.faces.push_back({middle, b, a});
    }
  }
  return patch;
}

// ---- sheets: seats and leaves

Patch Shapes::Sheet(const Json& line) {
  std::vector<Vector3> curve;
  for (const Json& one : line["sheet"]) curve.push_back({0, one[1].get<float>(), one[0].get<float>()});
  std::vector<float> width = Line::Numbers(line, "width", {0.1f}), curl = Line::Numbers(line, "curl", {0}),
                     ends = Line::Numbers(line, "ends", {0.45f, 0.55f});
  int steps = Steps(line, 4), across = static_cast<int>(Line::Number(line, "across", 1));
  float cut = Line::Number(line, "cut", 1), sharp = Line::Number(line, "sharp", 1.33f),
        thick = Line::Number(line, "thick", 0);
  auto count = static_cast<uint32_t>(2 * across + 1);
  Patch patch;
  patch.closed = thick > 0;
  for (int face = 0; face < (thick > 0 ? 2 : 1); ++face) {
    for (int j = 0; j <= steps; ++j) {
      // The cosine sets rows closer together towards the ends: four steps give 0, 0.15, 0.5, 0.85
      // and 1.
      float t = (1 - std::cos(Pi * static_cast<float>(j) / static_cast<float>(steps))) / 2;
      Vector3 middle = Curve(curve, t),
              way = (Curve(curve, std::min(t + 0.01f, 1.0f)) - Curve(curve, std::max(t - 0.01f, 0.0f))).Unit();
      Vector3 left{0, way.z, -way.y};
      float full = Line::Along(width, t), end = std::min({1.0f, t / ends[0], (1 - t) / ends[1]});
      // `end` falls from 1 to 0 over the parts that `ends` names. `cut` says how far the sheet
      // narrows there: 1 to a point, 0 not at all. With `sharp` at 2 the outline is an ellipse:
      // where `end` is 0.5, 0.866 of the width is left.
      float half = full / 2 * (1 - cut + cut * std::pow(std::max(0.0f, 1 - std::pow(1 - end, sharp)), 1 / sharp));
      for (uint32_t i = 0; i < count; ++i) {
        float u = static_cast<float>(static_cast<int>(i) - across) / static_cast<float>(across), x = u * half;
        float raised = Line::Along(curl, t) * (2 * x / full) * (2 * x / full);
        // The body thins to nothing at the sides and ends, so both faces meet there and need no
        // walls between them.
        float body = thick / 2 * std::sqrt(std::max(0.0f, 1 - std::pow(std::abs(u), 8.0f))) *
                     std::sqrt(std::max(0.0f, 1 - std::pow(std::abs(2 * t - 1), 16.0f)));
        patch.Add(middle + Vector3{x, 0, 0} + left * (raised + (face ? -body : body)), t);
      }
    }
  }
  auto rows = static_cast<uint32_t>(steps + 1);
  for (uint32_t row = 1; row < rows; ++row) {
    patch.Weave((row - 1) * count, row * count, count, false);
    if (thick > 0) patch.Weave((rows + row) * count, (rows + row - 1) * count, count, false);
  }
  return patch;
}

// ---- outlines in a plane

// Fills an outline with triangles by ear clipping.
std::vector<std::array<uint32_t, 3>> Shapes::Fill(const std::vector<Vector3>& outline) {
  // Expects an outline that runs against the clock. A square 0, 1, 2, 3 first loses corner 0 with
  // the triangle 3, 0, 1; the three that are left make 1, 2, 3.
  std::vector<uint32_t> left(outline.size());
  for (uint32_t i = 0; i < left.size(); ++i) left[i] = i;
  std::vector<std::array<uint32_t, 3>> faces;
  auto turn = [&](uint32_t a, uint32_t b, uint32_t c) {
    Vector3 p = outline[a], q = outline[b], r = outline[c];
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
  };
  // `tries` counts the corners refused in a row. When a whole round finds no ear, as may happen
  // where an outline crosses itself, the loop ends and the rest stays unfilled.
  for (size_t at = 0, tries = 0; left.size() > 3 && tries <= left.size();) {
    size_t count = left.size(), before = (at + count - 1) % count, after = (at + 1) % count;
    uint32_t a = left[before], b = left[at], c = left[after];
    float corner = turn(a, b, c);
    bool ear = corner > 1e-12f;
    for (size_t i = 0; i < count && ear; ++i) {
      uint32_t p = left[i];
      if (p == a || p == b || p == c) continue;
      if (turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && turn(c, a, p) >= 0) ear = false;
    }
    bool straight = std::abs(corner) <= 1e-12f;
    if (!ear && !straight) {
      at = after;
      ++tries;
      continue;
    }
    // A straight corner goes without a triangle, which would have no area.
    if (ear) faces.push_back({a, b, c});
    left.erase(left.begin() + static_cast<ptrdiff_t>(at));
    at %= left.size();
    tries = 0;
  }
  if (left.size() == 3) faces.push_back({left[0], left[1], left[2]});
  return faces;
}

namespace {

float Area(const std::vector<Vector3>& outline) {
  float area = 0;
  for (size_t i = 0; i < outline.size(); ++i) {
    Vector3 a = outline[i], b = outline[(i + 1) % outline.size()];
    area += a.x * b.y - b.x * a.y;
  }
  return area / 2;
}

// Walls around an outline: from z 0 to its thickness.
void AddWalls(Patch& patch, const std::vector<Vector3>& outline, float thick, bool closed) {
  // Walls face to the right of the way, which is outwards where the outline runs against the
  // clock. An open one gets no wall from its last point to its first.
  for (size_t i = 0; i + (closed ? 0 : 1) < outline.size(); ++i) {
    Vector3 a = outline[i], b = outline[(i + 1) % outline.size()], up{0, 0, thick};
    uint32_t first = patch.Add(a);
    patch.Add(b);
    patch.Add(b + up);
    patch.Add(a + up);
    patch.faces.push_back({first, first + 1, first + 2});
    patch.faces.push_back({first, first + 2, first + 3});
  }
}

void AddFace(Patch& patch, const std::vector<Vector3>& outline, float height, bool up, float low, float high) {
  auto first = static_cast<uint32_t>(patch.points.size());
  for (Vector3 point : outline) patch.Add({point.x, point.y, height}, high > low ? (point.y - low) / (high - low) : 0);
  for (auto [a, b, c] : Shapes::Fill(outline)) {
    patch.faces.push_back(up ? std::array{first + a, first + b, first + c}
                             : std::array{first + a, first + c, first + b});
  }
}

}  // namespace

Patch Shapes::Flat(const Json& line) {
  std::vector<Vector3> way;
  bool ring = false;
  for (const Json& one : line["flat"]) {
    std::vector<float> v = one.get<std::vector<float>>();
    if (v.size() < 3) {
      way.push_back({v[0], v[1], 0});
      continue;
    }
    // Three numbers or more make an arc: its middle, its radius, two angles in degrees and a
    // radius of its own for y.
    float from = v.size() > 3 ? v[3] : 0, to = v.size() > 4 ? v[4] : 360, high = v.size() > 5 ? v[5] : v[2];
    ring = std::abs(to - from) >= 360;
    const auto whole = static_cast<float>(std::max(16, Around(std::max(v[2], high) * Grown(line))));
    int pieces = std::max(2, static_cast<int>(std::lround(std::abs(to - from) / 360 * whole)));
    // A filled ring leaves out the last point, which would be the first again. A drawn line keeps
    // it, as `closed` is found by it below.
    for (int i = 0; i <= (ring && !line.contains("line") ? pieces - 1 : pieces); ++i) {
      float angle = Lerp(from, to, static_cast<float>(i) / static_cast<float>(pieces)) * ToRadians;
      way.push_back({v[0] + v[2] * std::cos(angle), v[1] + high * std::sin(angle), 0});
    }
  }
  way = Smooth(way, static_cast<int>(Line::Number(line, "smooth", 1)));
  std::vector<Vector3> points;  // without those named twice
  // This has to wait until after Smooth, which finds its corners by points named twice.
  for (Vector3 point : way) {
    if (points.empty() || Distance(points.back(), point) > 1e-5f) points.push_back(point);
  }
  float thick = Line::Number(line, "thick", 0), low = 1e9f, high = -1e9f;
  for (Vector3 point : points) {
    low = std::min(low, point.y);
    high = std::max(high, point.y);
  }
  Patch patch;
  if (!line.contains("line")) {
    if (Distance(points.front(), points.back()) < 1e-5f) points.pop_back();
    // Fill and AddWalls both count on this direction.
    if (Area(points) < 0) std::reverse(points.begin(), points.end());
    AddFace(patch, points, thick, true, low, high);
    if (thick > 0) {
      AddFace(patch, points, 0, false, low, high);
      AddWalls(patch, points, thick, true);
      patch.closed = true;
    }
    return patch;
  }
  float width = Line::Number(line, "line", 0);
  if (width <= 0) {
    AddWalls(patch, points, thick, false);
    return patch;
  }
  bool closed = Distance(points.front(), points.back()) < 1e-4f && points.size() > 2;
  if (closed) points.pop_back();
  size_t count = points.size();
  std::vector<Vector3> left, right;
  for (size_t i = 0; i < count; ++i) {
    Vector3 before = i || closed ? points[(i + count - 1) % count] : points[i],
            after = i + 1 < count || closed ? points[(i + 1) % count] : points[i];
    Vector3 in = (points[i] - before).Unit(), out = (after - points[i]).Unit();
    // The end of an open line has only one neighbour: the direction that is missing comes out as
    // zero and takes the other's value.
    if (in == Vector3{}) in = out;
    if (out == Vector3{}) out = in;
    Vector3 a{-in.y, in.x, 0}, middle = (a + Vector3{-out.y, out.x, 0}).Unit();
    // Sides move out further at a bend to keep the width: at a right angle and a width of 0.1, by
    // 0.05 / 0.707 = 0.071. The limit of 0.25 keeps sharp bends within twice the width.
    Vector3 aside = middle * (width / 2 / std::max(Dot(a, middle), 0.25f));
    left.push_back(points[i] + aside);
    right.push_back(points[i] - aside);
  }
  size_t pieces = closed ? count : count - 1;
  for (int face = 0; face < (thick > 0 ? 2 : 1); ++face) {
    auto first = static_cast<uint32_t>(patch.points.size());
    for (size_t i = 0; i < count; ++i) {
      for (Vector3 point : {left[i], right[i]})
        patch.Add({point.x, point.y, face ? 0 : thick}, high > low ? Clamp01((point.y - low) / (high - low)) : 0);
    }
    for (uint32_t i = 0; i < pieces; ++i) {
      uint32_t a = first + 2 * i, b = first + 2 * static_cast<uint32_t>((i + 1) % count);
      if (!face)
        patch.faces.insert(patch.faces.end(), {{a, a + 1, b + 1}, {a, b + 1, b}});
      else
        patch.faces.insert(patch.faces.end(), {{a, b + 1, a + 1}, {a, b, b + 1}});
    }
  }
  if (thick > 0) {
    AddWalls(patch, right, thick, closed);
    // Turned around, the walls on the left also face away from the line. `left.back()` now lies at
    // its start, which the two end walls below rely on.
    std::reverse(left.begin(), left.end());
    AddWalls(patch, left, thick, closed);
    if (!closed) {
      AddWalls(patch, {left.back(), right.front()}, thick, false);
      AddWalls(patch, {right.back(), left.front()}, thick, false);
    }
    patch.closed = true;
  }
  return patch;
}
