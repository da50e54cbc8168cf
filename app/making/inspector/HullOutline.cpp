#include "app/making/inspector/HullOutline.h"

#include "app/making/panels/CreatorMarkers.h"
#include "app/space/elements/EditBounds.h"
#include "app/space/physics/QueltHull.h"
#include "app/space/physics/QueltHullGeometry.h"
#include "engine/render/Mesh.h"

using Quelt::Creator::CreatorMarkers;

void HullOutline::Show(Node& thing, bool shown) {
  if (shown)
    thing.Need<HullOutline>();
  else if (auto* outline = thing.Get<HullOutline>())
    DestroyNow(*outline);
}

void HullOutline::OnFrame() {
  if (!CreatorMarkers::Editing()) return Destroy(*this);
  Drawn now;
  if (auto* hull = node().Get<QueltHull>(); hull && hull->TryShape(now.centre, now.size)) {
    now.shape = hull->Wearing();
    now.rises = hull->RampDir();
  }
  if (drawn_ == now) return;
  drawn_ = now;
  Draw();
}

void HullOutline::OnDestroy() {
  if (outline_) Destroy(*outline_);
}

void HullOutline::Draw() {
  const auto [shape, centre, size, rises] = drawn_;
  if (outline_) Destroy(*outline_);
  if (shape.empty()) return;
  Own<Mesh> mesh = Mesh::Box();
  Vector3 scale = size, place = centre;
  if (shape == "sphere") {
    mesh = Mesh::Sphere();
    scale = One * std::max({size.x, size.y, size.z});
  } else if (shape == "capsule") {
    const float radius = std::max(size.x, size.z) / 2;
    mesh = Mesh::MakeCapsule(radius, std::max(size.y, 2 * radius), 24);
    scale = One;
  } else if (shape == "ramp") {
    mesh = Make<Mesh>("Ramp");
    mesh->positions = QueltHullGeometry::WedgeCorners(centre, size, rises);
    mesh->SetTriangles({std::begin(QueltHullGeometry::WedgeFaces), std::end(QueltHullGeometry::WedgeFaces)});
    mesh->Changed();
    place = {};
    scale = One;
  }
  const Color colour = CreatorMarkers::Theme(Quelt::UI::ColorRole::Success, {0.2f, 0.9f, 0.6f}).WithAlpha(0.3f);
  Node& part = CreatorMarkers::Part(node(), mesh, place, {}, scale, colour);
  part.Add<EditExcludeFromBounds>();
  outline_ = part;
}
