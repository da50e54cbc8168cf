/*
 * Makes an avatar's body follow the head and hands of somebody with a headset. SetUp measures the
 * body once in its rest pose: bones, eye height, and how hands and fingers lie. OnLateFrame then
 * takes a pose, from the network or straight from a local rig, fits the body's size to the wearer,
 * and lowers the hips before it places arms, head and fingers. Legs and arms share one solver for
 * two bones. For the owner, Walk also tells the animator how fast the legs go.
 */
#include "app/people/headset/QueltAvatarRig.h"

#include "app/people/headset/QueltFirstPersonHead.h"
#include "app/people/headset/QueltXRMoves.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"

using Quelt::XR::RigPose;

namespace {

const int32_t MoveSpeed = ParameterId("MoveSpeed"), MotionSpeed = ParameterId("MotionSpeed"),
              IsGrounded = ParameterId("IsGrounded"), JumpTrigger = ParameterId("JumpTrigger");

// Puts a body into its rest pose while it is measured: it may sit or wave just now.
class AtRest {
 public:
  // Each bone is remembered before it is turned. Only the hips are moved as well: the other bones
  // get just the rotations of the rest pose.
  explicit AtRest(const Animator& body) {
    const Humanoid::Skeleton& rest = body.body()->tPose();
    for (size_t i = 0; i < HumanBoneCount; ++i) {
      Node* bone = body.Bone(static_cast<HumanBone>(i));
      if (!bone) continue;
      before_.push_back({bone, bone->localPosition(), bone->localRotation()});
      bone->SetLocalRotation(rest.rotations[i]);
      if (static_cast<HumanBone>(i) == HumanBone::Hips) bone->SetLocalPosition(rest.hips);
    }
  }
  ~AtRest() {
    // The scale stays as it is now instead of being restored, so a head that SetUp has shrunk
    // remains small.
    for (const Stood& one : before_) one.bone->SetLocalPose(one.place, one.turn, one.bone->localScale());
  }

 private:
  struct Stood {
    Node* bone;
    Vector3 place;
    Quaternion turn;
  };
  std::vector<Stood> before_;
};

// Relies on the order of HumanBone: a right bone comes a fixed number after its left one, 1 for
// arms and legs, 15 for fingers, which are five with three joints each.
HumanBone On(HumanBone left, bool isLeft, int apart) {
  return static_cast<HumanBone>(static_cast<int>(left) + (isLeft ? 0 : apart));
}

void MoveTowards(float& value, float goal, float step) { value += std::clamp(goal - value, -step, step); }

void TurnBy(Node& node, Quaternion turn) { node.SetRotation(turn * node.rotation()); }

// The angle of a triangle opposite its side d.
float InteriorAngle(float u, float l, float d) {
  // The law of cosines: sides of 0.3 and 0.3 with 0.3 across give 60 degrees, with 0.6 across 180.
  // The clamp keeps rounding from taking the cosine out of its range, where acos has no result.
  return std::acos(std::clamp((u * u + l * l - d * d) / (2 * u * l), -1.0f, 1.0f)) * ToDegrees;
}

}  // namespace

// ---- getting to know a body

QueltAvatarRig* QueltAvatarRig::Attach(PlayerNetworkSetup& player, Node& avatar) {
  auto* sync = player.node().Get<QueltRigSync>();
  if (!sync || !sync->IsHeadset()) return nullptr;
  auto& rig = player.node().Need<QueltAvatarRig>();
  rig.sync_ = sync;
  // Only for the player's own body is the head hidden, since their eyes are inside it.
  rig.SetUp(avatar, player.mine, player.mine);
  return &rig;
}

QueltAvatarRig* QueltAvatarRig::AttachLocal(Node& root, Node& avatar, QueltXRRig& source) {
  auto& rig = root.Need<QueltAvatarRig>();
  rig.local_ = source;
  rig.SetUp(avatar, true, false);
  return &rig;
}

void QueltAvatarRig::SetUp(Node& avatar, bool owner, bool hideHead) {
  model_ = avatar;
  owner_ = owner;
  // The scale the avatar came with. LearnHeight multiplies it, so it mustn't be zero where others
  // divide by it.
  modelScale_ = std::max(avatar.localScale().x, 1e-3f);
  standing_ = rising_ = low_ = crouch_ = 0;
  before_ = node().position();
  const auto* body = node().Get<Animator>();
  human_ = body && body->IsHuman();
  Node* head = human_ ? body->Bone(HumanBone::Head) : nullptr;
  if (hideHead && !QueltFirstPersonHead::Hide(&avatar, head)) {
    if (!head) head = QueltFirstPersonHead::FindHeadBone(avatar);
    // If Hide can't do it, the head bone is shrunk to almost nothing, and what hangs on it shrinks
    // as well.
    if (head) head->SetLocalScale(One * 0.0001f);
  }
  // Nothing of an earlier body may stay: without arms, OnLateFrame leaves a body that isn't human
  // alone.
  for (auto& arm : arms_) arm.reset();
  for (auto& fingers : fingers_) fingers.clear();
  headBone_ = hips_ = nullptr;
  if (human_) Measure(*body);
}

void QueltAvatarRig::Measure(const Animator& body) {
  // Must live until the end of this method. What is measured below, arms and fingers included,
  // holds for the rest pose only.
  const AtRest rest(body);
  const Quaternion toModel = model_->rotation().Inverse();
  headBone_ = Ref<Node>(body.Bone(HumanBone::Head));
  // How the head bone is turned when the model looks straight ahead. OnLateFrame puts the wearer's
  // turn in front of it, so that no turn gives the rest pose again, whatever axes the bone has.
  if (headBone_) headOffset_ = toModel * headBone_->rotation();
  const Node* eyes = body.Bone(HumanBone::LeftEye);
  if (!eyes) eyes = headBone_.Get();
  avatarEyes_ = eyes ? std::max((eyes->position().y - model_->position().y) / model_->worldScale().y, 0.5f) : 1.6f;
  constexpr float LeastAhead = 0.08f, PastCollar = 0.05f;  // metres
  const float ahead = eyes ? Dot(eyes->position() - model_->position(), model_->forward()) / model_->worldScale().z : 0;
  // Eyes 0.05 ahead count as 0.08, and for the owner as 0.13.
  eyesAhead_ = std::max(ahead, LeastAhead) + (owner_ ? PastCollar : 0);  // one doesn't look down one's own collar
  if (owner_) QueltXRMoves::AvatarEyeHeight = avatarEyes_;
  hips_ = Ref<Node>(body.Bone(HumanBone::Hips));
  for (int side = 0; side < 2; ++side) {
    const bool left = side == 0;
    arms_[side] = MakeArm(body, left);
    fingers_[side] = Fingers(body, left);
    const HumanBone leg[] = {HumanBone::LeftUpperLeg, HumanBone::LeftLowerLeg, HumanBone::LeftFoot};
    for (int i = 0; i < 3; ++i) legs_[side][i] = Ref<Node>(body.Bone(On(leg[i], left, 1)));
  }
}

std::optional<QueltAvatarRig::Arm> QueltAvatarRig::MakeArm(const Animator& body, bool left) const {
  const auto bone = [&](HumanBone one, int apart) { return body.Bone(On(one, left, apart)); };
  Node *upper = bone(HumanBone::LeftUpperArm, 1), *lower = bone(HumanBone::LeftLowerArm, 1),
       *hand = bone(HumanBone::LeftHand, 1), *finger = bone(HumanBone::LeftMiddleProximal, 15);
  // Without one of these three there is no arm, and then OnLateFrame poses nothing at all. A
  // missing finger only leaves the offset as it is.
  if (!upper || !lower || !hand) return {};
  Arm arm{upper, lower, hand, {}, left};
  if (finger) {
    const Quaternion toHand = hand->rotation().Inverse();
    const Vector3 ahead = toHand * (finger->position() - hand->position()).Unit(),
                  down = toHand * (model_->rotation() * -Up);
    // In the rest pose the two hands point away from each other. Swapping the factors for one of
    // them makes the second axis point the same way for both. The inverse then leads from the
    // wearer's hand to the axes of the bone.
    arm.offset = Quaternion::Looking(ahead, left ? Cross(ahead, down) : Cross(down, ahead)).Inverse();
  }
  return arm;
}

std::vector<QueltAvatarRig::FingerBone> QueltAvatarRig::Fingers(const Animator& body, bool left) const {
  std::vector<FingerBone> made;
  const Vector3 up = model_->rotation() * Up;
  for (int finger = 0; finger < 5; ++finger) {
    for (int joint = 0; joint < 3; ++joint) {
      const auto at = [&](int which) {
        // Three joints a finger, the thumb first: the last joint of the index finger is 3 + 2 = 5
        // after the first of the thumb, and 15 more on the right.
        return body.Bone(
            On(static_cast<HumanBone>(static_cast<int>(HumanBone::LeftThumbProximal) + finger * 3 + which), left, 15));
      };
      Node *bone = at(joint), *next = joint < 2 ? at(joint + 1) : nullptr;
      if (!bone) continue;
      // The last joint has no next one, so it takes the direction in which its parent leads to it.
      const Vector3 way = next             ? next->position() - bone->position()
                          : bone->parent() ? bone->position() - bone->parent()->position()
                                           : bone->forward();
      const Vector3 axis = Cross(up, way.Unit());
      // A finger that points straight up or down has no axis to bend around.
      if (axis.LengthSquared() < 1e-6f) continue;
      constexpr float Angles[] = {70, 90, 60};
      // The axis is kept as the bone itself sees it, because Curl applies the turn after the rest
      // rotation.
      made.push_back({*bone, bone->localRotation(), (bone->rotation().Inverse() * axis).Unit(),
                      finger == 0 ? 35 : Angles[joint],
                      finger == 0   ? FingerBone::Both
                      : finger == 1 ? FingerBone::Trigger
                                    : FingerBone::Grip});
    }
  }
  return made;
}

// ---- each frame

float QueltAvatarRig::WalkParameter(float metresPerSecond, float avatarScale) {
  // A small body needs quicker steps for the same way: 1 m/s gives 1.15 at full size and 2.3 at
  // half. Below half it gets no quicker.
  return metresPerSecond / std::max(avatarScale, 0.5f) * 1.15f;
}

void QueltAvatarRig::OnLateFrame() {
  const float time = Clock::Delta();
  if (owner_) Walk(time);
  RigPose pose;
  if (!human_ || !model_ || !arms_[0] || !arms_[1] || !Pose(pose)) return;
  const bool seated = Seated();
  // First of all, since it changes the model's scale, which the lines below read.
  LearnHeight(pose, seated, time);
  const float scale = model_->localScale().x / modelScale_;
  // The ground below the wearer's eyes is where they stand: their body is a little behind.
  model_->SetLocalPosition({0, model_->localPosition().y, -eyesAhead_ * scale});
  // Before arms and head: lowering the hips takes the shoulders along, and hands placed earlier
  // would miss their targets.
  Crouch(pose.HeadPosition.y, seated, time);
  PlaceHand(*arms_[0], pose.LeftPosition, pose.LeftRotation, pose.LeftTracked, scale);
  PlaceHand(*arms_[1], pose.RightPosition, pose.RightRotation, pose.RightTracked, scale);
  if (headBone_) {
    Quaternion turn = pose.HeadRotation;
    const float angle = Angle({}, turn);
    // Takes just the share of the turn that ends at the limit: at twice HeadLimit, half of it.
    if (angle > HeadLimit) turn = Slerp({}, turn, HeadLimit / angle);
    headBone_->SetRotation(node().rotation() * turn * headOffset_);
  }
  constexpr float Loose = 0.25f;
  Curl(fingers_[0], pose.LeftTracked ? pose.LeftGrip : Loose, pose.LeftTracked ? pose.LeftTrigger : Loose);
  Curl(fingers_[1], pose.RightTracked ? pose.RightGrip : Loose, pose.RightTracked ? pose.RightTrigger : Loose);
}

bool QueltAvatarRig::Pose(RigPose& pose) {
  if (!sync_) return local_ && local_->TryGetPose(node(), pose);
  pose = sync_->Pose();
  return sync_->HasPose();
}

// The legs go as fast as the wearer does. A jump is no walk.
void QueltAvatarRig::Walk(float time) {
  const Vector3 moved = node().position() - std::exchange(before_, node().position());
  float now = time > 0 ? std::hypot(moved.x, moved.z) / time : 0;
  // Faster than 6 m/s is taken for a leap to another place: 1 metre within a frame of 0.02 seconds
  // would be 50 m/s.
  if (now > 6) now = 0;
  // Gets as far in a second at any frame rate: after an eighth of a second, about 63 percent of
  // the difference is gone.
  speed_ += (now - speed_) * Clamp01(1 - std::exp(-8 * time));
  auto* body = node().Get<Animator>();
  if (!body) return;
  // Below 5 cm a second the legs stand still, or small sways of the head would make them shuffle.
  body->SetFloat(MoveSpeed, speed_ < 0.05f ? 0 : WalkParameter(speed_, model_ ? model_->localScale().x : 1));
  body->SetFloat(MotionSpeed, 1);
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  const bool grounded = !rig || rig->Grounded();
  body->SetBool(IsGrounded, grounded);
  body->SetBool(JumpTrigger, !grounded);
}

bool QueltAvatarRig::Seated() {
  // Looks four times a second at most and gives the last answer in between.
  if (Clock::RealTime() < nextSeatLook_) return seated_;
  nextSeatLook_ = Clock::RealTime() + 0.25;
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  const auto* player = node().Get<PlayerNetworkSetup>();
  if (owner_ && sync_)
    seated_ = rig && rig->SeatedOnChair();
  else
    seated_ = player && player->owner() && (*Sits)(*player->owner());
  return seated_;
}

// How tall the wearer is when they stand: who crouches or sits is no smaller for that. The body grows with them.
void QueltAvatarRig::LearnHeight(const RigPose& pose, bool seated, float time) {
  constexpr float SinksAfter = 30, Sinks = 0.02f;  // seconds, metres a second
  const float height = pose.HeadPosition.y;
  // Another wearer of the same headset is measured anew.
  if (std::exchange(wearer_, pose.Wearer) != pose.Wearer) standing_ = rising_ = low_ = 0;
  if (height > standing_) {
    low_ = 0;
    rising_ += time;
    // The first height counts at once. Later a greater one must last 0.3 seconds, so that a hop
    // makes nobody taller.
    if (rising_ > 0.3f || standing_ <= 0) standing_ = height;
  } else {
    rising_ = 0;
    const bool bends = seated || pose.Crouched;
    low_ = !bends && standing_ - height > CrouchThreshold ? low_ + time : 0;
    // A little lower sinks right away, 10 cm in 5 seconds. More than CrouchThreshold has to last
    // 30 seconds first, and who sits or crouches doesn't sink.
    if (!bends && (low_ == 0 || low_ > SinksAfter)) standing_ = std::max(height, standing_ - Sinks * time);
  }
  // Eyes at 1.7 on an avatar whose eyes are at 1.6 give 1.0625 times its own scale. The limits
  // keep a wrong height from making a giant or a dwarf.
  const float ratio = std::clamp(standing_ / avatarEyes_, 0.75f, 1.3f) * modelScale_, now = model_->localScale().x;
  if (std::abs(now - ratio) > 0.002f) model_->SetLocalScale(One * Lerp(now, ratio, 0.1f));
}

void QueltAvatarRig::Crouch(float height, bool seated, float time) {
  const float scale = model_->localScale().x / modelScale_, depth = standing_ - height;
  // Less than CrouchThreshold is no crouch. Deeper ones are limited by the size of the body, and
  // the hips approach the goal at 2.5 m/s instead of jumping there.
  MoveTowards(crouch_, depth > CrouchThreshold ? std::min(depth, (seated ? 0.75f : 0.6f) * scale) : 0, 2.5f * time);
  const bool whole = hips_ && std::ranges::all_of(legs_, [](const auto& leg) { return leg[0] && leg[1] && leg[2]; });
  if (crouch_ <= 0.005f || !whole) return;
  const Vector3 up = node().rotation() * Up, ahead = node().forward(), right = node().rotation() * Right;
  struct Foot {
    Vector3 place;
    Quaternion turn;
  } feet[2];
  // The feet are noted before the hips move, because these take the legs along. Afterwards the
  // legs are bent until the feet are back there, or further ahead when seated.
  for (int side = 0; side < 2; ++side) {
    feet[side] = {legs_[side][2]->position(), legs_[side][2]->rotation()};
    if (seated) feet[side].place += ahead * std::min(crouch_, 0.5f);
  }
  hips_->SetPosition(hips_->position() - up * crouch_);
  for (int side = 0; side < 2; ++side) {
    auto& [upper, lower, foot] = legs_[side];
    // The hint lies in front of the knee and a little outwards, so that knees bend forwards.
    SolveTwoBone(*upper, *lower, *foot, feet[side].place, feet[side].turn,
                 lower->position() + ahead * 0.6f + right * (side == 0 ? -0.1f : 0.1f));
  }
}

void QueltAvatarRig::PlaceHand(Arm& arm, Vector3 place, Quaternion turn, bool tracked, float scale) {
  const float side = arm.left ? -1 : 1;
  const Matrix4& root = node().world();
  if (tracked) {
    const Quaternion whole = node().rotation() * turn;
    arm.place = root.Point(place) + whole * WristFromGrip;
    arm.turn = whole * arm.offset;
    arm.hasTarget = true;
  } else if (arm.hasTarget) {
    // A hand that was lost glides to the side of the body, a tenth of the way each frame, and
    // keeps its last turn.
    arm.place = Lerp(arm.place, root.Point(Vector3{0.25f * side, 0.85f, 0.05f} * scale), 0.1f);
  } else {
    // A hand that was never tracked is left to the animation.
    return;
  }
  // The elbow is drawn outwards and back.
  SolveTwoBone(*arm.upper, *arm.lower, *arm.hand, arm.place, arm.turn,
               root.Point(Vector3{0.45f * side, 1, -0.25f} * scale));
}

void QueltAvatarRig::Curl(const std::vector<FingerBone>& fingers, float grip, float trigger) {
  for (const FingerBone& one : fingers) {
    // The thumb closes half as far as the stronger of the two: a full grip turns each of its
    // joints by 17.5 degrees.
    const float amount = one.driver == FingerBone::Trigger ? trigger
                         : one.driver == FingerBone::Grip  ? grip
                                                           : std::max(grip, trigger) / 2;
    // Starts from the rest rotation each time, so the bend doesn't add up over the frames.
    if (one.bone) one.bone->SetLocalRotation(one.rest * Quaternion::Around(one.axis, one.angle * amount));
  }
}

void QueltAvatarRig::SolveTwoBone(Node& a, Node& b, Node& c, Vector3 target, Quaternion turn, Vector3 hint) {
  const float u = Distance(b.position(), a.position()), l = Distance(c.position(), b.position());
  if (u < 1e-5f || l < 1e-5f) return;
  const Vector3 start = a.position(), goal = target - start;
  // Keeps the three points a triangle: bones of 0.3 and 0.25 reach from just over 0.05 to just
  // under 0.55. A target further off is only pointed at.
  const float length = std::clamp(goal.Length(), std::abs(u - l) + 0.0001f, u + l - 0.0001f);
  // The axis of the bend. A straight limb has none, so the hint is tried, then the target, and at
  // last simply up.
  Vector3 axis = Cross(b.position() - start, c.position() - b.position());
  if (axis.LengthSquared() < 1e-8f) axis = Cross(hint - start, c.position() - b.position());
  if (axis.LengthSquared() < 1e-8f) axis = Cross(goal, c.position() - b.position());
  if (axis.LengthSquared() < 1e-8f) axis = Up;
  // Opens or closes the middle joint until the end is as far from the start as the target. From
  // straight to 60 degrees between equal bones, it turns by 120.
  TurnBy(b, Quaternion::Around(axis.Unit(),
                               InteriorAngle(u, l, Distance(c.position(), start)) - InteriorAngle(u, l, length)));
  if ((c.position() - start).LengthSquared() > 1e-8f && goal.LengthSquared() > 1e-8f)
    TurnBy(a, Quaternion::Between(c.position() - start, goal));
  const Vector3 along = (c.position() - start).Unit();
  const auto beside = [&](Vector3 way) { return way - along * Dot(way, along); };
  const Vector3 from = beside(b.position() - start), to = beside(hint - start);
  // Turns the limb around the line from start to end, which moves the middle joint towards the
  // hint and leaves the end in place. An almost straight limb is left out: its middle joint points
  // nowhere clear.
  if (from.LengthSquared() > 0.001f * (u + l) * (u + l) && to.LengthSquared() > 1e-8f)
    TurnBy(a, Quaternion::Between(from, to));
  // Last, because each turn of the upper bones has turned this one too.
  c.SetRotation(turn);
}
