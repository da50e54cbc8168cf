/*
 * Finds where a line of sight meets the visible triangles of a thing, rather than its colliders.
 * Meet tests each shape and keeps the nearest hit, and DistanceTo reduces that to a length. Ready
 * has the triangle shapes prepared on workers and is meant to be asked repeatedly until it says
 * true.
 */
#include "app/space/nodes/DrawnSurface.h"

#include <algorithm>

#include "app/interface/kit/QueltParts.h"
#include "app/people/pointing/IdPicture.h"
#include "base/PerRun.h"
#include "base/Workers.h"
#include "engine/render/Renderer.h"
#include "engine/shapes/MeshShape.h"

using Quelt::UI::QueltParts;

namespace {

const TriangleTree* Triangles(const Renderer* shown) {
  return shown->ActiveAndEnabled() && shown->mesh() ? shown->mesh()->Solid()->Hollow() : nullptr;
}

}  // namespace

std::optional<SurfacePoint> DrawnSurface::Meet(const Node& thing, const Ray& sight, float most) {
  std::optional<SurfacePoint> nearest;
  for (const Renderer* shown : QueltParts::Shapes(&thing)) {
    // The bounds are a cheap test that spares most shapes the search through their triangles.
    if (!shown->ActiveAndEnabled() || EntryInto(shown->WorldBounds(), sight) < 0) continue;
    const TriangleTree* triangles = Triangles(shown);
    const Matrix4 &place = shown->node().world(), into = place.Inverse();
    TriangleTree::Hit hit;
    // The hit distance is used unchanged in the world, so the direction must keep its scaled
    // length. Each hit also shortens the reach for the shapes that follow.
    if (!triangles || !triangles->Cast(into.Point(sight.origin), into.Direction(sight.direction),
                                       nearest ? nearest->distance : most, hit))
      continue;
    const auto [a, b, c] = triangles->Corners(hit.triangle);
    // The edges are brought into the world before the cross product, which keeps the normal right
    // under uneven scale. It is then turned to face the viewer.
    const Vector3 normal = Cross(place.Direction(b - a), place.Direction(c - a)).Unit();
    nearest = {hit.distance, sight.At(hit.distance), Dot(normal, sight.direction) > 0 ? -normal : normal};
  }
  return nearest;
}

std::optional<float> DrawnSurface::DistanceTo(const Node& thing, const Ray& sight, float most) {
  const auto met = Meet(thing, sight, most);
  return met ? std::optional(met->distance) : std::nullopt;
}

bool DrawnSurface::Any(const Node& thing) { return std::ranges::any_of(QueltParts::Shapes(&thing), &Triangles); }

bool DrawnSurface::Ready(const Node& building) {
  static PerRun<std::optional<Task<>>> sorting;
  std::vector<std::shared_ptr<MeshShape>> missing;
  for (const Renderer* shown : QueltParts::Shapes(&building)) {
    if (shown->mesh() && !shown->mesh()->Solid()->Cooked(false)) missing.push_back(shown->mesh()->Solid());
  }
  if (missing.empty()) return true;
  // One batch runs at a time; shapes that turn up meanwhile wait for a later call.
  if (!*sorting || (*sorting)->Done()) {
    sorting = std::optional(Workers::Run(
        [all = std::move(missing)] { Workers::Each(all.size(), [&](size_t i) { all[i]->Cook(false); }); }));
  }
  return false;
}
