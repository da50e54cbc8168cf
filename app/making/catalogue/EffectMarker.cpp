/*
 * Follows CreatorMarkers::Shown frame by frame: the marker is built the first time it is wanted,
 * and from then on only switched on or off.
 */
#include "app/making/catalogue/EffectMarker.h"

#include "app/making/editing/marks/ThingSign.h"
#include "app/making/panels/CreatorMarkers.h"
#include "engine/render/Mesh.h"

using Quelt::Creator::CreatorMarkers;

void EffectMarker::OnFrame() {
  const bool editing = CreatorMarkers::Shown();
  if (!marker_ && !editing) return;
  if (!marker_) {
    constexpr Color Look{1, 0.75f, 0.3f, 0.75f};
    Node& marker = node().AddChild("EffectMarker");
    marker_ = marker;
    marker.Add<Quelt::Editing::ThingSign>().width = 0.7f;
    CreatorMarkers::Part(marker, Mesh::Sphere(), Up * 0.15f, {}, One * 0.22f, Look);
    for (int side = 0; side < 4; ++side) {
      // Turned about the upright axis, the balls keep their height of 0.15; side 2, at 180
      // degrees, lands at x = -0.3.
      const Quaternion turn = Quaternion::Euler({0, 90.0f * static_cast<float>(side), 0});
      CreatorMarkers::Part(marker, Mesh::Sphere(), turn * Vector3{0.3f, 0.15f, 0}, {}, One * 0.08f, Look);
    }
  }
  if (marker_->active() != editing) marker_->SetActive(editing);
}
