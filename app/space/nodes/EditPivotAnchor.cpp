/*
 * Shifts the visible child so that the chosen pivot comes to the node's origin, and returns the
 * world position that the node must take to make up for it. The box is measured without that shift
 * and kept until Forget, and the point conversions add the shift again. Where there is nothing to
 * measure yet, one routine tries again every quarter of a second and then applies the stored
 * pivot.
 */
#include "app/space/nodes/EditPivotAnchor.h"

#include "app/network/NetView.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/interface/canvas/Visual.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Waits.h"

namespace {

bool Draws(const Node& child) {
  const auto counts = [](const Component* shown) { return !shown->node().Get<EditExcludeFromBounds>(); };
  return std::ranges::any_of(child.AllBelow<Renderer>(), counts) ||
         std::ranges::any_of(child.AllBelow<::Visual>(), counts);
}

}  // namespace

Vector3 EditPivotAnchor::Clamp(Vector3 pivot) { return Max(One * -0.5f, Min(One * 0.5f, pivot)); }

// Falls back to the first child without a NetView, so a child can be returned before anything is
// drawn.
Node* EditPivotAnchor::Visual() const {
  Node* first = nullptr;
  for (Node* child : node().children()) {
    if (child->Get<NetView>()) continue;  // it only hangs here, and has a place of its own
    if (Draws(*child)) return child;
    if (!first) first = child;
  }
  return first;
}

const std::optional<Bounds>& EditPivotAnchor::RestBounds() {
  if (!bounds_) Measure();
  return bounds_;
}

void EditPivotAnchor::Measure() {
  Node* visual = Visual();
  // The offset belongs to the child that got it. Another child was never shifted, and taking the
  // old offset off it would measure it in the wrong place.
  if (shifted_.Get() != visual) offset_ = {};
  const Vector3 shown = visual ? visual->localPosition() : Vector3{};
  if (visual) visual->SetLocalPosition(shown - offset_);
  bounds_ = EditBounds::TryMeasureAlone(node());
  if (visual) visual->SetLocalPosition(shown);
}

Vector3 EditPivotAnchor::Apply(Vector3 pivot) {
  pivot_ = Clamp(pivot);
  set_ = true;
  Node* visual = Visual();
  if (!visual || !RestBounds()) {
    // The flag keeps repeated calls from starting a second routine. Nothing has moved yet, so the
    // node's place is returned unchanged.
    if (!std::exchange(waits_, true)) Run(ApplyInTime());
    return node().position();
  }
  // With the centre at height 1, a height of 2 and a pivot of 0.5, the point is at 1 + 0.5 * 2 =
  // 2, so the child goes down by 2.
  return Shift(*visual, -(bounds_->center() + pivot_ * bounds_->size()));
}

Vector3 EditPivotAnchor::Clear() {
  pivot_ = {};
  set_ = false;
  Node* visual = Visual();
  return visual && shifted_ == visual ? Shift(*visual, {}) : node().position();
}

Vector3 EditPivotAnchor::Shift(Node& visual, Vector3 offset) {
  // The child moves only by the difference: from an offset of -2 to one of -1 it rises by 1. Thus
  // repeated calls don't add up.
  const Vector3 more = offset - std::exchange(offset_, offset);
  visual.SetLocalPosition(visual.localPosition() + more);
  shifted_ = visual;
  return node().position() - node().world().Direction(more);
}

void EditPivotAnchor::Renew() {
  Forget();
  if (set_ && !waits_) Apply(pivot_);
}

// What is hidden doesn't wait any longer.
void EditPivotAnchor::OnEnable() {
  if (waits_) Run(ApplyInTime());
}

// The element's content may be loaded late.
Routine EditPivotAnchor::ApplyInTime() {
  do co_await RealSeconds(0.25f);
  while (!Visual() || !RestBounds());
  waits_ = false;
  // Clear may have been called during the wait, and then there is no pivot to apply.
  if (set_) Apply(pivot_);
}

Vector3 EditPivotAnchor::FromWorldPoint(Vector3 world) {
  if (!RestBounds()) return pivot_;
  const Vector3 away = node().world().Inverse().Point(world) - bounds_->center() - offset_, size = bounds_->size();
  // A flat side has no length to divide by and counts as its middle.
  const auto share = [](float part, float all) { return all == 0 ? 0 : part / all; };
  return Clamp({share(away.x, size.x), share(away.y, size.y), share(away.z, size.z)});
}

Vector3 EditPivotAnchor::PointOf(Vector3 pivot) {
  if (!RestBounds()) return {};
  return bounds_->center() + Clamp(pivot) * bounds_->size() + offset_;
}
