#include "app/people/headset/EyeHeight.h"

#include "app/people/headset/QueltComfort.h"
#include "app/people/headset/QueltXRMoves.h"
#include "engine/headset/Headset.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float Known = 0.5f;  // metres: what is lower is no height of eyes

void Approach(float& value, float goal, float step) { value += std::clamp(goal - value, -step, step); }

}  // namespace

void EyeHeight::Meet(int wearer) {
  if (wearer_ == wearer) return;
  wearer_ = wearer;
  standing_ = lately_ = rising_ = low_ = 0;
}

void EyeHeight::Follow(QueltXRRig& rig) {
  HeadsetOrigin* origin = rig.Origin();
  if (!origin || !origin->offset || !Headset::Tracked()) return;
  const float time = Clock::Delta(), base = Headset::KnowsFloor() ? 0 : HeadsetOrigin::EyeHeight,
              eye = base + Headset::Head().position.y;
  Learn(eye, time);
  lately_ = lately_ <= 0 ? eye : Lerp(lately_, eye, 1 - std::exp(-1.5f * time));
  const float avatar = *QueltXRMoves::AvatarEyeHeight;
  Approach(match_, avatar > Known && standing_ > Known ? std::clamp(avatar - standing_, -0.4f, 0.6f) : 0, 0.3f * time);
  Approach(crouch_, crouched ? CrouchDepth : 0, CrouchDepth / CrouchSeconds * time);
  Approach(seat_, SeatDrop(rig), 1.6f * time);
  const float lift = match_ - crouch_ - seat_;
  if (std::abs(lift - origin->lift) < 0.0005f) return;
  origin->lift = lift;
  origin->offset->SetLocalPosition({0, base + lift, 0});
}

// From the height they are at now: who really sits down as well isn't lowered twice.
float EyeHeight::SeatDrop(const QueltXRRig& rig) const {
  if (!rig.SeatedOnChair() || standing_ <= Known) return 0;
  const float avatar = *QueltXRMoves::AvatarEyeHeight,
              seatedEye = SeatedEyeShare * (avatar > Known ? avatar : HeadsetOrigin::EyeHeight);
  return std::clamp(lately_ + match_ - (rig.SeatHeight() + seatedEye), 0.0f, 0.9f);
}

// At once when they stand up taller; only after a while when they are lower, since people bend and kneel.
void EyeHeight::Learn(float eye, float time) {
  // Seconds, metres, and metres a second.
  constexpr float RisesAfter = 0.3f, Bent = 0.15f, SinksAfter = 30, Sinks = 0.02f, SinksSeated = 0.15f;
  const auto sink = [&](float speed) { standing_ = std::max(eye, standing_ - speed * time); };
  if (eye > standing_) {
    low_ = 0;
    rising_ += time;
    if (rising_ > RisesAfter || standing_ <= 0) standing_ = eye;
    return;
  }
  rising_ = 0;
  if (QueltComfort::Seated()) {
    low_ = 0;
    return sink(SinksSeated);
  }
  low_ = eye < standing_ - Bent ? low_ + time : 0;
  if (low_ == 0 || low_ > SinksAfter) sink(Sinks);
}
