/*
 * Lets the highlighted stop of the selected path be dragged over the floor. TryPress claims the
 * pointer and remembers path and stop, Drag draws a line to the new place, and Release hands that
 * to Drop. Until then the path itself stays unchanged, so a cancelled drag has nothing to undo.
 */
#include "app/activity/paths/StopHandle.h"

#include "app/activity/paths/QueltPathDrawer.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/making/editing/EditWorldInput.h"
#include "app/making/editing/handles/PartInHand.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/DrawingTools.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

// While one draws, all stops can be dragged anyway.
bool IsOpen(const QueltPath& path) {
  return path.highlighted() >= 0 && QueltInspectorTabs::Shown() == QueltPath::Kind && !QueltPathDrawer::Active();
}

}  // namespace

void StopHandle::Boot() {
  Scenes::Kept().Add("StopHandle").Add<StopHandle>();
  Editing::PartInHand->Add([](const Node& thing) {
    const auto* path = thing.Get<QueltPath>();
    return path && IsOpen(*path);
  });
}

void StopHandle::Drop(QueltPath& path, size_t stop, Vector3 place) {
  // The path may have lost stops since the press.
  if (stop >= path.block().stops.size()) return;
  const StopDef& now = path.block().stops[stop];
  // A stop linked to a point moves the point itself, which keeps its facing. If the point isn't
  // found, the stop gets a place of its own.
  if (QueltPoint* point = now.Linked() ? QueltPoints::Get(*now.point) : nullptr)
    return (*CreatorEdit::move)(point->element(), place, point->Facing()).Forget();
  QueltRecords::Change(path, [&](PathBlock& block) {
    block.stops[stop].point.reset();  // it may have been deleted
    block.stops[stop].SetOwn(place);
  });
}

bool StopHandle::TryPress(Vector2 point, const Camera&) {
  RuntimeMadeObject* chosen = QueltInspectorTabs::Selected();
  auto* path = chosen ? chosen->node().Get<QueltPath>() : nullptr;
  if (!path || !IsOpen(*path)) return false;
  const auto under = DrawingTools::Under(point, path->StopPositions());
  // IsOpen has ruled out a negative index, so the cast is sound. A press on another stop isn't
  // claimed.
  if (!under || *under != static_cast<size_t>(path->highlighted())) return false;
  path_ = path;
  stop_ = *under;
  from_ = point;
  to_ = std::nullopt;
  return true;
}

void StopHandle::Drag(Vector2 point, const Camera&) {
  // The slop counts only until the first move; later the pointer may come back close to where it
  // started.
  if (!path_ || (!to_ && (point - from_).Length() < Editing::EditWorldInput::TapSlopPixels)) return;
  const std::vector<Vector3> stops = path_->StopPositions();
  const auto floor = DrawingTools::FloorUnder(point);
  // Off the floor, the last place found stays the target.
  if (!floor || stop_ >= stops.size()) return;
  to_ = floor;
  constexpr float AboveFloor = 0.05f;  // metres
  if (!way_) way_ = CreatorMarkers::Line(node(), CreatorMarkers::Theme(UI::ColorRole::Accent, {0, 1, 1, 1}), 0.05f);
  way_->SetPoints({stops[stop_] + Up * AboveFloor, *floor + Up * AboveFloor});
}

void StopHandle::Release(bool completed) {
  if (way_) way_->SetPoints({});
  const std::optional<Vector3> to = std::exchange(to_, std::nullopt);
  // A press without movement leaves no target and changes nothing.
  if (completed && path_ && to) Drop(*path_, stop_, *to);
  path_ = nullptr;
}

}  // namespace Quelt::Creator
