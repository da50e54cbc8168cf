#pragma once
#include "content/motions/Gait.h"
#include "engine/animation/BodyMotion.h"

// A body on its feet: it stands, turns, sets off, walks, runs and stops as its object moves over the floor. Each
// foot keeps its place in the world until it takes a step.
class Walker {
 public:
  GaitStyle style;
  // It goes as fast as its object really does; `wished` tells a walk from being carried: with 0, a body stands on
  // what moves it. While it stands it does what `stance` says, but for where its feet are.
  HumanPose Next(const Humanoid& body, const Footing& object, float wished, float delta,
                 const Posing* stance = nullptr);
  void Forget() { known_ = false; }  // it comes from somewhere else
  float speed() const { return speed_; }

 private:
  // On the floor, in metres.
  struct Spot {
    float x = 0, z = 0, heading = 0;
  };
  struct Foot {
    Spot spot;                  // in the world
    Spot from;                  // where its step began
    Posing::Foot off;           // how far it is from where the gait has it
    float step = -1;            // seconds into a step of its own; below 0: none
    float stepLength = 0;       // seconds
    float impatience = 0;       // how long it has stood badly
    float lift = 0, pitch = 0;  // as last shown
    bool planted = true;
  };
  Spot ToWorld(const Posing::Foot& foot, int side) const;
  Posing::Foot ToBody(Spot spot, int side) const;
  void Measure(const Footing& object, float wished, float delta);
  void SetOff(float wished);
  void Begin(const Posing& stand);
  void KeepFeet(Posing& posing, const Posing& stand, const Posing* stance, float delta);
  void WalkFeet(Posing& posing, const Posing& gait, float delta);

  const Humanoid* body_ = nullptr;
  Footing object_;
  bool known_ = false, walking_ = false;
  float size_ = 1, speed_ = 0, turning_ = 0;  // degrees a second to the left
  float course_ = 0;                          // where it goes, against where it looks
  Vector2 velocity_;
  float phase_ = 0, sinceChange_ = 10, idle_ = 0, turnShare_ = 0, still_ = 0;
  float walkShare_ = 0, shareBefore_ = 0;
  std::array<Foot, 2> feet_;
};
