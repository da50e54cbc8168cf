/*
 * Makes the poses of a body at rest from sums of slow waves. Standing gives the pose for a time
 * and a weight, with Breath as its slowest part to see; Idle drives that weight through a loop and
 * adds glances.
 */
#include "content/motions/Standing.h"

float Breath(float time) {
  // One breath takes 4 seconds: in for 1.68, out until 3.88, then a short rest at 0.
  float u = time / 4 - std::floor(time / 4);
  return u < 0.42f ? SmoothStep(0, 0.42f, u) : 1 - SmoothStep(0.42f, 0.97f, u);
}

Posing Standing(float t, float w) {
  using namespace ArmMuscle;
  const float b = Breath(t);
  Posing p;
  p.hips = {0.04f * w + 0.003f * Sine(t / 4 + 0.1f) + 0.002f * Sine(t / 2.4f),
            -0.0045f - 0.004f * std::abs(w) - 0.001f * b,
            -0.004f + 0.003f * Sine(t / 3),
            2.5f * w,
            -2.6f * w,
            0};
  p.Trunk(0.8f - 1.6f * b, 3.6f * w, -1.5f * w + 0.5f * Sine(t / 6));
  p.Head(0.9f * b - 0.4f, -0.8f * w, -w + 1.2f * Sine(t / 6 + 0.3f));
  for (int side = 0; side < 2; ++side) {
    float out = side ? 1.0f : -1.0f;
    p.Arm(side, ShoulderUp) += 0.05f * b;
    p.Arm(side, ShoulderForward) -= 0.04f * b;
    p.Arm(side, ArmUp) -= 0.018f * out * w;
    p.Arm(side, ArmForward) += 0.01f * Sine(t / 4 + (side ? 0.05f : -0.15f));
    p.Arm(side, ElbowBend) += 0.015f * b + 0.015f * out * w;
    p.Arm(side, HandBend) += 0.02f * Sine(t / 4 - 0.3f);
  }
  // No two arms hang alike.
  p.Arm(0, ArmForward) += 0.03f;
  p.Arm(0, ElbowBend) += 0.05f;
  p.Arm(0, HandTilt) += 0.08f;
  p.Arm(1, ElbowBend) -= 0.02f;
  p.feet[0] = {0.012f, -0.012f, 9};
  p.feet[1] = {0.008f, 0.028f, 13};
  return p;
}

Posing Idle(float t) {
  // The loop closes because the periods in Standing (2.4, 3, 4 and 6 seconds) all divide 12 and
  // each There is back at 0 by 11.9.
  t -= IdleSeconds * std::floor(t / IdleSeconds);
  Posing p = Standing(t, -0.85f + 1.55f * There(4.2f, 5.9f, 10.2f, 11.9f, t) + 0.06f * Sine(t / 6));
  float look = 9 * There(1.6f, 2.1f, 3.6f, 4.3f, t) - 7 * There(7.1f, 7.6f, 9, 9.8f, t);
  p.Head(0, 0, look);
  p.Trunk(0, 0, look / 4);
  p.Eyes(0, 12 * There(1.5f, 1.7f, 1.75f, 2.25f, t) - 10 * There(7, 7.2f, 7.25f, 7.75f, t));  // they go first
  return p;
}
