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

  HeadsetReport Report() override { return now; }
  void Buzz(Hand hand, float strength, float seconds) override { pulses[static_cast<int>(hand)] = {strength, seconds}; }
  void SetFoveation(float level, bool followsGaze) override { foveation = level; }

  // For a flat screen, each frame: the mouse points the right hand, its left button is the trigger, its right one
  // held down turns the head, its wheel is the right stick; W, A, S and D are the left stick, Q the left and E the
  // right grip, F and R the primary buttons, Tab the menu.
  void PlayWithMouseAndKeys();

 private:
  Vector2 look_;  // degrees to the right and upwards
};
