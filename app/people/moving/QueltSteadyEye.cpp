/*
 * Trails the head with an eye held in the body's own space, so the body's walking and turning
 * carry it at once.
 */
#include "app/people/moving/QueltSteadyEye.h"

Node& QueltSteadyEye::Attach(Node& head, Node& body) {
  Node& eye = body.AddChild("PlayerEye");
  QueltSteadyEye& steady = eye.Add<QueltSteadyEye>();
  steady.bone_ = head;
  steady.body_ = body;
  steady.OnLateFrame();
  return eye;
}

void QueltSteadyEye::OnLateFrame() {
  if (!bone_ || !body_) return;
  Vector3 now = body_->world().Inverse().Point(bone_->position()), away = now - held_;
  // With the head 0.10 away, the eye moves by 0.04 and stays 0.06 behind.
  if (!placed_)
    held_ = now;
  else if (float length = away.Length(); length > Slack)
    held_ += away * ((length - Slack) / length);
  placed_ = true;
  node().SetPosition(body_->world().Point(held_));
}
