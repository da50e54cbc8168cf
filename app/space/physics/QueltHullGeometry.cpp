/*
 * Builds a ramp by turning six unit corners in quarter turns, scaling them by half the box's size
 * and joining them with a fixed triangle list, so the corner order must match WedgeFaces.
 */
#include "app/space/physics/QueltHullGeometry.h"

#include "engine/shapes/MeshShape.h"

Vector3 QueltHullGeometry::Place(int rises, Vector3 corner, Vector3 centre, Vector3 half) {
  auto [u, h, v] = corner;
  const Vector3 turned[] = {{u, h, v}, {v, h, -u}, {-u, h, -v}, {-v, h, u}};
  // A C++ remainder keeps its sign, so -1 is brought to 3 and rises towards -x.
  Vector3 to = turned[(rises % 4 + 4) % 4];
  return centre + Vector3{half.x * to.x, half.y * to.y, half.z * to.z};
}

std::vector<Vector3> QueltHullGeometry::WedgeCorners(Vector3 centre, Vector3 size, int rises) {
  constexpr Vector3 Corners[] = {{-1, -1, -1}, {1, -1, -1}, {1, -1, 1}, {-1, -1, 1}, {-1, 1, 1}, {1, 1, 1}};
  std::vector<Vector3> corners;
  for (Vector3 corner : Corners) corners.push_back(Place(rises, corner, centre, size / 2));
  return corners;
}

std::shared_ptr<MeshShape> QueltHullGeometry::Wedge(Vector3 centre, Vector3 size, int rises) {
  return MeshShape::Of(WedgeCorners(centre, size, rises), {std::begin(WedgeFaces), std::end(WedgeFaces)});
}
