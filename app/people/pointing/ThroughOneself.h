#pragma once
#include "engine/scene/Component.h"

// One sees through one's own body while it stands before what one reads, or before who speaks. Only who stands still
// does: on the way, one sees oneself whole.
class ThroughOneself final : public Component {
 public:
  void OnLateFrame() override;

 private:
  double nextLook_ = 0;
};
