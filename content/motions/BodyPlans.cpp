/*
 * Builds the animator plans for a player, a talker and a chat bot: layers of named states, each
 * with a motion and the conditions for changing to another. Gameplay drives them through
 * parameters, above all Status, whose number picks the state, and Anim, which picks a talking
 * gesture. Each plan is made at its first use through Once and then shared, so what belongs to one
 * animator alone, such as the gesture it is in, lives in a motion's Memory and not in the plan.
 */
#include "content/motions/BodyPlans.h"

#include "base/PerRun.h"
#include "content/motions/Gesture.h"
#include "content/motions/OnFeet.h"
#include "engine/animation/Animator.h"

namespace {

using Plan = AnimatorPlan;
using Kind = Plan::Kind;
using Test = Plan::Test;

constexpr int32_t StatusId = ParameterId("Status"), AnimId = ParameterId("Anim"), WavingId = ParameterId("isWaving");

Own<Plan> Begin(const char* name, std::initializer_list<std::pair<const char*, Kind>> parameters) {
  auto made = Make<Plan>();
  made->name = name;
  for (auto [parameter, kind] : parameters)
    made->Add(parameter, kind,
              parameter == std::string_view("IsGrounded") || parameter == std::string_view("MotionSpeed"));
  return made;
}

// A hand that goes up and stays there while it is wanted: the raise without its way back.
struct RaisedHand final : BodyMotion {
  // The time stops at 1.9: after 5 seconds the pose is still that of 1.9, before the hand would
  // come down.
  HumanPose At(const Moment& moment, Memory*) const override {
    static const Gesture& raise = *Gesture::Named("raise_hand");
    return raise.At(std::min(moment.time, 1.9f), moment.body);
  }
};

// The gesture whose number the animator held when it began.
struct TalkGesture final : BodyMotion {
  // Kept for each animator, since the motion itself is shared by all who use the plan.
  struct Mine final : Memory {
    const Gesture* gesture;
  };
  bool again = false;  // one gesture after the other, as long as it talks
  // The choice is made here and kept, so a new Anim doesn't break off a gesture halfway.
  std::unique_ptr<Memory> Begin(const Animator& animator) const override {
    auto mine = std::make_unique<Mine>();
    mine->gesture = Chosen(animator);
    return mine;
  }
  static const Gesture* Chosen(const Animator& animator) {
    float number = animator.GetFloat(AnimId);
    // Anim is a float, so it is rounded and kept within 0 to 12: 3.6 gives "talk4", -2 gives
    // "talk0", and 40 gives 12, the thumb.
    int chosen = std::clamp(static_cast<int>(std::lround(number)), 0, 12);
    // Beyond talking, the bot greets and shows its thumb.
    return Gesture::Named(chosen == 11 ? "greet" : chosen == 12 ? "thumbs_up" : "talk" + std::to_string(chosen));
  }
  float Length(const Memory* memory) const override { return static_cast<const Mine*>(memory)->gesture->length; }
  HumanPose At(const Moment& moment, Memory* memory) const override {
    Mine& mine = static_cast<Mine&>(*memory);
    HumanPose pose = mine.gesture->At(moment.time, moment.body);
    // The pose is taken first, so this step still shows the old gesture. With a length of 2, a
    // time of 1.99 and a delta of 0.02, the end is reached within the step, and the next gesture
    // is chosen from what Anim holds now. Length follows it from then on.
    if (again && moment.time + moment.delta >= mine.gesture->length) mine.gesture = Chosen(moment.animator);
    return pose;
  }
};

// Two layers: Body walks, reacts or sits by Status, and Hand lifts the right arm by isWaving
// whatever the body does. From each reaction and each held pose the way leads back to OnFeet.
Own<Plan> MakePlayer() {
  using namespace BodyPlans;
  auto made = Begin("Player", {{"MoveSpeed", Kind::Float},
                               {"MotionSpeed", Kind::Float},
                               {"IsGrounded", Kind::Bool},
                               {"FreeFall", Kind::Bool},
                               {"JumpTrigger", Kind::Bool},
                               {"Status", Kind::Int},
                               {"isWaving", Kind::Bool}});
  Plan::Layer& body = made->AddLayer("Body");
  body.Add("OnFeet", MakeOnFeet());
  struct Reaction {
    Status status;
    const char* motion;
  };
  for (Reaction reaction : {Reaction{Wave, "wave"},
                            {Clap, "clap"},
                            {ThumbsUp, "thumbs_up"},
                            {Greet, "greet"},
                            {Point, "point"},
                            {NodYes, "nod_yes"},
                            {ShakeNo, "shake_no"},
                            {Think, "think"},
                            {Cheer, "cheer"}}) {
    float number = static_cast<float>(reaction.status);
    // There are two ways back: Status has moved on, or the second one, which has no condition and
    // lets a reaction end while Status still holds its number.
    body.Add(reaction.motion, MotionNamed(reaction.motion)).changes = {
        {"OnFeet", {{StatusId, Test::IsNot, number}}, 0.25f}, {"OnFeet", {}, 0.1f, 1}};
    // Became, and not Is: otherwise a reaction that has gone back to its feet would start again
    // while Status stays the same.
    body.fromAnywhere.push_back({reaction.motion, {{StatusId, Test::Became, number}}, 0.15f});
  }
  struct Held {
    Status status;
    const char *state, *motion;
    float fade;
  };
  // These last as long as Status does. They enter on Is and, unlike the reactions, have no way
  // back without a condition.
  for (Held held : {Held{ClassroomChair, "ClassroomChair", "school_table", 0.35f},
                    {SitDown, "SitDown", "sit_down", 0.15f},
                    {StandUp, "StandUp", "stand_up", 0.1f},
                    {SeatHeld, "Seated", "seated", 0.25f}}) {
    float number = static_cast<float>(held.status);
    // Someone who has stood up is nearly in the standing pose, so that fade takes 0.15 in place of
    // 0.35.
    body.Add(held.state, MotionNamed(held.motion)).changes = {
        {"OnFeet", {{StatusId, Test::IsNot, number}}, held.status == StandUp ? 0.15f : 0.35f}};
    body.fromAnywhere.push_back({held.state, {{StatusId, Test::Is, number}}, held.fade});
  }
  // The layer is limited to these parts, so the legs keep walking under a raised hand.
  Plan::Layer& hand =
      made->AddLayer("Hand", {BodyPart::Head, BodyPart::RightArm, BodyPart::RightFingers, BodyPart::RightHandGoal});
  // Down has no motion of its own. The hand goes up in 0.1 and takes 0.55 to sink.
  hand.Add("Down").changes = {{"Up", {{WavingId}}, 0.1f}};
  hand.Add("Up", Make<RaisedHand>()).changes = {{"Down", {{WavingId, Test::Is, 0}}, 0.55f}};
  return made;
}

Own<Plan> MakeTalker() {
  auto made = Begin("Talker", {{"Status", Kind::Int}, {"Anim", Kind::Float}});
  Plan::Layer& body = made->AddLayer("Body");
  body.Add("Idle", MotionNamed("idle"));
  // One gesture for each time that Status becomes 1, then back to Idle. `again` stays false here.
  body.Add("Talk", Make<TalkGesture>()).changes = {{"Idle", {}, 0.25f, 1}};
  body.fromAnywhere = {{"Talk", {{StatusId, Test::Became, 1}}, 0.2f}};
  return made;
}

Own<Plan> MakeChatBot() {
  auto made =
      Begin("ChatBot",
            {{"Status", Kind::Int}, {"Anim", Kind::Float}, {"MoveSpeed", Kind::Float}, {"IsGrounded", Kind::Bool}});
  Plan::Layer& body = made->AddLayer("Body");
  auto talk = Make<TalkGesture>();
  // Both are needed for talk without a pause: `repeats` is set for the state, and `again` picks a
  // new gesture at each end.
  talk->again = true;
  talk->repeats = true;
  body.Add("Idle", MotionNamed("idle"));
  body.Add("Talk", talk);
  body.Add("Walk", MotionNamed("walk"));
  // Status alone decides: 0, 1 and 2 lead to their state from any other. No state has a way out of
  // its own, so another number changes nothing.
  body.fromAnywhere = {{"Idle", {{StatusId, Test::Is, 0}}, 0.3f},
                       {"Talk", {{StatusId, Test::Is, 1}}, 0.2f},
                       {"Walk", {{StatusId, Test::Is, 2}}, 0.25f}};
  return made;
}

// The maker is a template argument, so each has its own `made`. The plan is built when there is
// none yet, and callers get a reference to the one that is kept.
template <Own<Plan> (*MakeIt)()>
const Own<Plan>& Once() {
  static PerRun<Own<Plan>> made;
  if (!*made) made = MakeIt();
  return *made;
}

}  // namespace

const Own<AnimatorPlan>& BodyPlans::Player() { return Once<MakePlayer>(); }
const Own<AnimatorPlan>& BodyPlans::Talker() { return Once<MakeTalker>(); }
const Own<AnimatorPlan>& BodyPlans::ChatBot() { return Once<MakeChatBot>(); }
