/*
 * Builds the meshes of the handles by turning an outline about the y axis. Rod, Cone and Ring each
 * list their outline as pairs of edges, and Turn makes a band of triangles from each pair.
 * Neighbouring bands share no points, so the way an edge faces decides whether a corner looks
 * sharp or round.
 */
#include "app/making/editing/handles/GizmoShapes.h"

namespace Quelt::Editing {

namespace {

// A point of the outline that is turned about the axis, with the way it faces.
struct Edge {
  float radius, height, out, up;
};

// Pairs of edges, each the two ends of a band; seen from outside they go upwards.
Own<Mesh> Turn(std::span<const Edge> bands, int around) {
  auto mesh = Make<Mesh>();
  std::vector<uint32_t> triangles;
  for (size_t band = 0; band + 1 < bands.size(); band += 2) {
    for (const Edge& edge : bands.subspan(band, 2)) {
      // Runs to `around` inclusive: the last point lies on the first one and closes the band
      // without wrapping indices.
      for (int i = 0; i <= around; ++i) {
        const float angle = static_cast<float>(i) / static_cast<float>(around) * 2 * Pi;
        const float x = std::sin(angle), z = -std::cos(angle);
        mesh->positions.push_back({x * edge.radius, edge.height, z * edge.radius});
        mesh->normals.push_back(Vector3{x * edge.out, edge.up, z * edge.out}.Unit());
      }
    }
    // Each edge has laid down one line of points. In a rod with 12 sides a line has 13, so the
    // band that begins at edge 2 starts at point 26.
    const auto line = static_cast<uint32_t>(around + 1), first = static_cast<uint32_t>(band) * line;
    for (uint32_t a = first; a < first + line - 1; ++a) {
      const uint32_t b = a + line;
      triangles.insert(triangles.end(), {a, b, b + 1, a, b + 1, a + 1});
    }
  }
  mesh->SetTriangles(std::move(triangles));
  mesh->Changed();
  return mesh;
}

}  // namespace

Own<Mesh> GizmoShapes::Rod(float from, float to, float radius) {
  const Edge bands[] = {{0, from, 0, -1},   {radius, from, 0, -1}, {radius, from, 1, 0},
                        {radius, to, 1, 0}, {radius, to, 0, 1},    {0, to, 0, 1}};
  return Turn(bands, 12);
}

Own<Mesh> GizmoShapes::Cone(float from, float to, float radius) {
  // The side leans, so its normal does too: radius 0.1 over a height of 0.4 gives 0.25 up for 1
  // out. `to` must lie above `from`, or this divides by zero or turns the normal over.
  const float slope = radius / (to - from);
  const Edge bands[] = {{0, from, 0, -1}, {radius, from, 0, -1}, {radius, from, 1, slope}, {0, to, 1, slope}};
  return Turn(bands, 24);
}

Own<Mesh> GizmoShapes::Ring(float radius, float tube) {
  constexpr int Sides = 10;
  std::vector<Edge> bands;
  for (int i = 0; i < 2 * Sides; ++i) {
    // Whole division gives 0, 1, 1, 2, 2 and so on up to 10, so each band starts at the angle
    // where the last one ended, facing the same way, and the tube looks round.
    const float angle = static_cast<float>((i + 1) / 2) / Sides * 2 * Pi, out = std::cos(angle), up = std::sin(angle);
    bands.push_back({radius + tube * out, tube * up, out, up});
  }
  return Turn(bands, 96);
}

}  // namespace Quelt::Editing
