/*
 * Turns paths such as "<Mouse>/leftButton" into small control records once, when they are bound,
 * so that the update of a frame reads devices without touching strings. UpdateAll walks the
 * enabled actions; each takes the strongest value among its bindings, compares it with what it had
 * in the frame before and tells its listeners. The devices' pictures for the frame must be ready
 * before that call, as values are read straight from them. Listeners run in the middle of the walk
 * and may change the list. Named maps stand apart from this: they own actions and find them by
 * name, but enable nothing.
 */
#include "engine/input/InputAction.h"

#include "base/PerRun.h"
#include "engine/input/Controllers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"

namespace {

// The list of enabled actions doesn't keep them alive: entries whose action has ended are dropped
// by UpdateAll. The maps do own theirs. std::less<> lets a string_view look up a map without
// building a string.
struct ActionState {
  std::vector<Ref<InputAction>> enabled;
  std::map<std::string, std::vector<Own<InputAction>>, std::less<>> maps;
};
PerRun<ActionState> actions;

// Kept as a plain number in Control::which and cast back in Read.
enum ControllerPart : uint8_t {
  TriggerButton,
  GripButton,
  PrimaryButton,
  SecondaryButton,
  StickClick,
  MenuButton,
  Trigger,
  Grip,
  Stick
};

// The names that a controller's parts go by. Some stand in braces.
constexpr struct {
  std::string_view name;
  ControllerPart part;
} Parts[] = {{"TriggerButton", TriggerButton},
             {"triggerPressed", TriggerButton},
             {"triggerButton", TriggerButton},
             {"GripButton", GripButton},
             {"gripPressed", GripButton},
             {"gripButton", GripButton},
             {"PrimaryButton", PrimaryButton},
             {"primaryButton", PrimaryButton},
             {"SecondaryButton", SecondaryButton},
             {"secondaryButton", SecondaryButton},
             {"Primary2DAxisClick", StickClick},
             {"thumbstickClicked", StickClick},
             {"MenuButton", MenuButton},
             {"menuButton", MenuButton},
             {"menu", MenuButton},
             {"Trigger", Trigger},
             {"trigger", Trigger},
             {"Grip", Grip},
             {"grip", Grip},
             {"Primary2DAxis", Stick},
             {"thumbstick", Stick}};

// Where a pull counts as a press: exactly 0.5 does. The same bound decides for whole actions and
// for modifiers.
constexpr float PressPoint = 0.5f;

}  // namespace

InputAction::InputAction(std::string name, Kind kind, std::string_view path) : name(std::move(name)), kind(kind) {
  if (!path.empty()) Bind(path);
}

InputAction& InputAction::Bind(std::string_view path) { return BindWith({}, path); }

// A binding is kept whole or not at all: if its modifier can't be read, the control isn't bound
// without it.
InputAction& InputAction::BindWith(std::string_view modifier, std::string_view path) {
  Binding binding{Find(path), modifier.empty() ? Control() : Find(modifier)};
  bool unreadable =
      binding.control.source == Control::None || (!modifier.empty() && binding.modifier.source == Control::None);
  if (unreadable) {
    Log::Warning("[Input] " + name + " can't be bound to \"" + std::string(path) + "\"");
  } else {
    bindings_.push_back(binding);
  }
  return *this;
}

// "<XRController>{LeftHand}/{TriggerButton}" splits into the device XRController, the usage
// {LeftHand}, which keeps its braces, and the control TriggerButton, which loses them. Whatever
// isn't recognised gives a control with the source None.
InputAction::Control InputAction::Find(std::string_view path) {
  size_t end = path.find('>'), slash = path.find('/');
  // A slash before the '>' must be refused here, or the length of the usage below would wrap
  // around.
  if (!path.starts_with('<') || end == path.npos || slash == path.npos || slash < end) return {};
  std::string_view device = path.substr(1, end - 1), usage = path.substr(end + 1, slash - end - 1);
  std::string_view control = path.substr(slash + 1);
  if (control.starts_with('{') && control.ends_with('}')) control = control.substr(1, control.size() - 2);
  if (device == "Keyboard") {
    // "ctrl" and its like mean the key on either side.
    constexpr std::pair<std::string_view, ::Key> both[] = {
        {"ctrl", ::Key::LeftControl}, {"shift", ::Key::LeftShift}, {"alt", ::Key::LeftAlt}, {"meta", ::Key::LeftMeta}};
    for (auto [name, left] : both) {
      // For keys, hands counts sides: 2 means this key or its right twin, 1 means this key alone.
      if (control == name) return {Control::Key, static_cast<uint8_t>(left), 2};
    }
    ::Key key = KeyNamed(control);
    return {key == ::Key::None ? Control::None : Control::Key, static_cast<uint8_t>(key), 1};
  }
  if (device == "Mouse") {
    if (control == "leftButton") return {Control::MouseButton, Mouse::Left};
    if (control == "rightButton") return {Control::MouseButton, Mouse::RightButton};
    if (control == "middleButton") return {Control::MouseButton, Mouse::Middle};
    if (control == "delta") return {Control::MouseMove};
    if (control == "scroll") return {Control::MouseScroll};
  }
  if (device == "XRController") {
    // A bit for each hand: no usage takes both (3), an unknown one gives 0 and matches no part.
    uint8_t hands = usage == "{LeftHand}" ? 1 : usage == "{RightHand}" ? 2 : usage.empty() ? 3 : 0;
    for (const auto& part : Parts) {
      if (hands && part.name == control) return {Control::Controller, part.part, hands};
    }
  }
  return {};
}

// Buttons and keys give 1 or 0 in x, so they compare by length with sticks and mouse movement.
Vector2 InputAction::Read(const Control& control) {
  auto pressed = [](bool held) { return Vector2{held ? 1.0f : 0.0f, 0}; };
  switch (control.source) {
    case Control::None: return {};
    case Control::Key: {
      auto key = static_cast<::Key>(control.which);
      auto struck = [](::Key one) { return Keyboard::Held(one) || Keyboard::WentDown(one); };  // also if let go at once
      // The right modifiers stand four after the left ones: left shift is 225, right shift 229.
      return pressed(struck(key) || (control.hands == 2 && struck(static_cast<::Key>(control.which + 4))));
    }
    case Control::MouseButton: {
      const Mouse* mouse = Mouse::Current();
      return pressed(mouse && (mouse->Held(control.which) || mouse->WentDown(control.which)));
    }
    case Control::MouseMove: return Mouse::Current() ? Mouse::Current()->movement() : Vector2{};
    case Control::MouseScroll: return Mouse::Current() ? Mouse::Current()->scroll() : Vector2{};
    case Control::Controller: break;
  }
  Vector2 most;
  for (Hand hand : {Hand::Left, Hand::Right}) {
    if (!(control.hands >> static_cast<int>(hand) & 1)) continue;
    const ::Controller& from = ::Controller::Of(hand);
    Vector2 value;
    switch (static_cast<ControllerPart>(control.which)) {
      case TriggerButton: value = pressed(from.trigger >= PressPoint); break;
      case GripButton: value = pressed(from.grip >= PressPoint); break;
      case PrimaryButton: value = pressed(from.primary); break;
      case SecondaryButton: value = pressed(from.secondary); break;
      case StickClick: value = pressed(from.stickClick); break;
      case MenuButton: value = pressed(from.menu); break;
      case Trigger: value = {from.trigger, 0}; break;
      case Grip: value = {from.grip, 0}; break;
      case Stick: value = from.stick; break;
    }
    // With both hands the stronger one counts; the left one wins a tie, being read first.
    if (value.Length() > most.Length()) most = value;
  }
  return most;
}

void InputAction::Enable() {
  // A second entry in the list would update the action twice in a frame, and the second pass would
  // clear wentDown_.
  if (enabled_) return;
  enabled_ = true;
  actions->enabled.push_back(this);
}

// Clears the state without telling anyone. A button still held when the action is enabled again
// therefore goes down anew.
void InputAction::Disable() {
  enabled_ = pressed_ = wentDown_ = false;
  amount_ = {};
  std::erase(actions->enabled, this);
}

void InputAction::Update() {
  Vector2 before = amount_;
  amount_ = {};
  for (const Binding& binding : bindings_) {
    if (binding.modifier.source != Control::None && Read(binding.modifier).Length() < PressPoint) continue;
    Vector2 value = Read(binding.control);
    if (value.Length() > amount_.Length()) amount_ = value;
  }
  bool pressed = amount_.Length() >= PressPoint;
  wentDown_ = pressed && !pressed_;
  pressed_ = pressed;
  // A value that reads 0, 0.3, 0.3, 0 in four frames tells once, at the first 0.3. This stays the
  // last step, so that what a listener changes, by Disable for instance, isn't overwritten.
  if (kind == Button ? wentDown_ : amount_ != before && amount_ != Vector2{}) performed();
}

void InputAction::UpdateAll() {
  ActionState& now = actions;
  std::erase_if(now.enabled, [](const Ref<InputAction>& action) { return !action; });
  // An index outlives the growth of the vector, where an iterator would not. An action enabled by
  // a handler joins at the end and still gets its update in this frame.
  for (size_t i = 0; i < now.enabled.size(); ++i) {  // handlers may enable and disable others
    InputAction* action = now.enabled[i].Get();
    // A handler that ran earlier in this walk may have ended it.
    if (!action) continue;
    // An owned action must outlast its own handler, which may let go of the last other owner.
    Own<InputAction> keep = action->owned() ? Own<InputAction>(action) : nullptr;
    action->Update();
  }
}

void InputActions::Add(std::string map, const Own<InputAction>& action) {
  actions->maps[std::move(map)].push_back(action);
}

// Names must match exactly, capitals included. Of two with the same name in a map, the one added
// first is found.
InputAction* InputActions::Find(std::string_view map, std::string_view name) {
  auto found = actions->maps.find(map);
  if (found == actions->maps.end()) return nullptr;
  for (const Own<InputAction>& action : found->second) {
    if (action->name == name) return action.Get();
  }
  return nullptr;
}
