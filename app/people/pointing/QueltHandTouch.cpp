/*
 * For wearers of a headset, checks ten times a second whether the thing may be touched, and in
 * each frame whether a hand is near. Nearness lights the thing; a grip then tells the listeners of
 * `Gripped`.
 */
#include "app/people/pointing/QueltHandTouch.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/scene/Clock.h"

using Grips = QueltHandGrips;

void QueltHandTouch::OnFrame() {
  constexpr double LookEvery = 0.1;  // seconds
  if (!DeviceManager::IsHeadset()) return;
  if (Clock::RealTime() >= nextLook_) {
    nextLook_ = Clock::RealTime() + LookEvery;
    may_ = !QueltWorldClicks::Blocked() && Presence::Of(node()) == Presence::Here;
    if (may_) available(may_);
  }
  Bounds box;
  bool left = false;
  if (may_) area(box);
  const bool near = may_ && Grips::Near(box, left);
  // Felt once as the hand arrives, not in each frame that it stays.
  if (!std::exchange(near_, near) && near) Grips::Buzz(left, 0.15f, 0.03f);
  Light(near);
  if (!near || !Grips::Pressed(left)) return;
  Grips::Buzz(left, 0.35f, 0.06f);
  Gripped(left);
}

void QueltHandTouch::Light(bool on) {
  if (on == bool(light_)) return;
  if (light_) Destroy(light_->node());
  light_ = on ? Ref(QueltFocusHighlight::Show(node())) : nullptr;
}
