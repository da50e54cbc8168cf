#pragma once
#include <optional>
#include <string_view>

#include "base/Only.h"
#include "engine/scene/Node.h"

// Decides once, as the first scene loads, whether the program runs as a desktop, a headset or a phone.
class DeviceManager final : public Component {
 public:
  enum device : int32_t { PC, VR, MOBILE, AUTO };
  static inline Only<DeviceManager> Instance;

  static inline device Ordered = AUTO;  // by the command line, for all starts

  device myDevice = Ordered;  // what is wanted, then what was decided
  device Requested = AUTO;
  bool Detected = false;
  bool IsSimulatedHeadset = false;  // headset mode on a flat screen

  // Code that runs before there is a manager behaves as on a desktop.
  static bool IsHeadset() { return Instance.Get() && Instance->myDevice == VR; }
  static bool IsMobile() { return Instance.Get() && Instance->myDevice == MOBILE; }
  static bool IsDesktop() { return !IsHeadset() && !IsMobile(); }
  static bool IsXrRunning();
  static device Detect();
  static std::optional<device> Parse(std::string_view text);
  static std::string PlayAsKey();

  void OnCreate() override;
};
