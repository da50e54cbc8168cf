/*
 * Writes poses to one held target between Begin and End, as long as it can be written. What was
 * last offered is kept apart from what was last written, so that End can try once more when
 * ownership comes late. Begin ends an earlier drag first, and both End and Cancel let go of the
 * target.
 */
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
  // With all of them alike, an End without any Apply offers the pose at which it began.
  Grabbed = written_ = offered_ = target->Pose();
  Home = belongs_ = offeredHome_ = EditTransformStep::Home(*target);
  SetHeld(*target, true);
}

bool EditTransformWriter::Apply(const EditPose& pose, const EditPose& home) {
  if (!dragging_ || !IEditTarget::Lives(target_)) return false;
  const auto clamp = [](const EditPose& one) {
    return EditPose{EditTransformBounds::ClampPosition(one.Position), one.Rotation,
                    EditTransformBounds::ClampScale(one.Scale)};
  };
  // Kept before the test of ownership, or a refused pose would be lost to End.
  offered_ = clamp(pose);
  offeredHome_ = clamp(home);
  if (!Owns()) return false;
  target_->MoveInPlay(offered_, offeredHome_);
  written_ = target_->Pose();  // a locked one stays where it is
  belongs_ = EditTransformStep::Home(*target_);
  return true;
}

bool EditTransformWriter::Owns() {
  if (!target_ || target_->CanWrite()) return true;
  // Apply may come often while one waits; this tells it once for each Begin.
  if (!std::exchange(warned_, true))
    EditLog::Info(EditLogChannel::Net, "Waiting for ownership of " + target_->Id() + " before it can be moved.");
  return false;
}

void EditTransformWriter::End() {
  if (!dragging_) return;
  // Has to come before Cancel, after which Apply refuses everything.
  Apply(offered_, offeredHome_);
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
