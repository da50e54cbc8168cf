#pragma once
#include "engine/scene/Node.h"

// How people walk in a ready-made world, if they wear no headset.
class SDK_PlayerSetup final : public Component {
 public:
  float PcPlayerSpeed = 2.5f, PcPlayerShiftSpeed = 5;  // metres a second
  float jumpFroce = 4;                                 // metres high
  float gravityForce = 9.8f;                           // downwards
  void OnFrame() override;
};
