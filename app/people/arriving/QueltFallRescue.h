#pragma once
#include "engine/scene/Node.h"

class PlayerMovement;

// Brings back to where they came in who plays here, if they have been falling for long: off the edge of a world, or
// through a floor.
class QueltFallRescue final : public Component {
 public:
  static constexpr float FallSeconds = 5, FallingSpeed = 1;  // metres a second
  void OnStart() override;
  void OnLateFrame() override;

 private:
  bool InTheAir() const;
  void BackToStart();
  Ref<PlayerMovement> walker_;
  std::optional<float> height_;  // in the frame before
  float falling_ = 0;            // seconds
};
