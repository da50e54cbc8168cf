#pragma once
#include "app/making/editing/state/EditTarget.h"

namespace Quelt::Editing {

// Moves one thing at a time, for as long as a hand is on it, and only while it is ours.
class EditTransformWriter {
 public:
  void Begin(IEditTarget* target);  // ends what came before
  // False while it isn't ours: the pose is written at the end, if it is then. Where play has moved the thing, only what
  // changes counts for good; or it belongs `home`.
  bool Apply(const EditPose& pose) { return Apply(pose, Home == Grabbed ? pose : Home.WithChange(Grabbed, pose)); }
  bool Apply(const EditPose& pose, const EditPose& home);
  void End();
  void Cancel();  // leaves it where it is

  bool IsDragging() const { return dragging_; }
  bool HasAuthority() { return !dragging_ || Owns(); }
  IEditTarget* Target() const { return target_.Get(); }
  const EditPose& Written() const { return written_; }
  const EditPose& Belongs() const { return belongs_; }  // now
  EditPose Grabbed;                                     // where it was when writing began
  EditPose Home;                                        // and where it belonged
  // In somebody's hands: it doesn't fall, and nobody else gets it.
  static void SetHeld(IEditTarget& target, bool held);

 private:
  bool Owns();
  Ref<IEditTarget> target_;
  EditPose written_, belongs_, offered_, offeredHome_;
  bool dragging_ = false, warned_ = false;
};

}  // namespace Quelt::Editing
