#include "app/space/nodes/DrawnSurface.h"

#include <algorithm>

#include "app/interface/kit/QueltParts.h"
#include "engine/render/Renderer.h"
#include "engine/shapes/MeshShape.h"

using Quelt::UI::QueltParts;

namespace {
const TriangleTree* Triangles(const Renderer* shown) {
  return shown->ActiveAndEnabled() && shown->mesh() ? shown->mesh()->Solid()->Hollow() : nullptr;
}
}  // namespace

std::optional<float> DrawnSurface::DistanceTo(const Node& thing, const Ray& sight, float most) {
  std::optional<float> nearest;
  for (const Renderer* shown : QueltParts::Shapes(&thing)) {
    const TriangleTree* triangles = Triangles(shown);
    const Matrix4 into = shown->node().world().Inverse();
    TriangleTree::Hit hit;
    if (triangles &&
        triangles->Cast(into.Point(sight.origin), into.Direction(sight.direction), nearest.value_or(most), hit))
      nearest = hit.distance;
  }
  return nearest;
}

bool DrawnSurface::Any(const Node& thing) { return std::ranges::any_of(QueltParts::Shapes(&thing), &Triangles); }
