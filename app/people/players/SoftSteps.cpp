/*
 * Splits a frame's movement into even ground and sudden steps, gathers the steps as the body's lag
 * behind_, and lets Pursue shrink that lag to zero while the body is placed at the node plus the
 * lag.
 */
#include "app/people/players/SoftSteps.h"

#include "base/AlongGround.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"

void SoftSteps::OnLateFrame() {
  constexpr float Highest = 0.4f, Farthest = 1, Steepest = 1.2f, LiftSpeed = 1.5f, Smoothing = 0.1f;
  const float time = Clock::Delta();
  const Vector3 now = node().position(), way = before_ ? now - *before_ : Vector3{}, side = AlongGround(way);
  before_ = now;
  if (time <= 0) return;
  // Ramps and lifts are followed at once: only what goes beyond them is a step.
  const float even = std::max(pace_.Length() * Steepest, LiftSpeed) * time;
  // At 3 m/s and 0.02 s, even is 0.072 m: a rise of 0.2 leaves a step of 0.128.
  const float step = way.y - std::clamp(way.y, -even, even);
  const auto* animator = node().Get<Animator>();
  if (std::abs(way.y) > Highest || side.Length() > Farthest)
    behind_ = catchesUp_ = pace_ = {};
  else if (step == 0)
    pace_ = side / time;
  else if (animator && animator->GetBool("IsGrounded"))
    behind_ -= side - pace_ * time + Up * step;  // an edge also pushes away

  if (!body || behind_ == Vector3{}) return;
  for (float Vector3::* axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
    behind_.*axis = Pursue(behind_.*axis, 0, catchesUp_.*axis, Smoothing, time);
  }
  // Exactly zero lets later frames return early.
  if (behind_.Length() < 0.0005f) behind_ = catchesUp_ = {};
  body->SetPosition(now + behind_);
}
