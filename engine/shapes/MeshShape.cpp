/*
 * Turns the corners and triangles of a mesh into forms for collision: a hull computed by Bullet,
 * and a triangle tree. Convex and Hollow each cook behind a once_flag of their own, store the
 * result and only then raise the ready flag. Close uses up the same two flags. MakeHull drops
 * unusable corners, thickens flat meshes and thins out large ones before Compute and Fill turn
 * them into a Hull.
 */
#include "engine/shapes/MeshShape.h"

#include <LinearMath/btConvexHullComputer.h>

#include "base/Log.h"

namespace {

constexpr size_t MostCorners = 255;
constexpr size_t Many = 4000;  // corners for which a whole hull would take longer than to look for the outermost ones

// The farthest corners in evenly spread directions, for hulls with more corners than are worth their time.
std::vector<Vector3> Outermost(const std::vector<Vector3>& corners) {
  std::vector<bool> taken(corners.size());
  std::vector<Vector3> outermost;
  for (size_t i = 0; i < MostCorners; ++i) {
    // Equal steps in height with a turn of about 137.5 degrees each spread the directions evenly
    // over the sphere. The half step keeps y off the poles: it runs from 0.996 to -0.996.
    float y = 1 - (static_cast<float>(i) + 0.5f) * 2 / MostCorners, ring = std::sqrt(1 - y * y);
    float turn = static_cast<float>(i) * 2.39996323f;
    Vector3 to{ring * std::cos(turn), y, ring * std::sin(turn)};
    size_t best = 0;
    for (size_t at = 1; at < corners.size(); ++at) {
      if (Dot(corners[at], to) > Dot(corners[best], to)) best = at;
    }
    // One corner can win several directions but is kept once. Of corners at the same place the
    // first wins, since a later one must be strictly farther.
    if (!taken[best]) outermost.push_back(corners[best]);
    taken[best] = true;
  }
  return outermost;
}

void Fill(Hull& hull, const btConvexHullComputer& computer) {
  // Compute may run twice on one hull, so what the first run left has to go.
  hull = {};
  for (int i = 0; i < computer.vertices.size(); ++i) {
    const btVector3& at = computer.vertices[i];
    hull.corners.push_back({at.x(), at.y(), at.z()});
    hull.bounds.Add(hull.corners.back());
  }
  Vector3 middle = hull.bounds.center();
  for (int face = 0; face < computer.faces.size(); ++face) {
    const auto* first = &computer.edges[computer.faces[face]];
    std::vector<uint32_t> round;
    for (const auto* edge = first;;) {
      round.push_back(static_cast<uint32_t>(edge->getSourceVertex()));
      edge = edge->getNextEdgeOfFace();
      if (edge == first) break;
    }
    Vector3 normal;
    // The cross products of the fan add up to twice the face's area, so thin triangles hardly sway
    // the direction.
    for (size_t i = 1; i + 1 < round.size(); ++i) {
      normal +=
          Cross(hull.corners[round[i]] - hull.corners[round[0]], hull.corners[round[i + 1]] - hull.corners[round[0]]);
    }
    normal = normal.Unit();
    if (normal == Vector3{}) continue;
    if (Dot(normal, hull.corners[round[0]] - middle) < 0) {
      normal = -normal;
      std::reverse(round.begin(), round.end());
    }
    float distance = -std::numeric_limits<float>::max();
    // The farthest corner sets the distance, so rounding leaves none of the face's corners above
    // its plane.
    for (uint32_t corner : round) distance = std::max(distance, Dot(normal, hull.corners[corner]));
    hull.planes.push_back({normal, distance});
    for (size_t i = 1; i + 1 < round.size(); ++i) {
      hull.triangles.insert(hull.triangles.end(), {round[0], round[i], round[i + 1]});
      Vector3 a = hull.corners[round[0]] - middle, b = hull.corners[round[i]] - middle,
              c = hull.corners[round[i + 1]] - middle;
      hull.volume += Dot(a, Cross(b, c)) / 6;
    }
  }
}

void Compute(Hull& hull, const std::vector<Vector3>& corners) {
  btConvexHullComputer computer;
  computer.compute(&corners[0].x, sizeof(Vector3), static_cast<int>(corners.size()), 0, 0);
  Fill(hull, computer);
}

}  // namespace

std::unique_ptr<const Hull> MakeHull(std::span<const Vector3> given) {
  std::vector<Vector3> corners;
  Bounds bounds;
  for (Vector3 corner : given) {
    if (!std::isfinite(corner.x + corner.y + corner.z)) continue;
    corners.push_back(corner);
    bounds.Add(corner);
  }
  Vector3 size = bounds.size();
  float largest = std::max({size.x, size.y, size.z});
  // The negated comparison also refuses a size that is not a number. The cube has to fit a float,
  // which ends at sizes of about 7e12.
  if (corners.size() < 3 || !(largest > 0) || !std::isfinite(largest * largest * largest)) return nullptr;
  // The plane through the two corners farthest apart along an axis and the one farthest from their line.
  int axis = size.x == largest ? 0 : size.y == largest ? 1 : 2;
  auto by = [axis](Vector3 a, Vector3 b) { return a[axis] < b[axis]; };
  Vector3 from = *std::min_element(corners.begin(), corners.end(), by);
  Vector3 line = (*std::max_element(corners.begin(), corners.end(), by) - from).Unit(), normal;
  for (Vector3 corner : corners) {
    Vector3 across = Cross(line, corner - from);
    if (across.LengthSquared() > normal.LengthSquared()) normal = across;
  }
  if (normal.Length() < largest * 1e-5f) return nullptr;
  normal = normal.Unit();
  float low = 0, high = 0;
  for (Vector3 corner : corners) {
    low = std::min(low, Dot(corner - from, normal));
    high = std::max(high, Dot(corner - from, normal));
  }
  constexpr float Thin = 0.0005f;
  // At a size of 1 the limit and the thickness are both 0.0005; at 100, anything thinner than
  // 0.001 gets 0.01.
  if (high - low < std::max(Thin, largest * 1e-5f)) {
    size_t count = corners.size();
    float thickness = std::max(Thin, largest * 1e-4f);
    // The count is taken first because the list grows in the loop. The lower copy is made before
    // the corner itself moves up, so both start from the same place.
    for (size_t i = 0; i < count; ++i) {
      corners.push_back(corners[i] - normal * thickness / 2);
      corners[i] += normal * thickness / 2;
    }
  }
  if (corners.size() > Many) corners = Outermost(corners);
  auto hull = std::make_unique<Hull>();
  Compute(*hull, corners);
  if (hull->corners.size() > MostCorners) Compute(*hull, Outermost(hull->corners));
  if (hull->planes.size() < 4) return nullptr;
  return hull;
}

std::shared_ptr<MeshShape> MeshShape::Of(std::vector<Vector3> corners, std::vector<uint32_t> indices) {
  // The spans are made over the local vectors and stay valid, because TakeOver moves those same
  // buffers into the shape.
  auto shape = std::make_shared<MeshShape>(corners, indices);
  shape->TakeOver(std::move(corners), std::move(indices));
  return shape;
}

// A vector that is moved keeps its memory, so a thread that reads it just now notices nothing.
void MeshShape::TakeOver(std::vector<Vector3> corners, std::vector<uint32_t> indices) {
  ownCorners_ = std::move(corners);
  ownIndices_ = std::move(indices);
}

// If a thread is cooking, call_once waits for it, so after this returns nothing here reads the
// mesh's arrays for cooking. A form not cooked by then stays null, though its ready flag is true.
void MeshShape::Close() {
  std::call_once(hullOnce_, [this] { hullReady_ = true; });
  std::call_once(treeOnce_, [this] { treeReady_ = true; });
}

const Hull* MeshShape::Convex() {
  std::call_once(hullOnce_, [this] {
    hull_ = MakeHull(corners_);
    if (!hull_) Log::Warning("[Physics] A mesh without volume or with endless corners gets no convex collider");
    hullReady_ = true;
  });
  return hull_.get();
}

const TriangleTree* MeshShape::Hollow() {
  std::call_once(treeOnce_, [this] {
    tree_ = TriangleTree::Build(corners_, indices_);
    if (!tree_) Log::Warning("[Physics] A mesh without usable triangles gets no hollow collider");
    treeReady_ = true;
  });
  return tree_.get();
}
