#include "app/making/toolbox/QueltSpawnLanding.h"

#include "app/making/toolbox/QueltSpawnSizing.h"
#include "engine/scene/Clock.h"

void QueltSpawnLanding::OnFrame() {
  auto* thing = node().Get<QueltEditTarget>();
  if (!arrived_) {
    arrived_ = EditPose::Of(node());
    until_ = Clock::RealTime() + ContentSeconds;
  }
  if (!thing || !thing->IsAlive() || !thing->HasAuthority() || Clock::RealTime() > until_) return Destroy(*this);
  const std::optional<Bounds> box = QueltSpawnSizing::TryMeasure(&node());
  if (!box) return;  // there is nothing to see yet
  const float scale = target == 0 ? arrived_->Scale.x : target < 0 ? 1 : QueltSpawnSizing::Fit(*box, target);
  if (scale <= 0) return;
  EditPose pose = EditPose::Of(node());
  if (pose.Scale == arrived_->Scale) pose.Scale = One * scale;
  if (onFloor && pose.Position == arrived_->Position) pose.Position = Standing(*box, pose.Scale.x, pose.Rotation);
  thing->MoveTo(pose);
  Destroy(*this);
}

Vector3 QueltSpawnLanding::Standing(const Bounds& box, float scale, Quaternion turned) const {
  const Vector3 middle = turned * (box.center() * scale);
  float low = std::numeric_limits<float>::max();
  for (float x : {box.min.x, box.max.x}) {
    for (float y : {box.min.y, box.max.y}) {
      for (float z : {box.min.z, box.max.z}) low = std::min(low, (turned * (Vector3{x, y, z} * scale)).y);
    }
  }
  return {onFloor->x - middle.x, onFloor->y - low, onFloor->z - middle.z};
}
