#pragma once
#include "base/data/Record.h"

// All that people have come to on the bowling lane.
struct BowlingState {
  static constexpr int Pins = 10, ThrowsPerFrame = 2, Shown = 6;

  int32_t frame = 0;               // how often the pins were stood up
  int32_t returns = 0;             // how often the ball was brought back
  std::vector<int> throws;         // the pins that each throw of this frame has felled
  std::vector<std::string> marks;  // of the last frames, the newest at the end: "X", "7 /", "5 3"
  FIELDS(frame, returns, throws, marks)

  void Bound();  // whoever wrote it
  int Down() const;
  void ThrowOver(int fallen);  // with so many pins down; after the last throw of a frame they are stood up
  void AllDown();              // for a while, though the ball may still be rolling

 private:
  void Count(int fallen);
  void StandUp();
};
