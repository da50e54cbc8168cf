/*
 * Draws a cage of twelve bars around a thing that has nothing else to show where it is. Four times
 * a second Look decides whether a cage is needed and measures the box in the thing's own measure.
 * Each late frame then moves the bars to the thing, and builds their mesh anew only when the size
 * has changed. The cage is a node of its own in the scene, so it has to follow the thing and hide
 * when that is gone.
 */
#include "app/making/editing/marks/EditHighlightCage.h"

#include "app/interface/kit/QueltParts.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Editing {

namespace {

void AddBar(Vector3 centre, Vector3 extents, std::vector<Vector3>& vertices, std::vector<uint32_t>& triangles) {
  // Front and back, below and above, left and right; all of them face outwards.
  constexpr uint32_t Faces[] = {0, 3, 1, 0, 2, 3, 4, 5, 7, 4, 7, 6, 0, 1, 4, 4, 1, 5,
                                2, 6, 3, 6, 7, 3, 0, 4, 2, 4, 6, 2, 1, 3, 5, 5, 3, 7};
  // Taken before the corners are added, since the indices of this bar count from here.
  const auto first = static_cast<uint32_t>(vertices.size());
  for (int corner = 0; corner < 8; ++corner) {
    // The bits of the number choose the sides, x, y and z from the lowest: corner 5 is right,
    // below and at the far z. Faces relies on this order.
    const Vector3 side{corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f, corner & 4 ? 1.0f : -1.0f};
    vertices.push_back(centre + extents * side);
  }
  for (uint32_t index : Faces) triangles.push_back(first + index);
}

}  // namespace

float EditHighlightCage::HalfThicknessFor(Vector3 size, float fraction, float minimum, float maximum) {
  // The limits hold for the whole thickness, and the half is taken afterwards. With a fraction of
  // 0.01, a longest side of 2 gives 0.02 and so 0.01, if the limits allow it. The minimum must not
  // exceed the maximum, as std::clamp demands.
  return std::clamp(std::max({size.x, size.y, size.z}) * fraction, minimum, maximum) / 2;
}

void EditHighlightCage::Fill(Vector3 size, float halfThickness, std::vector<Vector3>& vertices,
                             std::vector<uint32_t>& triangles) {
  vertices.clear();
  triangles.clear();
  const Vector3 e = size * 0.5f;
  const float h = halfThickness;
  for (int i = 0; i < 4; ++i) {
    // The four passes go through all pairs of signs, and each adds one bar along x, y and z.
    const float a = i % 2 ? 1.0f : -1.0f, b = i < 2 ? -1.0f : 1.0f;
    AddBar({0, e.y * a, e.z * b}, {e.x, h, h}, vertices, triangles);
    AddBar({e.x * a, 0, e.z * b}, {h, e.y, h}, vertices, triangles);
    AddBar({e.x * a, e.y * b, 0}, {h, h, e.z}, vertices, triangles);
  }
}

// ---- around a thing

EditHighlightCage& EditHighlightCage::Build(Node& root) {
  Node& node = Scenes::Active().Add("SelectionCage");
  return node.Add<EditHighlightCage>([&](EditHighlightCage& cage) { cage.root_ = root; });
}

void EditHighlightCage::Paint(Color colour) {
  // Kept even while there are no bars, because the next ones are built in this colour.
  colour_ = colour;
  if (bars_) Creator::CreatorMarkers::TintAll(*bars_, colour);
}

// Content comes, and words become longer.
void EditHighlightCage::Look() {
  // One shape that is seen and not left out of bounds or outlines is enough to do without the
  // cage.
  const bool shaped = std::ranges::any_of(UI::QueltParts::Shapes(root_.Get()), [](const Renderer* shape) {
    return shape->ActiveAndEnabled() && !shape->node().Get<EditExcludeFromBounds>() &&
           !shape->node().Above<EditNoOutline>();
  });
  box_.reset();
  if (!shaped) {
    constexpr float Nothing = 0.15f;  // metres to each side, where there is nothing to be seen
    box_ = EditBounds::TryMeasure(*root_, *root_).value_or(Bounds{One * -Nothing, One * Nothing});
  }
  if (bars_) bars_->SetActive(box_.has_value());
}

void EditHighlightCage::OnLateFrame() {
  if (!root_) {
    if (bars_) bars_->SetActive(false);
    return;
  }
  if (Clock::RealTime() >= nextLook_) {
    nextLook_ = Clock::RealTime() + 0.25;
    Look();
  }
  if (!box_) return;
  const Vector3 size = box_->size() * root_->worldScale();
  // Compared with the size last built, not with that of the last frame, so slow growth adds up
  // until it passes a millimetre. The scale is already in the mesh, which keeps the bars equally
  // thick on a stretched thing.
  if (!bars_ || Distance(size, drawn_) > 0.001f) {
    if (bars_) DestroyNow(*bars_);
    auto mesh = Make<Mesh>();
    mesh->name = "Cage";
    std::vector<uint32_t> triangles;
    Fill(size, HalfThicknessFor(size), mesh->positions, triangles);
    mesh->SetTriangles(std::move(triangles));
    mesh->Changed();
    bars_ = Creator::CreatorMarkers::Part(node(), mesh, {}, {}, One, colour_);
    bars_->Need<EditExcludeFromBounds>();
    drawn_ = size;
  }
  // The mesh lies around its own origin, so it goes to the middle of the box, which needn't be
  // where the thing has its pivot.
  bars_->SetPosition(root_->world().Point(box_->center()));
  bars_->SetRotation(root_->rotation());
}

}  // namespace Quelt::Editing
