#pragma once
#include "engine/headset/Headset.h"

// A headset without one: who holds it moves its head and hands and presses its buttons. It is worn by someone of
// 1.6 metres up to the eyes, hands before the chest.
class SimulatedHeadset final : public HeadsetDevice {
 public:
  SimulatedHeadset();

  HeadsetReport now;
  Controller& hand(Hand hand) { return now.hands[static_cast<int>(hand)]; }
  void Point(Hand hand, Vector3 at);  // turns it towards a place in the room
  struct Pulse {
    float strength = 0, seconds = 0;
  } pulses[2];  // the last of each hand
  float foveation = 0;
  void ShowEyes(int width, int height);  // from now on each eye gets a picture of this size; 0: none
  const Own<RenderTarget>& picture(int eye) const { return eyes_[static_cast<size_t>(eye)].target; }
  static constexpr float BetweenEyes = 0.063f;  // metres

  HeadsetReport Report() override { return now; }
  void Buzz(Hand hand, float strength, float seconds) override { pulses[static_cast<int>(hand)] = {strength, seconds}; }
  void SetFoveation(float level, bool followsGaze) override { foveation = level; }

  std::span<const HeadsetEye> Eyes() override;

  // For a flat screen, each frame: the mouse points the right hand, its left button is the trigger, its right one
  // held down turns the head, its wheel scrolls. Keys are the rest; `typing`: they write just now. While the right hand
  // grips, it reaches for what is near enough, and the wheel turns its wrist.
  //   W A S D: left stick; with Shift, steps in one's own room     Left, Right, Up: right stick
  //   Q, E: grips    Z: left trigger    F, X: left buttons    R or Space, C: right buttons    Tab: menu
  //   T: looks at the left wrist
  void PlayWithMouseAndKeys(bool typing = false);

 private:
  Vector2 look_;      // degrees to the right and upwards
  float aimsAt_ = 5;  // metres to what the mouse is on
  float reach_ = 0;   // metres by which the right hand is stretched out
  float wrist_ = 0;   // degrees by which it is turned over
  std::vector<HeadsetEye> eyes_;
};
