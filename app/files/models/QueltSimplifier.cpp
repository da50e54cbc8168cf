/*
 * Lowers the number of triangles by moving a point onto a neighbour, which removes the triangles
 * between the two. A point is a place; the corners at it are the vertices with their own normals
 * and texture coordinates. The constructor gathers for each point the planes of its triangles, and
 * for each corner how its attributes run across them, and these sums give the price of a step.
 * `Run` repeats passes that take the cheapest steps, and leaves out small loose pieces if that
 * isn't enough. State stays between runs, so a lower target goes on from the last result.
 */
#include "app/files/models/QueltSimplifier.h"

#include <algorithm>
#include <limits>
#include <numeric>
#include <unordered_map>

namespace QUELT::GlbTools {

namespace {

constexpr float Never = std::numeric_limits<float>::max();

struct CornerHash {
  size_t operator()(Vector3 place) const {
    uint32_t words[3];
    std::memcpy(words, &place, sizeof words);
    return (words[0] * 73856093ull) ^ (words[1] * 19349663ull << 16) ^ (words[2] * 83492791ull << 32);
  }
};

}  // namespace

// Sums up the weighted squared distances to the planes that were added, without keeping the
// planes. For the plane z = 2 with weight 1, zz is 1, z is -2 and one is 4; a point at height 5
// gets 5 * (5 - 4) + 4 = 9, the square of 3.
float QueltSimplifier::Planes::At(Vector3 p) const {
  return p.x * (xx * p.x + 2 * (xy * p.y + xz * p.z + x)) + p.y * (yy * p.y + 2 * (yz * p.z + y)) +
         p.z * (zz * p.z + 2 * z) + one;
}

void QueltSimplifier::Slopes::Add(const Slopes& other) {
  squares.Add(other.squares);
  for (size_t i = 0; i < AttributeCount; ++i) {
    along[i] += other.along[i];
    base[i] += other.base[i];
  }
  size += other.size;
}

// The same idea for attributes: the weighted square of how far each value is from what the
// triangles' slopes give at this place. Rounding can bring it slightly below 0, which `Cheapest`
// cuts off.
float QueltSimplifier::Slopes::At(Vector3 place, const Attributes& values) const {
  float off = squares.At(place);
  for (size_t i = 0; i < AttributeCount; ++i)
    off += values[i] * (size * values[i] - 2 * (Dot(along[i], place) + base[i]));
  return off;
}

// ---- the mesh as it is given

QueltSimplifier::QueltSimplifier(std::span<const Vector3> positions, std::span<const Attributes> attributes,
                                 std::span<const uint32_t> indices) {
  Bounds bounds;
  // Only vertices that the indices use count, as the positions may belong to a mesh with several
  // parts.
  for (uint32_t index : indices) bounds.Add(positions[index]);
  Vector3 size = bounds.size();
  // Places are divided by the longest side and lie between 0 and 1, so weights and small limits
  // work alike for models of any size. The lower bound avoids a division by 0.
  scale_ = std::max({size.x, size.y, size.z, 1e-12f});

  std::vector<uint32_t> own(positions.size(), UINT32_MAX);
  std::unordered_map<Vector3, uint32_t, CornerHash> known;
  indices_.reserve(indices.size());
  for (uint32_t index : indices) {
    uint32_t& corner = own[index];
    if (corner == UINT32_MAX) {
      corner = static_cast<uint32_t>(corners_.size());
      // Vertices at the same place share one point, even where their attributes differ. Without
      // this, each cut in the texture would look like a border of the surface.
      auto [point, fresh] = known.try_emplace(positions[index], static_cast<uint32_t>(points_.size()));
      if (fresh) points_.emplace_back().place = (positions[index] - bounds.min) / scale_;
      Corner& made = corners_.emplace_back();
      made.given = index;
      made.point = point->second;
      for (size_t i = 0; i < AttributeCount; ++i) made.values[i] = attributes[index][i] * Weight;
    }
    indices_.push_back(corner);
  }
  for (size_t at = 0; at < indices_.size(); at += 3) Measure(at);
  KeepBorders();
}

void QueltSimplifier::Measure(size_t triangle) {
  const uint32_t* corner = &indices_[triangle];
  Vector3 place = points_[corners_[corner[0]].point].place;
  Vector3 a = points_[corners_[corner[1]].point].place - place, b = points_[corners_[corner[2]].point].place - place;
  Vector3 normal = Cross(a, b);
  // Twice the triangle's area, used as its weight. A triangle without area has no normal and adds
  // nothing.
  float size = normal.Length();
  if (size < 1e-12f) return;
  normal = normal / size;
  Slopes slopes;
  slopes.size = size;
  float aa = Dot(a, a), ab = Dot(a, b), bb = Dot(b, b), whole = aa * bb - ab * ab;
  for (size_t i = 0; i < AttributeCount && whole > 1e-20f; ++i) {
    float first = corners_[corner[0]].values[i], toA = corners_[corner[1]].values[i] - first,
          toB = corners_[corner[2]].values[i] - first;
    // The slope within the triangle's plane that gives the right values at all three corners. With
    // a = (1, 0, 0), b = (0, 1, 0) and values that rise by 2 and 3 along them it is (2, 3, 0).
    Vector3 slope = a * ((bb * toA - ab * toB) / whole) + b * ((aa * toB - ab * toA) / whole);
    float base = first - Dot(slope, place);
    slopes.squares.Add(slope, base, size);
    slopes.along[i] = slope * size;
    slopes.base[i] = base * size;
  }
  for (int i = 0; i < 3; ++i) {
    Corner& one = corners_[corner[i]];
    one.slopes.Add(slopes);
    points_[one.point].planes.Add(normal, -Dot(normal, place), size);
    points_[one.point].size += size;
  }
}

// The borders of a surface are seen as lines, so walls that stand on them hold them in place.
void QueltSimplifier::KeepBorders() {
  constexpr float Strength = 10;
  ListAround();
  for (size_t at = 0; at < indices_.size(); at += 3) {
    for (size_t i = 0; i < 3; ++i) {
      uint32_t from = PointAt(at + i), to = PointAt(at + (i + 1) % 3);
      // Counts the triangles at this edge by points. Exactly one means that the surface ends here.
      int shared = 0;
      for (uint32_t j = 0; j < points_[from].count; ++j) {
        size_t other = around_[points_[from].first + j];
        for (size_t k = 0; k < 3; ++k) shared += PointAt(other + k) == to;
      }
      if (shared != 1) continue;
      Vector3 place = points_[from].place, edge = points_[to].place - place;
      // Lies in the triangle's plane and at right angles to the edge: an edge along x with the
      // third point towards y gives (0, -1, 0). Moving along the border costs nothing there,
      // moving off it does.
      Vector3 wall = Cross(edge, Cross(edge, points_[PointAt(at + (i + 2) % 3)].place - place)).Unit();
      for (uint32_t point : {from, to})
        points_[point].planes.Add(wall, -Dot(wall, place), edge.LengthSquared() * Strength);
    }
  }
}

// Fills `around_` with the triangles at each point, one run after the other. Counts of 2, 1 and 3
// make the runs begin at 0, 2 and 3. It has to be done again whenever `indices_` has changed.
void QueltSimplifier::ListAround() {
  for (Point& point : points_) point.count = 0;
  for (uint32_t corner : indices_) ++points_[corners_[corner].point].count;
  uint32_t first = 0;
  for (Point& point : points_) {
    point.first = first;
    // The count goes back to 0 because the loop below uses it as the place to write next.
    first += std::exchange(point.count, 0);
  }
  around_.resize(first);
  for (size_t i = 0; i < indices_.size(); ++i) {
    Point& point = points_[PointAt(i)];
    // The first index of the triangle: index 7 belongs to the one that begins at 6.
    around_[point.first + point.count++] = static_cast<uint32_t>(i / 3 * 3);
  }
}

// Gives back the caller's own vertex numbers. No vertices are made, so all levels can share the
// mesh's vertices.
std::vector<uint32_t> QueltSimplifier::Indices() const {
  std::vector<uint32_t> given;
  given.reserve(indices_.size());
  for (uint32_t corner : indices_) given.push_back(corners_[corner].given);
  return given;
}

// ---- leaving out

void QueltSimplifier::Run(size_t target, float limit, bool loose, std::span<const uint8_t> flags) {
  // The limit comes in the mesh's units and is compared with errors in scaled ones. The target is
  // a number of indices.
  limit /= scale_;
  while (indices_.size() > target && Pass(target, limit, loose, flags)) {}
  if (indices_.size() > target) LeaveOutSmallPieces(target, limit);
}

// The cheapest steps that don't touch one another.
bool QueltSimplifier::Pass(size_t target, float limit, bool loose, std::span<const uint8_t> flags) {
  ListAround();
  for (uint32_t i = 0; i < points_.size(); ++i) {
    points_[i].becomes = i;
    points_[i].busy = false;
  }
  for (uint32_t i = 0; i < corners_.size(); ++i) corners_[i].becomes = i;
  std::vector<Step> steps;
  for (uint32_t i = 0; i < points_.size(); ++i) {
    // Points that can't move come back with the error `Never`, which is above the limit.
    if (Step step = Cheapest(i, loose, flags); step.error <= limit) steps.push_back(step);
  }
  if (steps.empty()) return false;
  std::sort(steps.begin(), steps.end());
  // Two triangles are six indices: from 6000 to 3000 this allows 501 steps. `Run` calls this while
  // there are more than the target, so the difference doesn't go below 0.
  const size_t most = (indices_.size() - target) / 6 + 1;  // a step takes two triangles
  // If many cheap steps block one another, the pass ends here instead of taking dear ones. The
  // next pass prices them anew.
  const float dearest = steps[std::min(most, steps.size() - 1)].error * 1.5f;
  size_t taken = 0;
  for (const Step& step : steps) {
    if (taken >= most || step.error > dearest) break;
    Point &from = points_[step.from], &to = points_[step.to];
    // Earlier steps of this pass may have moved points nearby, so turning over is checked again.
    // `Pair` comes last because it fills `pairs_` for the loop below.
    if (from.busy || to.busy || Flips(step.from, step.to) || !Pair(step.from, step.to, loose, flags)) continue;
    // Either point takes part in one step a pass, so what a point becomes doesn't itself move on.
    from.busy = to.busy = true;
    from.becomes = step.to;
    // The point that stays takes over the planes of the one that goes, so later steps are still
    // measured against the surface as it was given.
    to.planes.Add(from.planes);
    to.size += from.size;
    for (auto [old, next] : pairs_) {
      corners_[old].becomes = next;
      corners_[next].slopes.Add(corners_[old].slopes);
    }
    error_ = std::max(error_, step.error);
    ++taken;
  }
  size_t kept = 0;
  for (size_t at = 0; at < indices_.size(); at += 3) {
    uint32_t corner[3], point[3];
    for (size_t i = 0; i < 3; ++i) {
      corner[i] = corners_[indices_[at + i]].becomes;
      point[i] = corners_[corner[i]].point;
    }
    // A triangle with two corners at one point has no area left and falls out. The others move
    // forward in the same list.
    if (point[0] == point[1] || point[1] == point[2] || point[2] == point[0]) continue;
    for (uint32_t one : corner) indices_[kept++] = one;
  }
  indices_.resize(kept);
  return taken > 0;
}

QueltSimplifier::Step QueltSimplifier::Cheapest(uint32_t from, bool loose, std::span<const uint8_t> flags) {
  Step best{Never, from, from};
  const Point& point = points_[from];
  struct Neighbour {
    uint32_t point;
    int triangles;
  };
  constexpr size_t Most = 64;
  Neighbour near[Most];
  size_t count = 0;
  for (uint32_t i = 0; i < point.count; ++i) {
    for (size_t k = 0; k < 3; ++k) {
      uint32_t corner = indices_[around_[point.first + i] + k], other = corners_[corner].point;
      if (other == from) {
        // One locked corner holds the whole point, or the parts that meet there would come apart.
        if (!flags.empty() && flags[corners_[corner].given] & Locked) return best;
        continue;
      }
      size_t at = 0;
      while (at < count && near[at].point != other) ++at;
      // A point with more than 64 neighbours stays where it is.
      if (at == Most) return best;
      if (at == count) near[count++] = {other, 0};
      // Counts the triangles at the edge to this neighbour: two inside a surface, one at its
      // border.
      ++near[at].triangles;
    }
  }
  int borders = 0;
  for (size_t i = 0; i < count; ++i) {
    if (near[i].triangles > 2) return best;  // more than two surfaces meet here
    borders += near[i].triangles == 1;
  }
  // A border passes through a point with two of its edges. Any other number means that several
  // borders touch here, and the point stays.
  if (borders != 0 && borders != 2) return best;
  for (size_t i = 0; i < count; ++i) {
    if (borders && near[i].triangles != 1) continue;  // what ends a surface only moves along its end
    Vector3 place = points_[near[i].point].place;
    float off = point.planes.At(place) / std::max(point.size, 1e-12f);
    // The attributes can only add to the price, so a place that is too dear already needs no
    // further look.
    if (off >= best.error || !Pair(from, near[i].point, loose, flags)) continue;
    float slopes = 0, size = 0;
    for (auto [old, next] : pairs_) {
      slopes += std::max(corners_[old].slopes.At(place, corners_[next].values), 0.0f);
      size += corners_[old].slopes.size;
    }
    off = std::max(off, 0.0f) + slopes / std::max(size, 1e-12f);
    if (off < best.error && !Flips(from, near[i].point)) best = {off, from, near[i].point};
  }
  // Prices were compared as squares; the root makes them lengths like the limit. A mean of 0.0001
  // becomes 0.01.
  if (best.error < Never) best.error = std::sqrt(best.error);
  return best;
}

// Finds for each corner of a point the one that takes its place: on the same side of a cut between attributes. False
// where there is none.
bool QueltSimplifier::Pair(uint32_t from, uint32_t to, bool loose, std::span<const uint8_t> flags) {
  // The result stays in this member until the next call, so callers must read it right away.
  pairs_.clear();
  auto known = [&](uint32_t corner) {
    return std::ranges::find(pairs_, corner, &std::pair<uint32_t, uint32_t>::first);
  };
  const Point& point = points_[from];
  auto each = [&](auto see) {  // by triangle: the corners at both points
    for (uint32_t i = 0; i < point.count; ++i) {
      uint32_t here = UINT32_MAX, there = UINT32_MAX;
      for (size_t k = 0; k < 3; ++k) {
        uint32_t corner = indices_[around_[point.first + i] + k], at = corners_[corner].point;
        if (at == from) here = corner;
        if (at == to) there = corner;
      }
      if (!see(here, there)) return false;
    }
    return true;
  };
  // Triangles that hold both points show which corners lie on the same side. In strict mode, a
  // corner that meets two different partners lies at the end of a cut, and the step is refused.
  bool fits = each([&](uint32_t here, uint32_t there) {
    if (there == UINT32_MAX) return true;
    if (auto pair = known(here); pair != pairs_.end()) return loose || pair->second == there;
    pairs_.emplace_back(here, there);
    return true;
  });
  // Corners without such a triangle have no sure partner. Strict runs refuse them; loose ones take
  // the corner at the other point with the nearest attributes, unless this one is protected.
  return fits && each([&](uint32_t here, uint32_t) {
           if (known(here) != pairs_.end()) return true;
           if (!loose || (!flags.empty() && flags[corners_[here].given] & Protected)) return false;
           // There is a first pair, since `to` is a neighbour and shares a triangle with `from`.
           uint32_t next = pairs_.front().second;
           float least = Never;
           for (uint32_t i = 0; i < points_[to].count; ++i) {
             for (size_t k = 0; k < 3; ++k) {
               uint32_t corner = indices_[around_[points_[to].first + i] + k];
               if (corners_[corner].point != to) continue;
               float off = 0;
               for (size_t a = 0; a < AttributeCount; ++a)
                 off += std::pow(corners_[corner].values[a] - corners_[here].values[a], 2.0f);
               if (off < least) {
                 least = off;
                 next = corner;
               }
             }
           }
           pairs_.emplace_back(here, next);
           return true;
         });
}

// Whether a triangle would turn over, or nearly so.
bool QueltSimplifier::Flips(uint32_t from, uint32_t to) const {
  const Point& point = points_[from];
  Vector3 next = points_[to].place;
  for (uint32_t i = 0; i < point.count; ++i) {
    size_t at = around_[point.first + i], own = 0;
    uint32_t now[3];
    for (size_t k = 0; k < 3; ++k) {
      uint32_t corner = PointAt(at + k);
      if (corner == from) own = k;
      // Looks at where the neighbours are after the steps already taken in this pass.
      now[k] = points_[corner].becomes;
    }
    uint32_t a = now[(own + 1) % 3], b = now[(own + 2) % 3];
    // This triangle disappears with the step or is gone already, so it can't turn over.
    if (a == to || b == to || a == b) continue;
    Vector3 one = points_[a].place, two = points_[b].place;
    Vector3 before = Cross(one - point.place, two - point.place), after = Cross(one - next, two - next);
    float sizes = std::sqrt(before.LengthSquared() * after.LengthSquared());
    // 0.25 is the cosine of about 75 degrees: a normal that turns further counts as flipped. A
    // triangle that would lose its area counts too, as both sides are 0 then.
    if (before.LengthSquared() > 0 && Dot(before, after) <= 0.25f * sizes) return true;
  }
  return false;
}

// Pieces that hang together with nothing else, the smallest first.
void QueltSimplifier::LeaveOutSmallPieces(size_t target, float limit) {
  // Each point names another of its piece, up to a root that names itself. Joining the points of
  // each triangle leaves one root for each piece.
  std::vector<uint32_t> piece(points_.size());
  std::iota(piece.begin(), piece.end(), 0);
  auto find = [&](uint32_t point) {
    while (piece[point] != point) point = piece[point] = piece[piece[point]];
    return point;
  };
  for (size_t at = 0; at < indices_.size(); at += 3) {
    for (size_t i = 1; i < 3; ++i) piece[find(PointAt(at + i))] = find(PointAt(at));
  }
  struct Piece {
    Bounds bounds;
    size_t indices = 0;
  };
  std::unordered_map<uint32_t, Piece> pieces;
  for (size_t i = 0; i < indices_.size(); ++i) {
    Piece& one = pieces[find(PointAt(i))];
    one.bounds.Add(points_[PointAt(i)].place);
    ++one.indices;
  }
  std::vector<std::pair<float, uint32_t>> small;
  for (const auto& [root, one] : pieces) {
    // Half the diagonal, in scaled units: a piece of 0.02 x 0.02 x 0.01 has a diagonal of 0.03 and
    // a reach of 0.015, so a limit of 0.04 lets it go.
    float reach = one.bounds.size().Length() / 2;
    if (reach <= limit) small.emplace_back(reach, root);
  }
  std::sort(small.begin(), small.end());
  size_t left = indices_.size();
  std::vector<bool> gone(points_.size());
  for (const auto& [reach, root] : small) {
    // Stops as soon as enough is gone, so larger pieces stay if the small ones suffice.
    if (left <= target) break;
    gone[root] = true;
    left -= pieces[root].indices;
    // A piece that vanishes counts as an error as large as its reach, so the reported error covers
    // it too.
    error_ = std::max(error_, reach);
  }
  size_t kept = 0;
  for (size_t at = 0; at < indices_.size(); at += 3) {
    if (gone[find(PointAt(at))]) continue;
    for (size_t i = 0; i < 3; ++i) indices_[kept++] = indices_[at + i];
  }
  indices_.resize(kept);
}

}  // namespace QUELT::GlbTools
