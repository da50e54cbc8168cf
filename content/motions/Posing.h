#pragma once
#include "engine/animation/Humanoid.h"

// Shapes of time: how hands and bodies get from one place to the next.
inline float Sine(float turns) { return std::sin(2 * Pi * turns); }
inline float Cosine(float turns) { return std::cos(2 * Pi * turns); }
inline float Glide(float from, float to, float time) {
  float u = Clamp01((time - from) / (to - from));
  return u * u * u * (10 + u * (6 * u - 15));
}
inline float There(float a, float b, float c, float d, float time) { return Glide(a, b, time) - Glide(c, d, time); }

// A pose that is being put together: groups of muscles are added to, the feet are placed on the floor and the legs
// follow. Lengths are in sizes of the body, angles in degrees; to the right, forward and up are positive.
class Posing {
 public:
  struct Hips {
    float x = 0, y = 0, z = 0, yaw = 0, roll = 0, pitch = 0;
  } hips;
  // From its place in the T-pose: x outward, toes outward, heel up.
  struct Foot {
    float x = 0, z = 0, yaw = 0, pitch = 0, lift = 0, toe = 1;
  };
  std::array<Foot, 2> feet;  // left, right
  std::array<float, MuscleCount> muscles{};
  bool inAir = false;  // the feet hang from the body: nothing to hold them to

  void Trunk(float bend, float lean, float turn);
  void Head(float nod, float tilt, float look);
  void Eyes(float up, float side);
  float& Arm(int side, int muscle) {
    return muscles[static_cast<size_t>((side ? MuscleAt::RightArm : MuscleAt::LeftArm) + muscle)];
  }

  void Mix(const Posing& other, float share);
  Posing Mirrored() const;  // but for where the feet stand
  HumanPose Finish(const Humanoid& body) const;
};

// Turns an arm so that its wrist is at a place; the elbow points towards `pole`. The hand keeps its turn in the
// world if wished, else the one against its forearm. In the figure's own axes.
void ReachFor(const Humanoid& body, Humanoid::Figure& figure, int side, Vector3 wrist, Vector3 pole, bool keepHand);
