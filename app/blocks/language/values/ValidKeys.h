#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/input/Key.h"

// The keys and controller buttons that a script can wait for, by the names that blocks store: "Space", "Alpha1",
// "VRTriggerLeft".
class ValidKeys {
 public:
  enum class Button : int8_t { None, Trigger, Grip, Primary, Secondary, StickClick, Menu };
  enum class VRHand : int8_t { None, Left, Right, Either };

  static std::vector<std::string> Names();
  static ValidKeys Named(std::string_view name);  // in any case; any key for no or an unknown name
  bool IsAny() const { return key == Key::None && button == Button::None; }
  bool IsVR() const { return button != Button::None; }

  Key key = Key::None;
  Button button = Button::None;
  VRHand hand = VRHand::None;
};
