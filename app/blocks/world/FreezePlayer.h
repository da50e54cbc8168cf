#pragma once

// Whether scripts hold the player of this device still.
class FreezePlayer {
 public:
  static bool Frozen();
  static void Set(bool freeze);
};
