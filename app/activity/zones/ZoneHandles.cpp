/*
 * Shows handles on the selected zone and turns a pull on one into a new size. OnLateFrame follows
 * the selection, builds the marks anew when the zone or its shape has changed, and places them.
 * TryPress fills held_ with the shape as it was, Drag works out a trial shape for the label only,
 * and Release hands the final one to Keep. While held_ is set nothing is rebuilt, so its index
 * goes on fitting handles_. Keep may run over many frames: it waits for the right to write, then
 * records size and position together.
 */
#include "app/activity/zones/ZoneHandles.h"

#include "app/activity/zones/ZoneFloorDrawer.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/handles/AxisPull.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/DrawingTools.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

// LeastSize and Highest hold for radii too, so a sphere cannot be pulled below 0.6 metres across.
// WidestZone limits only the width and depth of a box.
constexpr float LeastSize = 0.3f, WidestZone = 200, Highest = 100, HandleHeight = 0.15f;  // metres
constexpr Color HandleLight{0.95f, 0.97f, 1, 0.95f}, Yellow{1, 0.92f, 0.016f, 1}, HandleAccent{0, 1, 1, 1};

}  // namespace

void ZoneHandles::Boot() { Scenes::Kept().Add("QueltZoneHandles").Add<ZoneHandles>(); }

void ZoneHandles::OnEnable() {
  Editing::EditPointerClaims::Add(this);
  UI::WordsInRoom::HandlesAsked->Listen(this, &ZoneHandles::TellPlaces);
}

void ZoneHandles::OnDisable() {
  Editing::EditPointerClaims::Remove(this);
  UI::WordsInRoom::HandlesAsked->Stop(this);
}

// ---- what they do

std::vector<ZoneHandles::Handle> ZoneHandles::HandlesOf(const ZoneShape& shape) {
  const Vector3 top = Up * shape.Height();
  // The sides of a drawn outline belong to ZoneFloorDrawer, so only the height can be pulled here.
  if (shape.kind == ZoneShape::Floor) return {{Handle::Height, top, Up}};
  const float r = shape.radius;
  if (shape.kind == ZoneShape::Sphere) return {{Handle::Radius, {r, r, 0}, Right}};
  if (shape.kind == ZoneShape::Cylinder)
    return {{Handle::Radius, {r, HandleHeight, 0}, Right}, {Handle::Height, top, Up}};
  const Vector3 half = shape.BoxSize() * 0.5f;
  return {{Handle::Width, {half.x, HandleHeight, 0}, Right},
          {Handle::Width, {-half.x, HandleHeight, 0}, -Right},
          {Handle::Depth, {0, HandleHeight, half.z}, Forward},
          {Handle::Depth, {0, HandleHeight, -half.z}, -Forward},
          {Handle::Height, top, Up}};
}

float ZoneHandles::Resize(ZoneShape& shape, const Handle& handle, float metres) {
  const auto grown = [&](float size, float most) {
    return std::clamp(ZoneShape::Round(size + metres), LeastSize, most);
  };
  if (handle.kind == Handle::Radius) {
    shape.radius = grown(shape.radius, Highest);
    return 0;
  }
  const bool box = shape.kind != ZoneShape::Cylinder && shape.kind != ZoneShape::Floor;
  if (handle.kind == Handle::Height && !box) {
    shape.height = grown(shape.height, Highest);
    return 0;
  }
  const int axis = handle.kind == Handle::Height ? 1 : handle.kind == Handle::Width ? 0 : 2;
  Vector3 size = shape.BoxSize();
  const float before = size[axis];
  size[axis] = grown(before, axis == 1 ? Highest : WidestZone);
  shape.SetBoxSize(size);
  return axis == 1 ? 0 : (size[axis] - before) / 2;
}

std::string ZoneHandles::Words(const ZoneShape& shape) {
  const auto number = [](float metres) { return UI::QueltNumbers::Say(metres, "0.##"); };
  if (shape.kind == ZoneShape::Cylinder)
    return UI::QueltLoc::Get("zones.size.cylinder", {number(shape.radius), number(shape.height)});
  if (shape.kind == ZoneShape::Sphere) return UI::QueltLoc::Get("zones.size.sphere", {number(shape.radius)});
  if (shape.kind == ZoneShape::Floor) return UI::QueltLoc::Get("zones.size.heightValue", {number(shape.height)});
  const Vector3 size = shape.BoxSize();
  return UI::QueltLoc::Get("zones.size.box", {number(size.x), number(size.z), number(size.y)});
}

// ---- where they stand

void ZoneHandles::OnLateFrame() {
  if (!EditMode::IsOn() && !zone_ && marks_.empty()) return;
  // No zone counts as selected while the drawer is at work or the markers are hidden, and Build
  // then clears the handles.
  const RuntimeMadeObject* selected =
      CreatorMarkers::Shown() && !ZoneFloorDrawer::Active() ? QueltInspectorTabs::Selected() : nullptr;
  QueltZone* zone = selected ? selected->node().Get<QueltZone>() : nullptr;
  // Comparing the written shape also catches a change of size on the same zone, whoever made it. A
  // pull in progress puts off rebuilding until its release.
  if (!held_ && (!(zone_ == zone) || (zone && shape_ != Record::Write(zone->block().shape)))) Build(zone);
  if (zone_) Place();
}

void ZoneHandles::Build(QueltZone* zone) {
  for (const Ref<Node>& mark : marks_) {
    if (mark) Destroy(*mark);
  }
  marks_.clear();
  handles_.clear();
  if (size_) Destroy(size_->node());
  zone_ = zone;
  if (!zone) return;
  shape_ = Record::Write(zone->block().shape);
  handles_ = HandlesOf(zone->block().shape);
  for (const Handle& handle : handles_) {
    Node& mark = node().AddChild("ZoneHandle");
    mark.Add<EditExcludeFromBounds>();
    CreatorMarkers::Part(mark, Mesh::Box(), {}, {}, One * 0.2f, HandleLight);
    CreatorMarkers::Part(mark, Mesh::Box(), {}, {}, One * 0.26f,
                         CreatorMarkers::Theme(UI::ColorRole::Accent, HandleAccent).WithAlpha(0.55f));
    if (handle.kind == Handle::Height)
      CreatorMarkers::Part(mark, Mesh::Box(), Up * 0.28f, {}, {0.05f, 0.3f, 0.05f},
                           CreatorMarkers::Theme(UI::ColorRole::Warning, Yellow));
    marks_.emplace_back(mark);
  }
  constexpr float Letters = 1.3f;
  size_ = CreatorMarkers::Label(node(), "", {}, Letters);
  auto& billboard = *size_->node().Above<CreatorBillboard>();
  billboard.letters = Letters / 10;
  billboard.ofMakers = true;
  size_->SetVisible(false);
}

void ZoneHandles::Place() {
  const Camera* view = Camera::Main();
  for (size_t i = 0; i < marks_.size(); ++i) {
    if (!marks_[i]) continue;
    Vector3 place = zone_->Place(handles_[i].place);
    // The pulled mark follows the pull itself, without limits, so it may go on past the size at
    // which the zone stops.
    if (held_ && held_->handle == i) place += held_->out * held_->metres;
    // Marks grow with distance so that far ones do not shrink away: size 1 at 8 metres, 0.6 up to
    // 4.8 and 3 from 24 on.
    const float size = view ? std::clamp(0.125f * Distance(view->node().position(), place), 0.6f, 3.0f) : 0.75f;
    marks_[i]->SetLocalPose(place, zone_->Turn(), One * size);
  }
}

void ZoneHandles::TellPlaces(std::vector<Rect>& places) {
  const Camera* view = Camera::Main();
  for (const Ref<Node>& mark : marks_) {
    const Vector3 at = mark && view ? view->ToScreen(mark->position()) : Vector3();
    if (at.z > 0) places.push_back({at.x - PickPixels, at.y - PickPixels, 2 * PickPixels, 2 * PickPixels});
  }
}

// ---- the pointer

float ZoneHandles::Pulled(Vector2 point, const Camera& view) const {
  return AlongAxis(view.Through(point), held_->place, held_->out, held_->from);
}

bool ZoneHandles::TryPress(Vector2 point, const Camera& view) {
  if (!zone_ || ZoneFloorDrawer::Active() || Editing::EditPointerOverUi::Chrome(point)) return false;
  std::vector<Vector3> places;
  for (const Handle& handle : handles_) places.push_back(zone_->Place(handle.place));
  const auto under = DrawingTools::Under(point, places, PickPixels);
  if (!under) return false;
  held_ = {.handle = *under,
           .place = places[*under],
           .out = zone_->Turn() * handles_[*under].out,
           .before = zone_->block().shape};
  // Pulled reads place and out from held_, so this can be set only now. Measuring from the grabbed
  // point keeps the handle from jumping at the first drag.
  held_->from = Pulled(point, view);
  return true;
}

void ZoneHandles::Drag(Vector2 point, const Camera& view) {
  if (!held_ || !zone_) return;
  held_->metres = Pulled(point, view) - held_->from;
  // Each drag starts again from the shape at the press, so neither rounding nor limits add up, and
  // the zone itself stays unchanged until release.
  ZoneShape shape = held_->before;
  Resize(shape, handles_[held_->handle], held_->metres);
  size_->SetText(Words(shape));
  size_->SetVisible(true);
  size_->node().parent()->SetPosition(held_->place + held_->out * held_->metres + Up * 0.6f);
}

void ZoneHandles::Release(bool completed) {
  // Emptied whatever follows, so that OnLateFrame may rebuild again.
  const std::optional<Held> held = std::exchange(held_, std::nullopt);
  if (size_) size_->SetVisible(false);
  // A pull under 2 centimetres counts as a mere click and writes nothing.
  if (!held || !completed || !zone_ || std::abs(held->metres) < LeastMove) return;
  ZoneShape shape = held->before;
  const float shift = Resize(shape, handles_[held->handle], held->metres);
  Keep(zone_, std::move(shape), zone_->node().position() + held->out * shift).Forget();
}

// Its size and where it stands are one thing to undo.
Task<> ZoneHandles::Keep(Ref<QueltZone> zone, ZoneShape shape, Vector3 place) {
  // The arguments are held by value, since this runs on after Release has returned.
  constexpr double Patience = 3, Told = 0.5;  // seconds
  Ref<QueltEditTarget> target(zone->node().Get<QueltEditTarget>());
  if (target) target->Claim();
  // Waits frame by frame until writing is allowed, for 3 seconds at most. The zone may go
  // meanwhile, hence the check after it.
  for (const double begun = Clock::RealTime(); target && !target->CanWrite() && Clock::RealTime() < begun + Patience;)
    co_await NextFrame();
  if (!zone || !target) co_return;
  if (!target->CanWrite()) co_return UI::QueltToasts::ShowKey("edit.authority.not_yours", UI::ToastKind::Warning);
  // Captured before any change; the empty last field is filled in at the end.
  QueltRecordStep step{
      zone->Id(), Ref<RuntimeMadeObject>(zone->element()), QueltObjectRecord::Capture(zone->element()), {}};
  {
    // Quietly covers only this block, which has no wait in it. The one step pushed below stands
    // for both changes.
    const QueltEditRecorder::Quietly quietly;
    QueltRecords::Change(*zone, [&](ZoneBlock& block) { block.shape = shape; });
    target->MoveTo({place, zone->node().rotation(), target->Pose().Scale});
  }
  QueltInspectorTabs::Rebuild(QueltZone::Kind);
  co_await Seconds(Told);
  if (!zone) co_return;
  step.after = QueltObjectRecord::Capture(zone->element());
  if (step.before && step.after) QueltEditRecorder::Push(Make<QueltRecordCommand>(std::vector{step}, true));
}

}  // namespace Quelt::Creator
