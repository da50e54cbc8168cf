/*
 * Makes the poses of a jump, from pushing off to standing again. Three key poses lie on a scale of
 * stages from 0 to 2, and InAir mixes the two that enclose a stage. Jumping runs from 0 to 1,
 * Rising from 1 to 1.35 and Falling from there to 2, so each begins where the one before it ends.
 * Landing takes up the muscles of stage 2 and lets them fade into Standing.
 */
#include "content/motions/Jump.h"

#include "content/motions/Hands.h"
#include "content/motions/Standing.h"

namespace {

struct Key {
  Posing::Foot left, right;
  float y, pitch, yaw, bend, lean, turn, nod, up;
  const char* arms;
  float rightArm, leftArm;
};
// One key for each whole stage: 0 pushes off, 1 rises, 2 falls. InAir picks them by index, so
// their order counts.
const Key keys[] = {{{-0.01f, -0.07f, 6, 62, 0.015f, 0.4f},
                     {-0.01f, -0.03f, 8, 56, 0.02f, 0.4f},
                     0.01f,
                     2,
                     0,
                     -6,
                     0,
                     0,
                     -10,
                     8,
                     "air_up",
                     0.45f,
                     0.40f},
                    {{-0.01f, -0.20f, 6, 60, 0.10f, 0.4f},
                     {0, 0.14f, 10, 22, 0.30f, 0.4f},
                     0,
                     7,
                     5,
                     3,
                     2,
                     -8,
                     -4,
                     8,
                     "air_up",
                     0.95f,
                     0.72f},
                    {{0.03f, 0.03f, 8, 26, 0.09f, 0.4f},
                     {0.02f, 0.13f, 10, 14, 0.15f, 0.4f},
                     -0.02f,
                     4,
                     -1,
                     6,
                     -1,
                     0,
                     14,
                     -14,
                     "air_fall",
                     0.92f,
                     1}};

// Builds a full pose from a key. One strength per side scales both the arm and its fingers, so a
// weaker arm also has a less shaped hand.
Posing From(const Key& key) {
  Posing p;
  p.inAir = true;
  p.feet = {key.left, key.right};
  p.hips = {0, key.y, 0, key.yaw, 0, key.pitch};
  p.Trunk(key.bend, key.lean, key.turn);
  p.Head(key.nod, 0, 0);
  p.Eyes(key.up, 0);
  const ArmPose& arms = ArmPoseNamed(key.arms);
  for (int side = 0; side < 2; ++side) {
    float strength = side ? key.rightArm : key.leftArm;
    for (int i = 0; i < 9; ++i) p.Arm(side, i) += arms.arm[static_cast<size_t>(i)] * strength;
    HoldHand(p, side, arms.hand, strength);
  }
  return p;
}

}  // namespace

Posing InAir(float stage, float time) {
  static const Posing poses[] = {From(keys[0]), From(keys[1]), From(keys[2])};
  stage = std::clamp(stage, 0.0f, 2.0f);
  // Stage 2 itself still starts from the second key, with a share of 1, so the index at + 1 stays
  // within the three poses.
  size_t at = stage < 1 ? 0 : 1;
  Posing p = poses[at];
  p.Mix(poses[at + 1], stage - static_cast<float>(at));
  // The play grows from nothing at stage 1 to its full size at stage 2, so it sets in without a
  // jump. The shift keeps left and right out of step.
  if (float play = stage - 1; play > 0) {
    for (int side = 0; side < 2; ++side) {
      float shift = side ? 0.3f : 0;
      p.Arm(side, ArmMuscle::ArmUp) += play * 0.04f * Sine(1.7f * time + shift);
      p.feet[static_cast<size_t>(side)].lift += play * 0.012f * Sine(1.3f * time + shift);
    }
  }
  return p;
}

// The body leaves the floor at once, so there is no time to crouch: it starts a little low instead.
Posing Jumping(float t) {
  Posing p = Standing(0, RestingWeight);
  p.hips.y -= 0.05f;
  Posing air = InAir(SmoothStep(0.05f, JumpSeconds, t), t);
  p.Mix(air, SmoothStep(0, 0.07f, t));
  // Mix leaves inAir alone, so the standing pose has to be marked by hand; otherwise Finish would
  // give the feet their full weight on the floor.
  p.inAir = true;
  return p;
}
Posing Rising(float t) { return InAir(1 + 0.35f * SmoothStep(0, 0.4f, t), t); }
Posing Falling(float t) { return InAir(1.35f + 0.65f * SmoothStep(0, 0.4f, t), t); }

Posing Landing(float t) {
  // How deep the knees give: up to 1 at 0.14 s, then back by 0.6 s. Halfway down, at 0.07 s, it is
  // already 0.71.
  const float down = t < 0.14f ? std::sin(Pi / 2 * t / 0.14f) : 1 - Glide(0.14f, 0.6f, t);
  Posing p = Standing(t, RestingWeight), fall = InAir(2, 0);
  const float kept = 1 - Glide(0, 0.34f, t);
  // Only the muscles come from the fall. Hips and feet are those of Standing, as the feet are on
  // the floor by now.
  for (size_t i = 0; i < MuscleCount; ++i) p.muscles[i] = Lerp(p.muscles[i], fall.muscles[i], kept);
  p.Trunk(20 * down, 0, 0);
  p.Head(4 * down, 0, 0);
  p.hips.pitch += 12 * down;
  p.hips.y -= 0.2f * down;
  p.hips.z -= 0.05f * down;
  for (size_t side = 0; side < 2; ++side) {
    p.feet[side].x += 0.03f;
    p.feet[side].z += side ? 0.05f : 0;
    p.feet[side].pitch = (side ? 12.0f : 20.0f) * (1 - SmoothStep(0, 0.07f, t));
  }
  return p;
}
