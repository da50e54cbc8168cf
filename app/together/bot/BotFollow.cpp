/*
 * Each frame it compares the bot's place with the player's feet, plans a route when needed and
 * walks along its corners. The animation follows from whether there is a way left.
 */
#include "app/together/bot/BotFollow.h"

#include "app/people/players/MyFeet.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"

using Quelt::Creator::QueltNavMesh;

namespace {
PerRun<int> following;
}

bool BotFollow::AnyFollows() { return *following > 0; }

void BotFollow::SetFollowPlayer(bool on) {
  // Only a real change counts, so OnDestroy may switch off a bot that doesn't follow without
  // lowering the shared count.
  if (std::exchange(follow_, on) == on) return;
  *following += on ? 1 : -1;
  way_.clear();
  nextPlan_ = 0;
  if (!on) PlayAnimation(false);
}

void BotFollow::SetAnimator(Animator& animator) {
  anim = animator;
  // PlayAnimation skips a state that is already set. Clearing the flag first makes it reach the
  // new animator.
  if (std::exchange(walks_, false)) PlayAnimation(true);
}

void BotFollow::PlayAnimation(bool walking) {
  constexpr int Stands = 0, Walks = 2;
  if (std::exchange(walks_, walking) != walking && anim) anim->SetInt("Status", walking ? Walks : Stands);
}

void BotFollow::OnFrame() {
  constexpr double PlansEvery = 0.5;  // seconds
  constexpr float Moved = 0.5f;       // metres
  if (!follow_) return;
  const std::optional<Vector3> target = MyFeet();
  if (!target) {
    if (!std::exchange(warned_, true)) Log::Warning("[BotFollow] Target is not assigned.");
    return PlayAnimation(false);
  }
  const float away = Distance(*target, node().position());
  if (away <= stoppingDistance) {
    way_.clear();
    return PlayAnimation(false);
  }
  // An empty route is tried again too, but at most twice a second.
  if (Clock::Time() >= nextPlan_ && (way_.empty() || Distance(planned_, *target) > Moved)) {
    nextPlan_ = Clock::Time() + PlansEvery;
    way_ = QueltNavMesh::Route(node().position(), *target);
    planned_ = *target;
  }
  PlayAnimation(!way_.empty());
  if (!way_.empty()) Walk(std::clamp(away * speed, minSpeed, maxSpeed) * Clock::Delta());
}

void BotFollow::Walk(float metres) {
  constexpr float TurnSpeed = 540;  // degrees a second
  Vector3 place = node().position(), heading;
  while (metres > 0 && !way_.empty()) {
    const Vector3 ahead = way_.front() - place;
    const float length = ahead.Length();
    if (length > 0.001f) heading = ahead;
    if (length > metres) {
      place = place + ahead * (metres / length);
      break;
    }
    place = way_.front();
    // What is left goes into the next stretch: of 0.5 metres, a corner 0.2 ahead leaves 0.3.
    metres -= length;
    way_.erase(way_.begin());
  }
  node().SetPosition(place);
  if (std::hypot(heading.x, heading.z) < 0.001f) return;
  const float now = node().rotation().ToEuler().y, wanted = std::atan2(heading.x, heading.z) * ToDegrees,
              most = TurnSpeed * Clock::Delta();
  // Wrapping takes the short way round: from 170 to -170 degrees it turns by 20, not by -340.
  node().SetRotation(Quaternion::Around(Up, now + std::clamp(WrapDegrees(wanted - now), -most, most)));
}
