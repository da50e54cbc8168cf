#pragma once
#include <array>

#include "rooms/RoomView.h"

// How somebody who walks is told to the others, 20 times a second while anything of it changes.
struct WalkPose {
  Vector3 position;
  float heading = 0;  // degrees
  float speed = 0;    // metres a second, as the legs show it
  bool grounded = true, falling = false;
  int32_t status = 0;  // what else the body does
  bool handUp = false;

  void Write(RoomList& to) const;
  static WalkPose Read(StreamReader& from);
  static WalkPose Between(const WalkPose& a, const WalkPose& b, float share);
  bool operator==(const WalkPose&) const = default;
};

// Shows somebody a moment late, so that they move evenly however their words arrive: later where the line is slow.
class WalkTrail {
 public:
  static constexpr double Delay = 0.1, MostDelay = 0.6;  // seconds
  // When it was said and when it is heard, in the time that all in the room share.
  void Add(double said, const WalkPose& pose, double heard);
  bool empty() const { return count_ == 0; }
  WalkPose At(double now);
  double shown() const { return shown_; }  // the moment that was last asked for, as it was said

 private:
  struct Step {
    double at = 0;
    WalkPose pose;
  };
  std::array<Step, 8> steps_;  // the youngest last
  size_t count_ = 0;
  double delay_ = Delay, needed_ = Delay, asked_ = 0, shown_ = 0;
};
