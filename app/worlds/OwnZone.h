#pragma once
#include "engine/scene/Node.h"

// An area around its node that notices the person who plays here, on whatever device, and nobody else.
class OwnZone final : public Component {
 public:
  float reach = 1;  // metres along the ground
  Event<> Entered, Left;
  bool Inside() const { return inside_; }
  void OnFrame() override;
  void OnDisable() override;

 private:
  bool inside_ = false;
};
