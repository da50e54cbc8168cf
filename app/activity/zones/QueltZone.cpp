/*
 * Ties a zone's block to the place of its node. `OnBlock` builds the region from the shape, and
 * the questions about places first turn world positions into the zone's own space through `Now`,
 * ask the region or its outline there, and bring places back with `Place`. Both ways use `Turn`,
 * so they undo each other. `Changed` tells others when the zone is shown, hidden or edited.
 */
#include "app/activity/zones/QueltZone.h"

#include "app/activity/zones/Polygon.h"
#include "app/activity/zones/ZoneState.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/media/QueltElementTraits.h"
#include "engine/physics/Collider.h"

namespace Quelt::Creator {

namespace {
constexpr Color Closed{0.97f, 0.44f, 0.49f, 1}, Usual{0.13f, 0.83f, 0.93f, 1};
}  // namespace

// Runs again for a changed block. The region comes first, because the drawing and the listeners of
// `Changed` ask this zone for its outline and height. The drawing is made once and redrawn
// afterwards.
void QueltZone::OnBlock() {
  region_ = ZoneRegion(block().shape);
  ZoneState::Read(*this);
  if (!*drawing_) *drawing_ = Make<ZoneDrawing>(*this);
  (*drawing_)->Redraw();
  if (auto* traits = node().Get<QueltElementTraits>()) traits->Wear();
  (*Changed)();
}

void QueltZone::OnShown() { (*Changed)(); }

void QueltZone::OnHidden() { (*Changed)(); }

void QueltZone::OnLateFrame() {
  if (*drawing_) (*drawing_)->Update();
}

void QueltZone::OnDestroy() { *drawing_ = nullptr; }

// ---- where it is

// An area on the floor stays level, however its element is tilted.
Quaternion QueltZone::Turn() const {
  const Quaternion turn = node().rotation();
  return block().shape.kind == ZoneShape::Floor ? Quaternion::Around(Up, turn.ToEuler().y) : turn;
}

// Both ends are seen from one `Standing`, so the turn is worked out once.
bool QueltZone::Crossed(Vector3 from, Vector3 to) const {
  const Standing now = Now();
  return region_.Crossed(now.Seen(from), now.Seen(to));
}

Vector3 QueltZone::NearestOutside(Vector3 place, float margin) const {
  return Place(region_.NearestOutside(Now().Seen(place), margin));
}

// Measures to the outline at floor height: 3 m beside it and 4 m above its floor gives 5. Over the
// outline the height alone counts, and below the floor counts like above.
float QueltZone::AwayFrom(Vector3 place) const {
  const Vector3 seen = Now().Seen(place);
  const Vector2 above{seen.x, seen.z};
  const bool over = Polygon::Contains(region_.outline(), above);
  const float beside = over ? 0 : (Polygon::Nearest(region_.outline(), above).point - above).Length();
  return std::hypot(beside, seen.y);
}

Bounds QueltZone::WorldBounds() const {
  Bounds bounds;
  // The node's own place goes in first, so a zone without an outline still has bounds around it.
  bounds.Add(node().position());
  for (Vector2 corner : region_.outline()) {
    for (const float height : {0.0f, Height()}) bounds.Add(Place({corner.x, height, corner.y}));
  }
  return bounds;
}

// ---- for its makers

Color QueltZone::Colour() const {
  return block().effects.keepOut.on ? Closed : CreatorMarkers::Theme(UI::ColorRole::Accent, Usual);
}

std::string QueltZone::SizeWords() const {
  const ZoneShape& shape = block().shape;
  const auto number = [](float metres) { return UI::QueltNumbers::Say(metres, "0.#"); };
  if (shape.kind == ZoneShape::Cylinder)
    return UI::QueltLoc::Get("zones.size.cylinder", {number(shape.radius), number(shape.height)});
  if (shape.kind == ZoneShape::Sphere) return UI::QueltLoc::Get("zones.size.sphere", {number(shape.radius)});
  if (shape.kind == ZoneShape::Floor)
    return UI::QueltLoc::Get("zones.size.floor",
                             {Numbers::RoundToInt(Area()), static_cast<int>(shape.Corners().size())});
  const Vector3 size = shape.BoxSize();
  return UI::QueltLoc::Get("zones.size.box", {number(size.x), number(size.z), number(size.y)});
}

void QueltZone::SelectAndFrame() {
  (*CreatorEdit::choose)(element(), false);
  // Outside editing the zone is chosen, but the camera stays where it is.
  if (!QueltEditPresenter::IsEditing()) return;
  Bounds framed = WorldBounds();
  framed.min = framed.min - One * 0.75f;
  framed.max += One * 0.75f;
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  QueltEditPresenter::Instance->CameraDriver().Focus(framed, me ? &me->node() : nullptr);
}

}  // namespace Quelt::Creator
