#pragma once
#include "base/Event.h"
#include "base/PerRun.h"

// How much motion people bear in a headset, as they set it themselves. It lasts on this device.
class QueltComfort {
 public:
  static constexpr const char *SnapKey = "QUELT.VR.SnapAngle", *BlinkKey = "QUELT.VR.TeleportBlink",
                              *VignetteKey = "QUELT.VR.Vignette", *WallFadeKey = "QUELT.VR.WallFade",
                              *SeatedKey = "QUELT.VR.Seated";

  static float SnapAngle();  // degrees of a turn: 30 or 45
  static void SetSnapAngle(float degrees);
  static bool TeleportBlink() { return Is(BlinkKey, true); }  // dark for a moment instead of a jump
  static void SetTeleportBlink(bool on) { Set(BlinkKey, on); }
  static bool Vignette() { return Is(VignetteKey, false); }  // the rim darkens while they move
  static void SetVignette(bool on) { Set(VignetteKey, on); }
  static bool WallFade() { return Is(WallFadeKey, true); }  // dark with the head in a wall
  static void SetWallFade(bool on) { Set(WallFadeKey, on); }
  static bool Seated() { return Is(SeatedKey, false); }  // they play on a chair
  static void SetSeated(bool on) { Set(SeatedKey, on); }

  // Call this after changing a setting.
  static inline PerRun<Event<>> Changed;
  static void RaiseChanged() { Changed.Get()(); }

 private:
  static bool Is(const char* key, bool usual);
  static void Set(const char* key, bool on);
};
