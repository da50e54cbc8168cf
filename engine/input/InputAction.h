#pragma once
#include "base/Event.h"
#include "base/Math.h"

// Something the user can do, whatever device does it: `InputAction("Use", InputAction::Button, "<Keyboard>/e")`.
// Paths name a device and one of its controls: "<XRController>{LeftHand}/{TriggerButton}", "<Mouse>/leftButton".
// Each binding that can't be read stays silent; the log names it once.
class InputAction final : public Object {
 public:
  enum Kind : uint8_t { Button, Value };
  explicit InputAction(std::string name, Kind kind = Button, std::string_view path = {});
  InputAction(const InputAction&) = delete;
  const std::string name;
  const Kind kind;

  InputAction& Bind(std::string_view path);
  InputAction& BindWith(std::string_view modifier, std::string_view path);  // only while the modifier is held

  // Silent until it is enabled; ends with its last owner.
  void Enable();
  void Disable();
  bool enabled() const { return enabled_; }

  bool Pressed() const { return pressed_; }          // held now
  bool WentDown() const { return wentDown_; }        // in this frame
  float Amount() const { return amount_.Length(); }  // 0 to 1 for buttons and triggers
  Vector2 Axis() const { return amount_; }

  // A button: pressed. A value: changed, and not back at rest. Told within the input update.
  Event<> performed;

  static void UpdateAll();

 private:
  // The control to which a path leads.
  struct Control {
    enum Source : uint8_t { None, Key, MouseButton, MouseMove, MouseScroll, Controller } source = None;
    uint8_t which = 0, hands = 0;
  };
  struct Binding {
    Control control, modifier;
  };
  static Control Find(std::string_view path);
  static Vector2 Read(const Control& control);
  void Update();

  std::vector<Binding> bindings_;
  Vector2 amount_;
  bool enabled_ = false, pressed_ = false, wentDown_ = false;
};

// Actions by the name of their map and their own, for those who only know these.
namespace InputActions {

void Add(std::string map, const Own<InputAction>& action);
InputAction* Find(std::string_view map, std::string_view action);  // none if missing

}  // namespace InputActions
