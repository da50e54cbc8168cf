/*
 * Moves the face of a loaded body after the frame's other updates: first the lids, then the look.
 * The wanted direction is measured from the body, the head and neck approach it smoothly, and the
 * eyes cover part of what is still missing. Without a human head bone only the blinking remains.
 * Whoever owns the body sets lookAt and blinks from outside.
 */
#include "app/activity/characters/QueltCharacterFace.h"

#include "base/Random.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

void QueltCharacterFace::OnCreate() {
  lids_ = QueltCharacterBody::Shapes(node(), QueltCharacterBody::BlinkNames);
  // A random start keeps characters made together from blinking in step.
  nextBlink_ = Clock::Time() + Random::Shared().Between(1, 4);
  const auto* animator = node().Below<Animator>();
  if (!animator || !animator->IsHuman()) return;
  head_ = animator->Bone(HumanBone::Head);
  neck_ = animator->Bone(HumanBone::Neck);
  eyes_[0] = animator->Bone(HumanBone::LeftEye);
  eyes_[1] = animator->Bone(HumanBone::RightEye);
}

void QueltCharacterFace::OnLateFrame() {
  Blink();
  if (head_) Look();
}

void QueltCharacterFace::Blink() {
  constexpr double Lasts = 0.15;  // seconds
  const double now = Clock::Time();
  // Before the blink this is negative and the lids stay open. 0.075 seconds into it the value is
  // 0.5, which gives shut = 1; at 1 the next blink is set 2 to 6 seconds ahead.
  const auto time = static_cast<float>((now - nextBlink_) / Lasts);  // 0 to 1 while it blinks
  float shut = 0;
  if (time >= 1)
    nextBlink_ = now + Random::Shared().Between(2, 6);
  else if (blinks && time > 0)
    shut = 1 - std::abs(2 * time - 1);
  // Shape weights are written just when the value changes, so open lids cost nothing between
  // blinks.
  if (std::exchange(shut_, shut) == shut) return;
  for (const QueltCharacterBody::Shape& lid : lids_) QueltCharacterBody::SetShape(lid, shut);
}

// Seen from the body, which has turned by itself as far as it wants to.
std::optional<QueltCharacterFace::Angles> QueltCharacterFace::Wanted() const {
  if (!lookAt) return std::nullopt;
  const Vector3 way = node().rotation().Inverse() * (lookAt->position() - head_->position());
  const float ahead = std::hypot(way.x, way.z);
  if (way.Length() < 0.05f) return std::nullopt;
  return Angles{std::clamp(std::atan2(way.x, way.z) * ToDegrees, -MaxYaw, MaxYaw),
                std::clamp(-std::atan2(way.y, ahead) * ToDegrees, -MaxPitch, MaxPitch)};
}

void QueltCharacterFace::Turn(Node& bone, Angles by) const {
  const Quaternion body = node().rotation();
  // The axes are the body's, not the bone's, so bones with different rest rotations turn the same
  // way. The turn is added to the rotation that the bone has now.
  const Quaternion turn = Quaternion::Around(body * Up, by.yaw) * Quaternion::Around(body * Right, by.pitch);
  bone.SetRotation(turn * bone.rotation());
}

// The eyes are there first, the head comes after them.
void QueltCharacterFace::Look() {
  constexpr float Smoothing = 0.28f;  // seconds
  const float delta = Clock::Delta();
  const Angles wanted = Wanted().value_or(Angles());
  if (delta > 0) {
    now_.yaw = Pursue(now_.yaw, wanted.yaw, speed_.yaw, Smoothing, delta);
    now_.pitch = Pursue(now_.pitch, wanted.pitch, speed_.pitch, Smoothing, delta);
  }
  // With no target it goes on until the head is nearly straight again, so a lost target doesn't
  // make it snap back.
  if (std::abs(now_.yaw) + std::abs(now_.pitch) < 0.05f && !lookAt) return;
  const float byNeck = neck_ ? 0.4f : 0;
  // The neck goes first, as the head hangs on it. Of a yaw of 50 the neck takes 20 and the head
  // adds 30.
  if (neck_) Turn(*neck_, {now_.yaw * byNeck, now_.pitch * byNeck});
  Turn(*head_, {now_.yaw * (1 - byNeck), now_.pitch * (1 - byNeck)});
  // If 40 degrees are wanted and the head has reached 30, the eyes add 10; they stop at EyesReach.
  const Angles left{std::clamp(wanted.yaw - now_.yaw, -EyesReach, EyesReach),
                    std::clamp(wanted.pitch - now_.pitch, -EyesReach, EyesReach)};
  for (const Ref<Node>& eye : eyes_) {
    if (eye) Turn(*eye, left);
  }
}

}  // namespace Quelt::Creator
