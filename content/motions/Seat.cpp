/*
 * Builds the poses of a body that sits on a seat, gets onto it, gets up again or sits at a table.
 * Sitting gives hips, trunk and feet; Seated and AtTable lay named arm poses over it and finish
 * it. SittingDown and StandingUp only set curves over time, and Between makes a pose of them: it
 * mixes Standing with Sitting and asks Seated at time 0 where the hands belong. These poses follow
 * from their arguments alone, while KeepOffThighs corrects a finished pose in place.
 */
#include "content/motions/Seat.h"

#include "content/motions/Hands.h"
#include "content/motions/Standing.h"
#include "engine/animation/RotationVector.h"

namespace {

using namespace ArmMuscle;

// Adds to what the arm already has, so the breathing that Sitting put into shoulder and elbow
// stays.
void TakeArm(Posing& p, int side, const char* name) {
  const ArmPose& pose = ArmPoseNamed(name);
  for (int i = 0; i < 9; ++i) p.Arm(side, i) += pose.arm[static_cast<size_t>(i)];
  HoldHand(p, side, pose.hand, 1);
}

// Everything that changes between standing and sitting, each in its own time.
struct Shares {
  // At 0 the body stands, at 1 it sits. `lean` and `reach` instead rise and fall back to 0 on the
  // way, and `reach` may peak above 1.
  float z, y, body, lean, reach;
  float hands[2], feet[2];  // left, right
};

HumanPose Between(float t, const Shares& s, float glance, const Humanoid& body) {
  Posing p = Standing(t, -0.3f);
  Posing seat = Sitting(0, false);
  for (size_t i = 0; i < MuscleAt::LeftLeg; ++i) p.muscles[i] = Lerp(p.muscles[i], seat.muscles[i], s.body);
  const Posing::Hips stand = p.hips;
  p.hips = {Lerp(stand.x, seat.hips.x, s.body),       Lerp(stand.y, seat.hips.y, s.y),
            Lerp(stand.z, seat.hips.z, s.z),          Lerp(stand.yaw, seat.hips.yaw, s.body),
            Lerp(stand.roll, seat.hips.roll, s.body), Lerp(stand.pitch, seat.hips.pitch, s.body)};
  p.hips.pitch += 24 * s.lean;
  p.Trunk(22 * s.lean, 0, 6 * glance);
  // The head takes back 24 degrees of the lean, so the face does not drop with the trunk.
  p.Head(10 * glance - 24 * s.lean, 0, 24 * glance);
  p.Eyes(-10 * glance, 14 * glance);
  for (size_t side = 0; side < 2; ++side) {
    // `step` is 0 at both ends, so the foot leaves and meets the floor flat. At q = 0.5 it is
    // 0.25: the heel is 7.5 degrees up and the foot 0.0175 sizes.
    float q = s.feet[side], step = q * (1 - q);
    Posing::Foot &foot = p.feet[side], &to = seat.feet[side];
    foot = {Lerp(foot.x, to.x, q), Lerp(foot.z, to.z, q), Lerp(foot.yaw, to.yaw, q), 30 * step, 0.07f * step, 1};
  }
  for (int side = 0; side < 2; ++side) {
    p.Arm(side, ArmUp) += 0.06f * s.reach;
    p.Arm(side, ArmForward) += (side ? 0.57f : 0.52f) * s.reach;
    p.Arm(side, ArmTurnIn) -= 0.38f * s.reach;
    p.Arm(side, ElbowBend) += 0.16f * s.reach;
    // The hand turns as it will lie.
    const ArmPose& thigh = ArmPoseNamed(side ? "thigh" : "thigh_far");
    for (int muscle : {ForearmTurnIn, HandBend, HandTilt}) {
      p.Arm(side, muscle) = Lerp(p.Arm(side, muscle), thigh.arm[static_cast<size_t>(muscle)], s.hands[side]);
    }
  }
  HumanPose pose = p.Finish(body);
  if (s.hands[0] <= 0 && s.hands[1] <= 0) return pose;

  // Hands ride on the thighs, where they lie when seated.
  using enum HumanBone;
  Humanoid::Figure seated, now;
  body.Unfold(Seated(0, body), seated);
  body.Unfold(pose, now);
  for (int side = 0; side < 2; ++side) {
    float share = s.hands[side];
    if (share <= 0) continue;
    size_t leg = static_cast<size_t>(LeftUpperLeg) + static_cast<size_t>(side),
           hand = static_cast<size_t>(LeftHand) + static_cast<size_t>(side);
    // The wrist as the seated thigh sees it, with the turn of the thigh taken out. Put back
    // through the present thigh, the target tilts with the leg while the body is still on its way.
    Vector3 onThigh = seated.whole[leg].Inverse() * (seated.places[hand] - seated.places[leg]);
    Vector3 wrist = Lerp(now.places[hand], now.places[leg] + now.whole[leg] * onThigh, share);
    Vector3 pole{side ? -0.7f : 0.7f, -1, -0.35f};
    size_t first = static_cast<size_t>(side ? MuscleAt::RightArm : MuscleAt::LeftArm);
    // Forearm and hand were blended towards the thigh pose before Finish. Their values are put
    // back after FromArm, so the reach decides only the rest of the arm.
    std::array<float, 3> kept{pose.muscles[first + ForearmTurnIn], pose.muscles[first + HandBend],
                              pose.muscles[first + HandTilt]};
    ReachFor(body, now, side, wrist, pole, false);
    FromArm(now.turns, side, pose);
    pose.muscles[first + ForearmTurnIn] = kept[0];
    pose.muscles[first + HandBend] = kept[1];
    pose.muscles[first + HandTilt] = kept[2];
  }
  return pose;
}

}  // namespace

Posing Sitting(float t, bool looks) {
  // Breath repeats after 4 seconds and the sway after 12, so the pose repeats every 12; AtTable
  // runs through just that span in its 6 seconds.
  const float b = Breath(t);
  Posing p;
  p.hips = {0, -0.5f, -0.33f, 1.5f, 0.5f + 0.6f * Sine(t / 12), -7};
  p.Trunk(7 - 1.4f * b, -1 - 0.6f * Sine(t / 12), -1.5f + 0.8f * Sine(t / 12 + 0.2f));
  p.Head(-1 + 0.8f * b, 0, Sine(t / 12 + 0.4f));
  for (int side = 0; side < 2; ++side) {
    p.Arm(side, ShoulderUp) += 0.05f * b;
    p.Arm(side, ElbowBend) += 0.008f * b;
  }
  p.feet[0] = {0.02f, 0.055f, 9};
  p.feet[1] = {0.015f, 0.115f, 13};
  if (looks) {
    // The glance is 0 at time 0, so Seated starts from the same trunk and feet that Between ends
    // on.
    float look = There(2, 2.6f, 5, 5.8f, t - 12 * std::floor(t / 12));
    p.Head(0, 2 * look, 10 * look);
  }
  return p;
}

HumanPose Seated(float t, const Humanoid& body) {
  Posing p = Sitting(t, true);
  TakeArm(p, 1, "thigh");
  TakeArm(p, 0, "thigh_far");
  return p.Finish(body);
}

HumanPose AtTable(float t, const Humanoid& body) {
  t -= TableSeconds * std::floor(t / TableSeconds);
  Posing p = Sitting(t * 2, false);  // its slow sway fits into the loop
  p.hips.pitch = 4;
  p.Trunk(4, 0, 0);
  p.Head(-8, 0, 0);
  p.feet[0].z = 0.075f;
  p.feet[1].z = 0.015f;
  p.feet[1].pitch = 14;
  TakeArm(p, 1, "desk_top");
  TakeArm(p, 0, "desk_under");
  float reads = There(1.5f, 2, 4.2f, 4.8f, t);
  p.Head(14 * reads, 3 * reads, -5 * reads);
  p.Eyes(-12 * reads, 0);
  p.Trunk(2 * reads, 0, 0);
  return p.Finish(body);
}

HumanPose SittingDown(float t, const Humanoid& body) {
  // The feet shift only from 1.5 on, when the hips have been down since 1.45. By 2.06 each share
  // is settled, before SitSeconds is over.
  Shares s{Glide(0.15f, 1.3f, t),
           Glide(0.28f, 1.45f, t),
           Glide(0.3f, 1.6f, t),
           There(0.1f, 0.95f, 1.15f, 2, t),
           1.25f * There(0.15f, 0.8f, 1.15f, 1.75f, t),
           {Glide(0.78f, 1.3f, t), Glide(0.66f, 1.16f, t)},
           {Glide(1.74f, 2.06f, t), Glide(1.5f, 1.82f, t)}};
  return Between(t, s, There(0, 0.3f, 0.45f, 0.9f, t), body);
}

HumanPose StandingUp(float t, const Humanoid& body) {
  // Here the feet go first: both stand by 0.62, before the hips rise at 0.72.
  Shares s{1 - Glide(0.55f, 1.7f, t),
           1 - Glide(0.72f, 1.85f, t),
           1 - Glide(0.7f, 1.8f, t),
           There(0.12f, 0.87f, 0.95f, 1.9f, t),
           1.3f * There(0.25f, 0.7f, 0.98f, 1.78f, t),
           {1 - Glide(0.74f, 1.2f, t), 1 - Glide(0.84f, 1.3f, t)},
           {1 - Glide(0.28f, 0.62f, t), 1 - Glide(0.1f, 0.44f, t)}};
  return Between(t, s, 0, body);
}

void KeepOffThighs(const Humanoid& body, HumanPose& pose) {
  using enum HumanBone;
  constexpr float LeastWrist = 0.614f, LeastFinger = 0.616f, Inside = 0.27f;  // sizes over the floor, from the middle
  Humanoid::Figure figure;
  body.Unfold(pose, figure);
  for (int side = 0; side < 2; ++side) {
    const size_t hand = static_cast<size_t>(LeftHand) + static_cast<size_t>(side),
                 lower = static_cast<size_t>(LeftLowerArm) + static_cast<size_t>(side),
                 upper = static_cast<size_t>(LeftUpperArm) + static_cast<size_t>(side);
    const HumanBone finger = side ? RightMiddleProximal : LeftMiddleProximal;
    const Vector3 wrist = figure.places[hand];
    // How far the wrist is too low, or the finger if that is worse. The hand keeps its turn below,
    // so lifting the wrist by this much lifts the finger as much.
    float missing = LeastWrist * body.size - wrist.y;
    if (body.Has(finger))
      missing = std::max(missing, LeastFinger * body.size - figure.places[static_cast<size_t>(finger)].y);
    // Full within 0.25 sizes of the middle, nothing beyond 0.29: a hand beside the legs may hang
    // low, and one crossing the border does not jump.
    missing *= 1 - SmoothStep(Inside - 0.02f, Inside + 0.02f, std::abs(wrist.x) / body.size);
    if (missing < 0.0005f) continue;
    ReachFor(body, figure, side, wrist + Up * missing, figure.places[lower] - figure.places[upper], true);
    FromArm(figure.turns, side, pose);
  }
}
