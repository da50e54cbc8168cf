#pragma once
#include "engine/interface/canvas/HitTester.h"

namespace Quelt::Editing {

// Marks what lies over the world, and everything under it, even where it is no control.
class EditUiBlocker final : public Component {};

// Whether the pointer is over the interface.
class EditPointerOverUi {
 public:
  static bool Chrome(Vector2 point);   // over something that swallows a press meant for the world
  static bool Scrolls(Vector2 point);  // over something that the wheel scrolls
  // On the screen, and beside all panels. Takes a place as `Camera::ToScreen` tells it: none shows behind the camera.
  static bool ShowsWorld(Vector3 point);
  static bool Surface(Node& hit);  // can be seen there, and does not stand in the world

 private:
  static bool Any(Vector2 point, bool wantsScroll);
};

// Whether keys go into a text field.
class EditTypingFocus {
 public:
  static bool Active();
  static void Release();
};

// Whether the mouse points or turns the view.
class PointerModePolicy {
 public:
  struct PointerModeInput {
    bool TogglePressed = false, EscapePressed = false, WorldPressed = false, IsTyping = false, IsEditing = false,
         PointerHeld = false;
    bool Claimed() const { return IsEditing || PointerHeld; }
  };
  static bool Next(bool isFree, const PointerModeInput& input);  // true: it points
};

}  // namespace Quelt::Editing
