#pragma once
#include "base/Math.h"
#include "engine/scene/Component.h"

// One sees through one's own body while it stands before what one reads, or before who speaks. Only who stands still
// does: on the way, one sees oneself whole.
class ThroughOneself final : public Component {
 public:
  void OnLateFrame() override;

 private:
  Vector3 stoodAt_, looked_;  // when they last moved clearly
  double movedAt_ = 0, nextLook_ = 0;
};
