#include "app/network/poses/AuthoredPoseTracker.h"

namespace Quelt::Editing {

void AuthoredPoseTracker::Authored(const EditPose& pose) {
  displaced_ = false;
  rest_ = pose;
}

void AuthoredPoseTracker::Rest(const EditPose& live) {
  if (!displaced_) rest_ = live;
}

bool AuthoredPoseTracker::Displace(const EditPose& leaving) {
  if (std::exchange(displaced_, true)) return false;
  authored_ = leaving;
  return true;
}

bool AuthoredPoseTracker::Simulated(const EditPose& live, const TransformSyncPolicy& policy) {
  if (displaced_) return false;
  if (!rest_) rest_ = live;
  return policy.HasMoved(*rest_, live) && Displace(*rest_);
}

void AuthoredPoseTracker::Received(bool displaced, const EditPose& target) {
  if (displaced) {
    Displace(rest_.value_or(target));
  } else {
    Authored(target);
  }
}

// Once a thing was taken from where it belongs, no word of play brings it back: it may hang under something that moves.
void AuthoredPoseTracker::Played(bool displaced, const EditPose& target, const EditPose& home,
                                 const TransformSyncPolicy& policy) {
  if (displaced || policy.HasMoved(home, target)) {
    Displace(home);
  } else {
    Rest(home);
  }
}

void AuthoredPoseTracker::ReceivedFrozen(const EditPose& frozen) {
  authored_ = frozen;
  displaced_ = true;
}

}  // namespace Quelt::Editing
