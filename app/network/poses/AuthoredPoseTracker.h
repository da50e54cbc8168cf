#pragma once
#include "app/network/poses/EditPose.h"

namespace Quelt::Editing {

// Keeps apart where a thing belongs and where play has taken it.
class AuthoredPoseTracker {
 public:
  bool IsDisplaced() const { return displaced_; }
  const EditPose& Frozen() const { return authored_; }  // where it belongs while it is displaced
  EditPose Resolve(const EditPose& live) const { return displaced_ ? authored_ : live; }

  void Authored(const EditPose& pose);  // a maker has put it there
  void Rest(const EditPose& live);      // it stands there untouched
  // Play is about to move it from there. False when it is away already.
  bool Displace(const EditPose& leaving);
  // Physics has moved it there. True when that takes it away from where it belongs.
  bool Simulated(const EditPose& live, const TransformSyncPolicy& policy);

  // Takes the pose that the owner sent.
  void Received(bool displaced, const EditPose& target);
  void ReceivedFrozen(const EditPose& frozen);
  // The same from an owner who may only play: it still belongs `home`.
  void Played(bool displaced, const EditPose& target, const EditPose& home, const TransformSyncPolicy& policy);

 private:
  EditPose authored_;
  std::optional<EditPose> rest_;
  bool displaced_ = false;
};

}  // namespace Quelt::Editing
