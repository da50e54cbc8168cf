/*
 * Keeps the stops of a path in step with its element when that is moved, turned or scaled.
 * BeforeMove stores the pose at the start, and OnLateFrame applies the difference once, after the
 * element is let go. Boot does the same for paths still in settings, with a plain shift.
 */
#include "app/activity/paths/StopsInHand.h"

#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/nodes/PlacesInSettings.h"

namespace Quelt::Creator {

namespace {

// The new position of a place that moves along with its thing.
Vector3 Along(Vector3 place, const StopsInHand::EditPose& from, const StopsInHand::EditPose& to) {
  // The place is taken into the old pose, scaled by axis and put into the new one: 1 m along x
  // from the origin, moved to 10 and doubled in size, ends at 12. An axis scaled to nearly nothing
  // is left alone, to avoid dividing by zero.
  Vector3 own = from.Rotation.Inverse() * (place - from.Position);
  for (int i = 0; i < 3; ++i) {
    if (std::abs(from.Scale[i]) > 0.0001f) own[i] *= to.Scale[i] / from.Scale[i];
  }
  return to.Position + to.Rotation * own;
}

}  // namespace

void StopsInHand::Boot() {
  PlacesInSettings::Shifting->Listen(Action<Json&, Vector3>([](Json& properties, Vector3 by) {
    const auto block = properties.find(QueltPath::Kind);
    if (block == properties.end()) return;
    Reading<PathBlock> path = Record::Read<PathBlock>(*block, Record::Blocks);
    if (!path) return;
    Move(*path, {}, {by, {}, One});
    *block = Record::ToTree(*path, Record::Blocks);
  }));
}

void StopsInHand::Move(PathBlock& path, const EditPose& from, const EditPose& to) {
  const float turned = to.Rotation.ToEuler().y - from.Rotation.ToEuler().y;
  for (StopDef& stop : path.stops) {
    // Stops without a place of their own stay where they are.
    if (stop.pos) stop.SetOwn(Along(stop.Own(), from, to));
    if (stop.FaceKind() != std::string_view(StopDef::FaceAngle)) continue;
    Json& angle = (*stop.face)[StopDef::FaceAngle];
    if (angle.is_number()) angle = WrapDegrees(angle.get<float>() + turned);
  }
}

void StopsInHand::BeforeMove() {
  // Repeated calls keep the first pose, so the whole move counts.
  if (!from_) from_ = EditPose::Of(node());
}

void StopsInHand::OnLateFrame() {
  const auto* pose = node().Get<QueltNetworkTransform>();
  auto* path = node().Get<QueltPath>();
  if (!from_ || !path || (pose && pose->IsHeld())) return;
  const EditPose from = *std::exchange(from_, std::nullopt), to = EditPose::Of(node());
  QueltRecords::Change(*path, [&](PathBlock& block) { Move(block, from, to); });
  path->FollowFirstStop();  // where that is at a point, the element goes back to it
}

}  // namespace Quelt::Creator
