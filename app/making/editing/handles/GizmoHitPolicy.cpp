/*
 * Finds the handle under a pointer from points already brought to the screen. Grab asks Pick for
 * the middle and the arms and PickRing for the rings, as far as the tool has them, and the nearer
 * one wins. The middle goes before everything else. Points that aren't finite are left out, so a
 * handle that is partly out of sight can still be taken by the rest.
 */
#include "app/making/editing/handles/GizmoHitPolicy.h"

#include "base/LineDistance.h"

namespace Quelt::Editing {

namespace {

constexpr float Nowhere = std::numeric_limits<float>::infinity();

bool IsUsable(Vector2 point) { return std::isfinite(point.x) && std::isfinite(point.y); }

float DistanceToRing(Vector2 point, std::span<const Vector2> ring) {
  float least = Nowhere;
  for (size_t i = 0; i < ring.size(); ++i) {
    // The remainder leads from the last point back to the first and closes the ring.
    const Vector2 from = ring[i], to = ring[(i + 1) % ring.size()];
    if (IsUsable(from) && IsUsable(to)) least = std::min(least, DistanceToLine(from, to, point));
  }
  return least;
}

}  // namespace

GizmoHitPolicy::Found GizmoHitPolicy::Pick(Vector2 pointer, const Points& points, float grab, float centre) {
  // Arms are measured from the centre, so without it none of them can be found either.
  if (!IsUsable(points.Centre)) return {};
  const float away = (pointer - points.Centre).Length();
  if (points.HasMiddle && away <= centre) return {GizmoAxis::Screen, away};
  Found best;
  for (int arm = 0; arm < 3; ++arm) {
    if (!IsUsable(points.Tips[arm])) continue;
    const Vector2 tip = points.Tips[arm];
    // An arm with From 0.25, its centre at 100 and its tip at 200 is only felt from 125 on.
    const float distance = DistanceToLine(Lerp(points.Centre, tip, points.From[arm]), tip, pointer);
    if (distance <= std::min(best.Distance, grab)) best = {GizmoAxis(arm + 1), distance};
  }
  return best;
}

GizmoHitPolicy::Found GizmoHitPolicy::PickRing(Vector2 pointer, const Points& points, float grab) {
  Found best;
  for (int ring = 0; ring < RingCount; ++ring) {
    const std::span all(points.Rings);
    const float distance = DistanceToRing(pointer, all.subspan(size_t(ring) * RingSamples, RingSamples));
    if (distance < std::min(best.Distance, grab)) best = {GizmoAxis(ring + 1), distance};
  }
  return best;
}

GizmoHitPolicy::Grabbed GizmoHitPolicy::Grab(EditTool tool, Vector2 pointer, const Points& points, float reach) {
  // A reach of 1.5 makes 66 pixels of 44 and 51 of 34.
  const float grab = DefaultGrabPixels * reach, centre = DefaultCentrePixels * reach;
  const Found arm = EditToolResolution::DrawsArms(tool) ? Pick(pointer, points, grab, centre) : Found();
  if (arm.Axis == GizmoAxis::Screen) return {GizmoGrab::Centre, arm.Axis};
  const Found ring = EditToolResolution::DrawsRings(tool) ? PickRing(pointer, points, grab) : Found();
  // The axis has to be checked first: when nothing was hit, both distances are infinite and would
  // pass as equal. At a true tie the ring wins.
  if (ring.Axis != GizmoAxis::None && ring.Distance <= arm.Distance) return {GizmoGrab::Ring, ring.Axis};
  if (arm.Axis != GizmoAxis::None) return {GizmoGrab::Arm, arm.Axis};
  return {};
}

}  // namespace Quelt::Editing
