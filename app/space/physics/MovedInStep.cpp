#include "app/space/physics/MovedInStep.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/physics/QueltHull.h"
#include "engine/physics/Body.h"

MovedInStep::MovedInStep(Node& thing, bool personal)
    : thing_(thing), body_(thing.Get<Body>()), sync_(thing.Get<QueltNetworkTransform>()), personal_(personal) {
  if (body_) {
    wasKinematic_ = body_->kinematic();
    body_->SetKinematic(true);
  }
  if (!sync_) return;
  sync_->PersonalPose = personal;
  sync_->MarkDisplaced();
  if (!personal) sync_->SetDriven(true);
}

MovedInStep::~MovedInStep() {
  if (thing_ && body_ && !wasKinematic_) {
    QueltHull::BeforeFree(*thing_);
    body_->SetKinematic(false);
  }
  if (sync_ && !personal_) sync_->SetDriven(false);
}
