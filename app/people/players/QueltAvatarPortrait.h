#pragma once
#include "base/Math.h"
#include "engine/device/RenderTarget.h"

class PlayerNetworkSetup;

// Takes a picture of somebody's face, as they stand there now.
class QueltAvatarPortrait {
 public:
  static constexpr uint8_t Layer = 23;  // nothing else may ever stand on it
  // None where they have no avatar that can be seen.
  static Own<RenderTarget> Take(const PlayerNetworkSetup* player, Color background, int size);
};
