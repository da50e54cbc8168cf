#pragma once
#include <optional>

#include "base/Math.h"
#include "base/Random.h"
#include "base/data/Record.h"

namespace Quelt::Creator {

// How a thing stands: its place and angles in the world, and its own size.
struct AnimationTransform {
  struct Numbers {
    float x = 0, y = 0, z = 0;
    FIELDS(x, y, z)
    Numbers() = default;
    Numbers(Vector3 from) : x(from.x), y(from.y), z(from.z) {}
    operator Vector3() const { return {x, y, z}; }
  };
  Numbers localPosition, localEulerAngles, localScale = One;
  FIELDS(localPosition, localEulerAngles, localScale)
};

// From one pose to another.
struct AnimationStep {
  static constexpr double Rest = 0.3, Moves = 1, Lasts = Rest + Moves;  // seconds
  std::string stepName;
  AnimationTransform startTransform, endTransform;
  bool InverseAnimation = false;  // it only stands in its first pose
  FIELDS(stepName, startTransform, endTransform, InverseAnimation)

  AnimationTransform At(double seconds) const;
};

// The movement of a thing, as its maker has shown it step by step.
struct CustomAnimation {
  std::string animationName;
  std::vector<AnimationStep> steps;
  bool isLoop = false;
  std::string randomNumber = std::to_string(Random::Shared().Whole(10000000, 99999999));
  FIELDS(animationName, steps, isLoop, randomNumber)

  double Length() const { return AnimationStep::Lasts * static_cast<double>(steps.size()); }
  AnimationTransform At(double seconds) const;
  // The same, from where a thing stands now. As far, and turned and grown as much.
  CustomAnimation From(const AnimationTransform& now) const;
};

struct KeyframesBlock {
  std::vector<CustomAnimation> animations;
  FIELDS(animations)
};

// One animation that plays, as the room knows it.
struct AnimationPlay {
  std::string name;
  double t0 = 0;                 // when it began, by the room's clock
  std::optional<int32_t> step;   // this one alone
  std::optional<double> paused;  // after so many seconds
  FIELDS(name, t0, step, paused)
};

}  // namespace Quelt::Creator
