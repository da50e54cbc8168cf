#include "app/making/toolbox/QueltSpawnLanding.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/EditSnapPolicy.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/toolbox/QueltSpawnSizing.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Editing;
using Quelt::UI::QueltToasts, Quelt::UI::ToastKind;

void QueltSpawnLanding::OnCreate() {
  if (auto* element = node().Get<RuntimeMadeObject>())
    element->ContentBuilt.Listen(this, [this] { built_ = Clock::RealTime(); });
}

void QueltSpawnLanding::TakeAway() {
  auto& element = *node().Get<RuntimeMadeObject>();
  CacheSystem* files = CacheSystem::Instance.Get();
  const bool told = files && ElementKind::Named(element.mytype).isModel && files->doesModelExist(element.spawnedLink);
  if (!told) QueltToasts::ShowKeyWith("toolbox.gone", ToastKind::Warning, {element.myName});
  const QueltEditRecorder::Quietly nothingToUndo;
  element.OnClickDelete();
}

void QueltSpawnLanding::OnFrame() {
  auto* thing = node().Get<QueltEditTarget>();
  if (!arrived_) {
    arrived_ = EditPose::Of(node());
    until_ = Clock::RealTime() + ContentSeconds;
  }
  if (!thing || !thing->IsAlive() || !thing->HasAuthority() || Clock::RealTime() > until_) return Destroy(*this);
  const std::optional<Bounds> box = QueltSpawnSizing::TryMeasure(&node());
  if (!box) {
    if (built_ && Clock::RealTime() > *built_ + ShownSeconds) TakeAway();
    return;
  }
  const float scale = target == 0 ? arrived_->Scale.x : target < 0 ? 1 : QueltSpawnSizing::Fit(*box, target);
  if (scale <= 0) return;
  EditPose pose = EditPose::Of(node());
  if (pose.Scale == arrived_->Scale) pose.Scale = One * scale;
  if (pose.Position == arrived_->Position) {
    if (onFloor)
      Rest(pose, {box->min * pose.Scale.x, box->max * pose.Scale.x}, *onFloor, outwards);
    else if (settles)
      Settle(pose, *box);
  }
  thing->MoveTo(pose);
  Destroy(*this);
}

void QueltSpawnLanding::Settle(EditPose& pose, const Bounds& box) const {
  const Node* eye = QueltViewer::Eye();
  const Bounds large{box.min * pose.Scale.x, box.max * pose.Scale.x};
  const auto at =
      EditSnapPolicy::Settle(pose.Position, pose.Rotation, large, &node(), 0, eye ? eye->forward() : Vector3{});
  pose.Position = at.Position;
  pose.Rotation = at.Rotation;
}

void QueltSpawnLanding::Rest(EditPose& pose, const Bounds& box, Vector3 point, Vector3 outwards) {
  pose.Rotation = EditSnapPolicy::Align(pose.Rotation, outwards, box.size());
  const Vector3 middle = pose.Rotation * box.center();
  const float away = EditSnapPolicy::Drop(pose.Rotation, box, outwards) + Dot(middle, outwards);
  pose.Position = point + outwards * away - middle;
}
