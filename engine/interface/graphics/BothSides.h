#pragma once
#include "engine/scene/Node.h"

// On a canvas in the world: as long as it is enabled, people behind it see it too, and not mirrored.
class BothSides final : public Component {
 public:
  float depth = 0;  // metres from its front to where it is seen from behind
};
