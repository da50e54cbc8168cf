/*
 * Puts two round handles on each axis of the selected thing's hull and turns a pull on one into a
 * new centre and size. Each late frame rebuilds the handles from the hull's shape, finds the
 * hovered one and draws them. TryPress takes hold of a handle and keeps the shape as it was, Drag
 * previews a shape worked out from that one, and Release sends the result if it changed. Losing
 * the target or being disabled ends a pull without sending.
 */
#include "app/making/inspector/HullHandles.h"

#include "app/interface/focus/EditPointer.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/handles/AxisPull.h"
#include "app/making/inspector/HullOutline.h"
#include "app/making/inspector/PacedChanges.h"
#include "app/making/panels/CreatorMarkers.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;
using UI::ColorRole;

namespace {

constexpr Vector3 Axes[]{Right, Up, Forward};

// Scales pixel sizes for dense screens: 2 at 240 dpi, and never less than 1.
float Dense() { return std::max(1.0f, Screen::Dpi() / 120); }
Vector3 Absolute(Vector3 v) { return {std::abs(v.x), std::abs(v.y), std::abs(v.z)}; }
float Most(Vector3 v) { return std::max({v.x, v.y, v.z}); }

Vector3 Out(const Node& thing, int axis) {
  const Vector3 way = thing.world().Direction(Axes[axis]);
  // A thing flattened to almost nothing along this axis yields no direction that could be made a
  // unit vector, so the rotation alone supplies it.
  return way.Length() > 1e-8f ? way.Unit() : thing.rotation() * Axes[axis];
}

// Metres that a pixel covers there; 0 where it can't be seen.
float PerPixel(const Camera& view, Vector3 at) {
  const float high = std::max(view.TargetSize().y, 1.0f);
  if (view.flat) return 2 * view.size / high;
  const float depth = Dot(at - view.node().position(), view.node().rotation() * Forward);
  // The visible height at that depth is 2 * depth * tan(half the angle); Pi / 360 halves the
  // degrees and makes them radians. With 90 degrees, depth 5 and 1000 pixels, one pixel covers
  // 0.01 metres.
  return depth <= view.near ? 0 : 2 * depth * std::tan(view.fieldOfView * Pi / 360) / high;
}

}  // namespace

void HullHandles::Ensure() {
  static PerRun<Ref<HullHandles>> only;
  if (!*only) *only = Scenes::Kept().Add("QueltHullHandles").Add<HullHandles>();
}

void HullHandles::OnEnable() { EditPointerClaims::Add(this); }
void HullHandles::OnDisable() {
  EditPointerClaims::Remove(this);
  Cancel();
}

// ---- where they are

QueltHull* HullHandles::Target() const {
  if (!QueltEditPresenter::IsEditing()) return nullptr;
  const EditSession& session = QueltEditPresenter::Instance->Session();
  const IEditTarget* selected = session.SelectionCount() == 1 ? session.Selection() : nullptr;
  // Null here also ends a pull under way, as OnLateFrame compares the held hull with this result.
  if (!selected || !selected->IsAlive() || !session.CanWriteSelection() || !HullOutline::Shown(selected->node()))
    return nullptr;
  auto* hull = selected->node().Get<QueltHull>();
  return hull && QueltHull::IsSized(hull->Wearing()) ? hull : nullptr;
}

std::vector<HullHandles::Handle> HullHandles::HandlesOf(const Node& thing, std::string_view kind, const Shape& shape) {
  std::vector<Handle> all;
  const Vector3 scale = Absolute(thing.worldScale()), middle = thing.world().Point(shape.centre);
  const bool ball = kind == "sphere", pill = kind == "capsule";
  for (int axis = 0; axis < 3; ++axis) {
    const Vector3 out = Out(thing, axis);
    float away = 0;
    // The largest scale and size count on every axis, which puts all six handles equally far out:
    // scale {1, 2, 1} with size 1 gives 1 metre.
    if (ball) away = Most(scale) * Most(shape.size) / 2;
    if (pill) {
      away = std::max(scale.x, scale.z) * std::max(shape.size.x, shape.size.z) / 2;
      // A capsule is never shorter than its two round ends, so its upper and lower handles stay at
      // least a radius away.
      if (axis == 1) away = std::max(away, scale.y * shape.size.y / 2);
    }
    for (float side : {-1.0f, 1.0f}) {
      const Vector3 spot = ball || pill
                               ? middle + out * (away * side)
                               : thing.world().Point(shape.centre + Axes[axis] * (shape.size[axis] / 2 * side));
      all.push_back({spot, out * side, axis, side});
    }
  }
  return all;
}

HullHandles::Shape HullHandles::Resized(Vector3 scale, std::string_view kind, const Handle& handle, Shape shape,
                                        float metres, bool both) {
  // The pull is in metres but the size in the thing's own measure, so it is divided by the scale
  // below; the floor keeps that from dividing by zero.
  scale = Max(Absolute(scale), One * 1e-5f);
  Vector3& size = shape.size;
  if (kind == "sphere") {
    const float unit = Most(scale);
    // The radius grows by the pull and the centre stays. Scale 2 and size 1 make a radius of 1
    // metre; pulled by 0.5 it is 1.5, which is size 1.5 again in the thing's measure.
    size = One * (2 * std::max(unit * Most(size) / 2 + metres, LeastRadius) / unit);
  } else if (kind == "capsule" && handle.axis != 1) {
    const float unit = std::max(scale.x, scale.z);
    size.x = size.z = 2 * std::max(unit * std::max(size.x, size.z) / 2 + metres, LeastRadius) / unit;
  } else {
    // With scale 2 and size 1, a pull of 0.5 metres gives size 1.25 and moves the centre by 0.125
    // towards the handle. With both sides it gives 1.5 and the centre stays. The shift follows the
    // size after its lower limit, so the far side holds still even there.
    const float unit = scale[handle.axis], before = size[handle.axis];
    size[handle.axis] = std::max(before + (both ? 2 : 1) * metres / unit, Least / unit);
    if (!both)
      shape.centre += Axes[handle.axis] * ((size[handle.axis] - before) * handle.side / 2);  // the other side stays
  }
  return shape;
}

// ---- the pointer

const HullHandles::Handle* HullHandles::Nearest(Vector2 point, const Camera& view) const {
  // Fingers get a wider reach than the mouse. It is squared below, to compare distances without a
  // root.
  const float reach = (Fingers::Primary() ? 28 : 16) * Dense();
  float best = reach * reach;
  const Handle* found = nullptr;
  for (const Handle& handle : handles_) {
    const Vector3 seen = view.ToScreen(handle.spot);
    const Vector2 way = Vector2{seen.x, seen.y} - point;
    const float away = way.x * way.x + way.y * way.y;
    // What lies behind the camera would still have a place on the screen, so it is left out by
    // depth.
    if (seen.z <= 0 || away > best) continue;
    best = away;
    found = &handle;
  }
  return found;
}

bool HullHandles::TryPress(Vector2 point, const Camera& view) {
  QueltHull* hull = Target();
  if (!hull || !hull->TryShape(before_.centre, before_.size)) return false;
  // Built anew from the shape just read, which may differ from that of the last frame.
  handles_ = HandlesOf(hull->node(), hull->Wearing(), before_);
  const Handle* pressed = Nearest(point, view);
  if (!pressed) return false;
  // A copy, because handles_ is cleared and refilled in each late frame while the pull goes on.
  held_ = *pressed;
  hull_ = Ref<QueltHull>(hull);
  now_ = before_;
  // Only the way from here counts, so the handle doesn't jump when it is pressed off its middle.
  pressedAt_ = AlongAxis(view.Through(point), held_->spot, held_->out, 0);
  return true;
}

void HullHandles::Drag(Vector2 point, const Camera& view) {
  if (!held_ || !hull_) return;
  const float at = AlongAxis(view.Through(point), held_->spot, held_->out, pressedAt_);
  // Starts from before_ each time; from now_ the same metres would be added again with every call.
  // Pressing or letting go of Alt midway therefore applies to the whole pull.
  now_ = Resized(hull_->node().worldScale(), hull_->Wearing(), *held_, before_, at - pressedAt_, Keyboard::Alt());
  hull_->Preview(now_.centre, now_.size);
}

void HullHandles::Release(bool completed) {
  // Emptying held_ first makes a second call do nothing, such as a Cancel after the release.
  if (!std::exchange(held_, std::nullopt) || !hull_) return;
  const bool changed =
      (now_.centre - before_.centre).LengthSquared() >= 1e-10f || (now_.size - before_.size).LengthSquared() >= 1e-10f;
  auto* element = hull_->node().Get<RuntimeMadeObject>();
  if (completed && changed && element) {
    // The present properties are read and only the six values of the hull replaced, so that the
    // others go back as they were.
    QueltElementProps props = QueltElementProps::Read(PacedChanges::PropertiesOf(*element));
    std::tie(props.hullCx, props.hullCy, props.hullCz) = std::tie(now_.centre.x, now_.centre.y, now_.centre.z);
    std::tie(props.hullSx, props.hullSy, props.hullSz) = std::tie(now_.size.x, now_.size.y, now_.size.z);
    PacedChanges::Send(*element, props.Write(), false);
  }
  hull_->EndPreview();
}

void HullHandles::Cancel() { Release(false); }

// ---- each frame

void HullHandles::OnLateFrame() {
  QueltHull* hull = Target();
  if (held_ && !(hull_ == hull)) Cancel();
  handles_.clear();
  const Camera* view = Camera::Main();
  Shape shape;
  if (!hull || !view || !hull->TryShape(shape.centre, shape.size)) return;
  handles_ = HandlesOf(hull->node(), hull->Wearing(), shape);
  const Vector2 pointer = Mouse::Pointer();
  const Handle* near = held_ ? nullptr : Nearest(pointer, *view);
  // The place in handles_, valid for this frame's drawing only; -1 where nothing is hovered or a
  // panel lies under the pointer.
  hovered_ = near && !EditPointerOverUi::Chrome(pointer) ? static_cast<int>(near - handles_.data()) : -1;
  Draw(*view);
}

void HullHandles::Draw(const Camera& view) const {
  struct Paints {
    Own<Material> rim, dot, hot;
  };
  static PerRun<Paints> paints;
  if (!paints->rim) {
    const auto make = [](ColorRole role, Color otherwise, int queue) {
      Own<Material> made = Material::Of("QUELT/ColliderHandle");
      made->SetColor(CreatorMarkers::Theme(role, otherwise).WithAlpha(1));
      made->SetQueue(queue);
      return made;
    };
    *paints = {make(ColorRole::Background, {0.13f, 0.17f, 0.22f}, 4000), make(ColorRole::TextPrimary, {1, 1, 1}, 4001),
               make(ColorRole::Accent, {0.13f, 0.83f, 0.93f}, 4001)};
  }
  for (size_t i = 0; i < handles_.size(); ++i) {
    const Handle& handle = handles_[i];
    const float pixel = PerPixel(view, handle.spot);
    if (pixel <= 0) continue;
    // The held handle is known by axis and side, since its copy isn't an element of the rebuilt
    // list.
    const bool hot =
        static_cast<int>(i) == hovered_ || (held_ && held_->axis == handle.axis && held_->side == handle.side);
    // Pixels turned into metres at the handle's own depth, so that it looks equally large from
    // near and far.
    const float radius = pixel * (hot ? 9 : 7) * Dense();
    const auto disc = [&](const Own<Material>& paint, float wide) {
      DrawOnce(HullLines::Disc(), paint, Matrix4::Pose(handle.spot, view.node().rotation(), One * wide));
    };
    disc(paints->rim, radius + 2 * pixel);
    disc(hot ? paints->hot : paints->dot, radius);
  }
}

}  // namespace Quelt::Creator
