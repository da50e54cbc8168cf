#pragma once
#include "base/Math.h"

// Counts how often a hand swings to and fro, whatever the frame rate: each way from one turning point to the next
// counts once, if it is long enough.
class SwingCounter {
 public:
  static constexpr float MoveThreshold = 0.2f;  // metres
  void Begin(Vector3 place) { *this = {place, place, true}; }
  void End() { held_ = false; }
  bool held() const { return held_; }
  bool Swings(Vector3 place) {  // in each frame; true: one more
    if (Dot(place - last_, last_ - turned_) < 0) {
      turned_ = last_;
      counted_ = false;
    }
    last_ = place;
    if (counted_ || Distance(place, turned_) <= MoveThreshold) return false;
    return counted_ = true;
  }

  SwingCounter() = default;

 private:
  SwingCounter(Vector3 turned, Vector3 last, bool held) : turned_(turned), last_(last), held_(held) {}
  Vector3 turned_, last_;  // where the hand turned last, and where it was in the last frame
  bool held_ = false, counted_ = false;
};
