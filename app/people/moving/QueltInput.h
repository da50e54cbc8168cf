#pragma once
#include "base/Math.h"
#include "base/PerRun.h"
#include "engine/input/Controllers.h"
#include "engine/input/InputAction.h"
#include "engine/input/Key.h"

class Node;

enum class QueltHand : int32_t { Left, Right, Either };
enum class QueltControllerButton : int32_t { Trigger, Grip, Primary, Secondary, StickClick, Menu };

// One question for every device: was this pressed in this frame? In a headset, keys are also answered by the
// controllers, so that what is written for a keyboard works there too.
class QueltInput {
 public:
  static constexpr float StickPush = 0.7f;
  static InputAction& Button(QueltHand hand, QueltControllerButton button);
  static bool ControllerPressed(QueltHand hand, QueltControllerButton button);  // never without a headset
  static bool ControllerHeld(QueltHand hand, QueltControllerButton button);
  static bool StickPushed(Vector2 direction);  // the left one, from the middle towards it
  static bool KeyDown(Key key);                // a letter: the key that prints it
  // Whether the primary buttons use a thing now: then they are no keys.
  static inline PerRun<bool (*)()> PrimaryUses;
  static bool AnyKeyDown();  // the mouse's don't count
};

// The hands of who wears a headset, and the grip of each.
class QueltHandGrips {
 public:
  static constexpr float Reach = 0.12f;  // metres
  static Node* Hand(bool leftHand);      // none without a headset
  // Whether a hand is this close to a box, and which: the closer one.
  static bool Near(const Bounds& area, bool& leftHand, float reach = Reach);
  static bool Pressed(bool leftHand) { return Grip(leftHand).WentDown(); }
  static bool Held(bool leftHand) { return Grip(leftHand).Pressed(); }
  static void Buzz(bool leftHand, float strength, float seconds);

 private:
  static InputAction& Grip(bool leftHand) {
    return QueltInput::Button(leftHand ? QueltHand::Left : QueltHand::Right, QueltControllerButton::Grip);
  }
};
