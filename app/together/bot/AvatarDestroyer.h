#pragma once
#include "engine/scene/Node.h"

// Takes something along when its own node goes.
class AvatarDestroyer final : public Component {
 public:
  Ref<Node> totalAvatarObjects;
  void OnDestroy() override {
    if (totalAvatarObjects) Destroy(*totalAvatarObjects);
  }
};
