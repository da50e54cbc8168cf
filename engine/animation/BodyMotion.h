#pragma once
#include <functional>
#include <memory>

#include "engine/animation/Humanoid.h"

class Animator;

// The place in the world of the object that a body belongs to.
struct Footing {
  Vector3 place;
  float heading = 0;  // degrees, to the right
  float scale = 1;
};

// Moves a body while an animator is in one state. All who play it share it; what it must remember of one of them is its
// Memory.
class BodyMotion : public Object {
 public:
  struct Moment {
    float time = 0, delta = 0;  // seconds, of the motion
    const Humanoid& body;
    const Animator& animator;
    Footing object;
  };
  struct Memory {
    virtual ~Memory() = default;
  };

  std::string name;
  float length = 0;      // 0: has no end
  bool repeats = false;  // at its end it begins again, otherwise it holds

  virtual std::unique_ptr<Memory> Begin(const Animator& animator) const { return nullptr; }
  virtual float Length(const Memory* memory) const { return length; }
  virtual HumanPose At(const Moment& moment, Memory* memory) const = 0;

  // From a function of time.
  using Function = std::function<HumanPose(float time, const Humanoid& body)>;
  static Own<BodyMotion> Make(std::string name, float length, bool repeats, Function pose);
};
