/*
 * Drives the animator of a character from a few plain values: its speed, whether it talks and
 * which motion it stands in. All characters share one plan of states, built once per run, in which
 * gestures that end lead back to standing by themselves. OnFrame passes on the speed, breaks off a
 * gesture when the character starts to move, and starts talking gestures one after another through
 * Play.
 */
#include "app/activity/motions/QueltMotion.h"

#include "app/activity/motions/QueltAnimations.h"
#include "app/network/Multiplayer.h"
#include "base/PerRun.h"
#include "base/Random.h"
#include "content/motions/OnFeet.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr const char *Stands = "stands", *Sits = "seated";
constexpr float Fade = 0.25f;

// Every motion that there is, each from its beginning to its end, and then it stands again.
const Own<AnimatorPlan>& Plan() {
  static PerRun<Own<AnimatorPlan>> plan;
  if (*plan) return *plan;
  *plan = Make<AnimatorPlan>();
  (*plan)->name = "Character";
  (*plan)->Add("MoveSpeed", AnimatorPlan::Kind::Float);
  (*plan)->Add("IsGrounded", AnimatorPlan::Kind::Bool, 1);
  AnimatorPlan::Layer& body = (*plan)->AddLayer("Body");
  body.Add(Stands, MakeOnFeet());
  for (const std::string& name : MotionNames()) {
    const Own<BodyMotion> motion = MotionNamed(name);
    AnimatorPlan::State& state = body.Add(name, motion);
    // The change starts early enough for the fade to end with the motion. For one of 2 seconds
    // that is at 1 - 0.25 / 2 = 0.875 of its length. Motions that repeat get no such change and go
    // on until something else is played.
    if (motion->length > 0 && !motion->repeats)
      state.changes.push_back({.to = Stands, .fade = Fade, .after = 1 - Fade / motion->length});
  }
  return *plan;
}

}  // namespace

double QueltMotion::Now() { return Multiplayer::Client().Seconds(); }

void QueltMotion::OnCreate() {
  if (auto* animator = node().Below<Animator>()) animator->SetPlan(Plan());
}

void QueltMotion::SetBase(Slot slot, const std::string& motion) {
  auto* animator = node().Below<Animator>();
  if (slot != Standing || !animator || standing_ == motion) return;
  // The exchange hands the former motion to the first lookup and stores the new one. The animator
  // is only touched when the two differ in sitting or standing.
  const bool sat = QueltAnimations::Sits(std::exchange(standing_, motion)), sits = QueltAnimations::Sits(motion);
  if (sat != sits) animator->Play(sits ? Sits : Stands, 0, Fade);
}

void QueltMotion::Play(const std::string& motion, Options options) {
  auto* animator = node().Below<Animator>();
  // A gesture that began elsewhere 1.5 seconds ago is entered 1.5 seconds in, and one that would
  // be over by now isn't started. A start that lies ahead of the clock counts as now.
  const auto passed = static_cast<float>(options.start ? std::max(Now() - *options.start, 0.0) : 0);
  const std::string name(QueltAnimations::Bare(motion));
  if (animator && speed < 0.01f && !QueltAnimations::Sits(standing_) && passed < QueltAnimations::SecondsOf(name))
    animator->Play(name, passed, Fade);
}

void QueltMotion::OnFrame() {
  auto* animator = node().Below<Animator>();
  if (!animator) return;
  animator->SetFloat("MoveSpeed", speed);
  if (speed > 0.01f && !animator->Playing(Stands)) animator->Play(Stands, 0, Fade);
  if (!talking || Clock::Time() < talksAgain_) return;
  const std::string gesture = "talk" + std::to_string(Random::Shared().Below(11));
  // The next time is set even if Play then declines because the character walks or sits, so it is
  // tried again only after that span and not in each frame.
  talksAgain_ = Clock::Time() + QueltAnimations::SecondsOf(gesture);
  Play(gesture, {.upperBody = true});
}

}  // namespace Quelt::Creator
