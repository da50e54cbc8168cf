#pragma once
#include "engine/interface/canvas/PressedThing.h"

// What one sees where the mouse rests, or where a finger has tapped last. It may change without a press there, by what
// others do, or a while after it: a row moves up, a card comes.
class PointerRest {
 public:
  Vector2 at;        // pixels
  double since = 0;  // real time: what changes before is of the hand that came there, and of its wheel

  PointerRest() = default;
  PointerRest(Vector2 at, double since) : at(at), since(since) {}
  void Watch(bool atOnce = false);  // once in each frame
  double cameAt() const {
    return cameAt_;
  }  // real time since which something else can be pressed there; below 0: never
  const std::optional<PressedThing>& thing() const { return thing_; }

 private:
  double lookedAt_ = -1, cameAt_ = -1;
  int awayFor_ = 0;  // looks
  std::optional<PressedThing> thing_;
};
