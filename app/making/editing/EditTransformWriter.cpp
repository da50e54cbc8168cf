#include "app/making/editing/EditTransformWriter.h"

#include "app/making/editing/EditHistory.h"
#include "app/making/editing/state/EditLog.h"
#include "app/network/poses/QueltNetworkTransform.h"

namespace Quelt::Editing {

void EditTransformWriter::Begin(IEditTarget* target) {
  End();
  if (!target || !target->IsAlive()) return;
  target_ = target;
  dragging_ = true;
  warned_ = false;
  Grabbed = written_ = offered_ = target->Pose();
  Home = EditTransformStep::Home(*target);
  SetHeld(*target, true);
}

bool EditTransformWriter::Apply(const EditPose& pose) {
  if (!dragging_ || !IEditTarget::Lives(target_)) return false;
  offered_ = {EditTransformBounds::ClampPosition(pose.Position), pose.Rotation,
              EditTransformBounds::ClampScale(pose.Scale)};
  if (!Owns()) return false;
  target_->MoveTo(offered_);
  written_ = target_->Pose();  // a locked one stays where it is
  return true;
}

bool EditTransformWriter::Owns() {
  if (!target_ || target_->CanWrite()) return true;
  if (!std::exchange(warned_, true))
    EditLog::Info(EditLogChannel::Net, "Waiting for ownership of " + target_->Id() + " before it can be moved.");
  return false;
}

void EditTransformWriter::End() {
  if (!dragging_) return;
  Apply(offered_);
  Cancel();
}

void EditTransformWriter::Cancel() {
  if (std::exchange(dragging_, false) && target_) SetHeld(*target_, false);
  target_ = nullptr;
}

void EditTransformWriter::SetHeld(IEditTarget& target, bool held) {
  if (auto* pose = target.node().Get<QueltNetworkTransform>()) pose->SetHeld(held);
}

}  // namespace Quelt::Editing
