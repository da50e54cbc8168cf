#pragma once
#include "engine/scene/Node.h"

class Body;
class QueltNetworkTransform;

// As long as one lives, play moves a thing on every device by itself: it doesn't fall, nobody says where it is, and its
// makers' place for it stays known. Personal: only the player here sees it move.
class MovedInStep {
 public:
  MovedInStep(Node& thing, bool personal);
  MovedInStep(const MovedInStep&) = delete;
  ~MovedInStep();
  bool personal() const { return personal_; }

 private:
  Ref<Node> thing_;
  Ref<Body> body_;
  Ref<QueltNetworkTransform> sync_;
  bool wasKinematic_ = true, personal_;
};
