#pragma once
#include <functional>

#include "app/classroom/tours/CoachCard.h"
#include "base/Math.h"

class Box;

namespace Quelt::Tutorial {

// One thing that a tour lets people do: what the card says, where a light marks the place, which part of the interface
// it is about, and how one sees that it is done. Whatever isn't set does nothing.
struct TourStep {
  using Boxes = std::vector<Box*>;
  std::string line;  // its text is "tutorial." and this, and so is its voice
  std::string icon = "school";
  std::vector<KeyCap> keys = {};

  std::string beacon = {};  // an anchor of the island
  float beaconRadius = 0.9f;
  Vector3 beaconOffset = {};

  std::function<Boxes()> hud = {};    // to be pointed at
  std::function<Boxes()> allow = {};  // usable all the same
  std::function<Boxes()> avoid = {};  // never under the card
  CoachPlacement where = CoachPlacement::Top;
  bool guard = false;  // only what is pointed at or allowed can be used
  std::function<bool()> guardIf = {};

  std::function<bool()> done = {}, skipIf = {};
  bool afterVoice = false;  // it is over once it was said
  bool walking = false;     // one goes somewhere
  std::function<void()> enter = {}, exit = {}, onSkip = {};
  std::function<void(float)> tick = {};  // each frame, with its seconds
  std::vector<std::string> tiles = {};   // of the menu on the wrist, that can be used
};

}  // namespace Quelt::Tutorial
