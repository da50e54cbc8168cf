/*
 * Answers what was pressed in this frame, from the keyboard first and, in a headset, from the
 * controllers too. Actions for controller buttons are made when first asked for and then kept. The
 * left stick is remembered for two frames, so that a push counts once and not for as long as it is
 * held. The second class finds the wearer's hands, tells which is nearer to a box, and makes a
 * controller buzz.
 */
#include "app/people/moving/QueltInput.h"

#include "app/interface/screen/DeviceManager.h"
#include "base/BoxDistance.h"
#include "base/PerRun.h"
#include "engine/headset/Headset.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/input/Input.h"
#include "engine/input/Keyboard.h"

namespace {

// In the order of QueltControllerButton, whose value is the index here: a new button needs its
// name at the same place.
constexpr std::string_view Controls[] = {"{TriggerButton}",   "{GripButton}",         "{PrimaryButton}",
                                         "{SecondaryButton}", "{Primary2DAxisClick}", "{MenuButton}"};

struct Buttons {
  // The first index is a QueltHand: left, right, either.
  Own<InputAction> all[3][std::size(Controls)];
};
PerRun<Buttons> buttons;

// The stick as it is, and as it was in the frame before.
struct Stick : Object {
  Vector2 now, before;
  Stick() { Input::afterUpdate().Listen(this, &Stick::Look); }
  void Look() { before = std::exchange(now, Controller::Of(Hand::Left).stick); }
};
PerRun<Own<Stick>> stick;

// With no function set, nothing uses the buttons.
bool Uses() { return *QueltInput::PrimaryUses && (*QueltInput::PrimaryUses)(); }

constexpr Vector2 North{0, 1}, South{0, -1}, West{-1, 0}, East{1, 0};

}  // namespace

InputAction& QueltInput::Button(QueltHand hand, QueltControllerButton button) {
  auto part = static_cast<size_t>(button);
  Own<InputAction>& action = buttons->all[static_cast<size_t>(hand)][part];
  // For Either both hands are bound to one action. Left and Grip alone give
  // "<XRController>{LeftHand}/{GripButton}".
  if (!action) {
    action = Make<InputAction>("Quelt controller button");
    for (auto [side, usage] : {std::pair{QueltHand::Left, "{LeftHand}"}, {QueltHand::Right, "{RightHand}"}}) {
      if (hand == side || hand == QueltHand::Either) {
        action->Bind("<XRController>" + std::string(usage) + "/" + std::string(Controls[part]));
      }
    }
    action->Enable();
  }
  return *action;
}

bool QueltInput::ControllerPressed(QueltHand hand, QueltControllerButton button) {
  // The device is asked first, so without a headset no action is made at all.
  return DeviceManager::IsHeadset() && Button(hand, button).WentDown();
}

bool QueltInput::ControllerHeld(QueltHand hand, QueltControllerButton button) {
  return DeviceManager::IsHeadset() && Button(hand, button).Pressed();
}

bool QueltInput::StickPushed(Vector2 direction) {
  // Listening starts with the first question, and the stick counts as resting until the next input
  // update.
  if (!*stick) stick = Make<Stick>();
  auto towards = [direction](Vector2 push) { return push.x * direction.x + push.y * direction.y; };
  // Measures how far the stick goes along the direction. From (0.4, 0.6) to (0.5, 0.8) it passes
  // 0.7 towards north, which counts once; it must fall below 0.7 before it counts again.
  return towards((*stick)->now) >= StickPush && towards((*stick)->before) < StickPush;
}

bool QueltInput::KeyDown(Key key) {
  const bool prints = key >= Key::A && key <= Key::Z;
  // Relies on the letters following each other in Key: C is two after A and gives 'c'. For other
  // keys the value isn't used.
  const char letter = static_cast<char>('a' + static_cast<int>(key) - static_cast<int>(Key::A));
  if (prints ? Keyboard::WentDown({&letter, 1}, key) : Keyboard::WentDown(key)) return true;
  if (!DeviceManager::IsHeadset()) return false;
  using enum QueltControllerButton;
  switch (key) {
    // Space and F give way while a thing uses the primary buttons; E and R sit on the secondary
    // ones and don't.
    case Key::Space: return !Uses() && ControllerPressed(QueltHand::Right, Primary);
    case Key::E: return ControllerPressed(QueltHand::Right, Secondary);
    case Key::F: return !Uses() && ControllerPressed(QueltHand::Left, Primary);
    case Key::R: return ControllerPressed(QueltHand::Left, Secondary);
    case Key::W:
    case Key::Up: return StickPushed(North);
    case Key::S:
    case Key::Down: return StickPushed(South);
    case Key::A:
    case Key::Left: return StickPushed(West);
    case Key::D:
    case Key::Right: return StickPushed(East);
    default: return false;
  }
}

bool QueltInput::AnyKeyDown() {
  if (Keyboard::AnyWentDown()) return true;
  using enum QueltControllerButton;
  // The primary buttons count here also while a thing uses them.
  return DeviceManager::IsHeadset() &&
         (ControllerPressed(QueltHand::Either, Primary) || ControllerPressed(QueltHand::Either, Secondary) ||
          StickPushed(North) || StickPushed(South) || StickPushed(West) || StickPushed(East));
}

Node* QueltHandGrips::Hand(bool leftHand) {
  const HeadsetOrigin* wearer = HeadsetOrigin::Current.Get();
  return wearer ? (leftHand ? wearer->left : wearer->right).Get() : nullptr;
}

bool QueltHandGrips::Near(const Bounds& area, bool& leftHand, float reach) {
  bool near = false;
  for (bool left : {true, false}) {
    const Node* hand = Hand(left);
    if (!hand || !hand->shown()) continue;
    Vector3 place = hand->position();
    float distance = Distance(place, NearestIn(area, place));
    if (distance > reach) continue;
    // The reach shrinks to the hand just found, so the other must be at least as close: with the
    // left at 0.10 m, a right hand at 0.05 m wins and one at 0.11 m doesn't. If neither is near,
    // `leftHand` stays untouched.
    reach = distance;
    leftHand = left;
    near = true;
  }
  return near;
}

void QueltHandGrips::Buzz(bool leftHand, float strength, float seconds) {
  // Before `::` the name Hand means the engine's type, since functions such as Hand(bool) are
  // passed over there.
  Headset::Buzz(leftHand ? Hand::Left : Hand::Right, strength, seconds);
}
