/*
 * Takes a thing out of free physics on construction and gives it back on destruction, through its
 * network transform if it has one, otherwise through its body.
 */
#include "app/space/physics/MovedInStep.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/physics/QueltHull.h"
#include "engine/physics/Body.h"

MovedInStep::MovedInStep(Node& thing, bool personal)
    : thing_(thing), body_(thing.Get<Body>()), sync_(thing.Get<QueltNetworkTransform>()), personal_(personal) {
  if (!sync_) {
    if (!body_) return;
    wasKinematic_ = body_->kinematic();
    body_->SetKinematic(true);
    return;
  }
  sync_->PersonalPose = personal;
  sync_->MarkDisplaced();
  sync_->SetCarried(true);
  if (!personal) sync_->SetDriven(true);
}

MovedInStep::~MovedInStep() {
  // Must come before the body is released below, so that hollow colliders are off by the time it
  // can fall.
  if (thing_ && (sync_ ? sync_->FallsWhenFree() : body_ && !wasKinematic_)) QueltHull::BeforeFree(*thing_);
  if (!sync_) {
    if (body_ && !wasKinematic_) body_->SetKinematic(false);
    return;
  }
  sync_->SetCarried(false);
  if (!personal_) sync_->SetDriven(false);
}
