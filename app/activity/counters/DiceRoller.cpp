/*
 * Rolls a die to the same number on each device. Roll sends a request; its handler draws the
 * number and plays RollCall on the element, and RPC_RollDiceTo starts the motion or, for an old
 * call, shows the result. OnFrame carries the motion through tumbling and turning to Arrive, which
 * has the counter written and starts a roll that came meanwhile, or else sets the time for landed.
 * The number is shared, while the way the die tumbles is drawn on each device.
 */
#include "app/activity/counters/DiceRoller.h"

#include "app/activity/counters/CounterVariable.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/language/RoomRuns.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr double AfterIt = 0.5;  // seconds until those who wait go on
constexpr float Leap = 0.12f;    // metres, so that no corner turns through the table

float Smooth(float share) { return share * share * (3 - 2 * share); }

}  // namespace

Rollable* Rollable::Of(const Node& thing) {
  Rollable* last = nullptr;
  for (const Own<Component>& one : thing.components()) {
    if (auto* rolls = As<Rollable>(*one)) last = rolls;
  }
  return last;
}

void DiceRoller::Boot() {
  Net::OnRequest(
      AskRoll,
      [](RoomPlayer*, const std::string& key) {
        const Node* thing = SceneTargets::Find(key);
        auto* element = thing ? thing->Get<RuntimeMadeObject>() : nullptr;
        if (element && thing->Get<DiceRoller>()) element->Play(RollCall, int32_t{Random::Shared().Whole(1, 7)});
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"action_roll_dice"}); });
}

void DiceRoller::OnCreate() {
  if (NetView* view = node().Get<NetView>()) view->view().calls.Add(RollCall, this, &DiceRoller::RPC_RollDiceTo);
}

void DiceRoller::Roll() { Net::Request(AskRoll, SceneTargets::KeyOf(&node())); }

// Tells latecomers how the dice lie.
void DiceRoller::RPC_RollDiceTo(int32_t face, const SentBy& by) {
  constexpr double Late = 1;  // seconds
  const double age = by.at ? Multiplayer::Client().Seconds() - by.seconds() : 0;
  // With the default times a call older than 0.5 + 1 + 1 = 2.5 seconds is shown at rest. One
  // without a time counts as new.
  if (age > shuffleDuration + rotationDuration + Late)
    Show(face);
  else
    RollToDesiredNumber(face);
}

// Each number lies on its own side: 1 above, 2 left, 3 ahead, 4 behind, 5 right, 6 below.
Quaternion DiceRoller::FaceUp(int face) {
  static constexpr Vector3 Turns[]{{0, 0, 0}, {180, 0, 90}, {270, 0, 0}, {90, 0, 0}, {0, 0, 90}, {180, 0, 0}};
  return Quaternion::Euler(Turns[std::clamp(face, 1, 6) - 1]);
}

void DiceRoller::RollToDesiredNumber(int face) {
  face = std::clamp(face, 1, 6);
  if (isRolling()) {
    // There is one place to wait: if 4 and then 6 come while it rolls, 6 follows and 4 is dropped.
    // Zero means none.
    next_ = face;
    return;
  }
  // Takes back a landed still due from the roll before; those who wait hear of this one.
  tellsAt_ = 0;
  face_ = face;
  Random& random = Random::Shared();
  const auto any = [&] { return random.Between(0.0f, 360.0f); };
  Begin(Phase::Tumbles, Quaternion::Euler({any(), any(), any()}));
}

void DiceRoller::Show(int face) {
  phase_ = Phase::Rests;
  next_ = 0;
  tellsAt_ = 0;
  face_ = std::clamp(face, 1, 6);
  Place(FaceUp(face_), 0);
}

void DiceRoller::Begin(Phase phase, Quaternion to) {
  phase_ = phase;
  at_ = 0;
  from_ = dice ? dice->localRotation() : Quaternion();
  to_ = to;
}

void DiceRoller::Place(Quaternion turn, float high) {
  if (dice) dice->SetLocalPose({0, high, 0}, turn, dice->localScale());
}

void DiceRoller::OnFrame() {
  if (tellsAt_ && Clock::Time() >= tellsAt_) {
    // Cleared before the call, so that it is told once even if a listener rolls again.
    tellsAt_ = 0;
    landed();
  }
  if (!isRolling()) return;
  const bool tumbles = phase_ == Phase::Tumbles;
  at_ += static_cast<float>(Clock::Delta());
  const float share = Clamp01(at_ / std::max(tumbles ? shuffleDuration : rotationDuration, 0.01f));
  const float left = 1 - share;
  // Tumbling ends at 1 and turning starts there, so the two join without a jump. Halfway through
  // the turn it is 0.5 * 0.5 = 0.25, or 0.03 metres.
  const float high = tumbles ? Smooth(share) : left * left;
  Place(Slerp(from_, to_, tumbles ? Smooth(share) : 1 - left * left * left), high * Leap);
  if (share < 1) return;
  if (tumbles)
    Begin(Phase::Turns, FaceUp(face_));
  else
    Arrive();
}

// Every device sees it arrive. The one that decides writes the number down, or the next one if it is gone by then.
void DiceRoller::Arrive() {
  phase_ = Phase::Rests;
  if (const Ref<CounterVariable> counter(node().Get<CounterVariable>()); counter) {
    // The work may run later: counter is tested again then, and face is a copy because a roll
    // started below changes face_.
    RoomRuns::Once("die/" + SceneTargets::KeyOf(&node()), {this, [counter, face = face_] {
                                                             if (counter) counter->SetValuePhoton(face);
                                                           }});
  }
  if (const int next = std::exchange(next_, 0))
    RollToDesiredNumber(next);
  else
    tellsAt_ = Clock::Time() + AfterIt;
}

// Hidden things don't move: it lies as it would have come to lie.
void DiceRoller::OnDisable() {
  if (!isRolling()) return;
  // The roll that waits would have been the last to land, so its number wins.
  const int last = next_ ? next_ : face_;
  auto* counter = node().Get<CounterVariable>();
  if (counter && Net::Decides()) counter->SetValuePhoton(last);
  Show(last);
}

}  // namespace Quelt::Creator
