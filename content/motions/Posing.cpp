/*
 * Turns a Posing, described by muscles, hips and feet, into a finished HumanPose, and bends an arm
 * to a point. Trunk, Head and Eyes add angles to the muscles, Mix and Mirrored combine or turn
 * round whole poses, and Finish comes last: it sets the hips and ankles, works out the knees
 * between them and writes the leg turns and foot goals. ReachFor works on a Figure instead, whose
 * places and turns must already be up to date. Legs and arms share Within and Bend for the joint
 * in the middle.
 */
#include "content/motions/Posing.h"

#include "engine/animation/RotationVector.h"

namespace {

using enum HumanBone;

constexpr Vector3 X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};

// Counts on the right bone following its left one directly in HumanBone.
size_t Index(HumanBone bone, int side = 0) { return static_cast<size_t>(bone) + static_cast<size_t>(side); }

// Finds the joint between two bones, from their ends and the side to which they bend.
Vector3 Bend(Vector3 from, Vector3 way, float reach, Vector3 side, float upper, float lower) {
  side = (side - way * Dot(side, way)).Unit();
  // The law of cosines gives how far along the way the joint lies. With both bones 0.4 and a reach
  // of 0.6 that is 0.3, and the joint stands out by the root of 0.16 - 0.09, about 0.26. The way
  // must have length 1.
  float along = (upper * upper + reach * reach - lower * lower) / (2 * reach);
  return from + way * along + side * std::sqrt(std::max(upper * upper - along * along, 0.0f));
}
// Keeps the limb from being quite straight or folded beyond what its bones allow, so that the
// triangle in Bend exists. Bones of 0.45 and 0.40 can reach from 0.051 to just under 0.85.
float Within(float reach, float upper, float lower) {
  return std::clamp(reach, 1.02f * std::abs(upper - lower), 0.9995f * (upper + lower));
}

}  // namespace

// Shares each angle among three joints, so a bend of 20 becomes 7, 7.6 and 5.4. The shares sum to
// 1. Dividing by the unit turns an angle into a muscle value, and repeated calls add up.
void Posing::Trunk(float bend, float lean, float turn) {
  constexpr float shares[] = {0.35f, 0.38f, 0.27f};
  for (size_t i = 0; i < 3; ++i) {
    muscles[i * 3] += shares[i] * bend / Muscles()[i * 3].unit;
    muscles[i * 3 + 1] += shares[i] * lean / Muscles()[i * 3 + 1].unit;
    muscles[i * 3 + 2] += shares[i] * turn / Muscles()[i * 3 + 2].unit;
  }
}

void Posing::Head(float nod, float tilt, float look) {
  constexpr float shares[] = {0.4f, 0.6f};
  for (size_t i = 0; i < 2; ++i) {
    size_t at = MuscleAt::Neck + i * 3;
    muscles[at] += shares[i] * nod / Muscles()[at].unit;
    muscles[at + 1] += shares[i] * tilt / Muscles()[at + 1].unit;
    muscles[at + 2] += shares[i] * look / Muscles()[at + 2].unit;
  }
}

void Posing::Eyes(float up, float side) {
  for (size_t eye : {MuscleAt::LeftEye, MuscleAt::RightEye}) {
    muscles[eye] += up / Muscles()[eye].unit;
    // The two eyes count sideways in opposite directions, so one sign is turned to make them look
    // the same way.
    muscles[eye + 1] += (eye == MuscleAt::LeftEye ? -side : side) / Muscles()[eye + 1].unit;
  }
}

void Posing::Mix(const Posing& other, float share) {
  if (share <= 0) return;
  for (size_t i = 0; i < MuscleCount; ++i) muscles[i] = Lerp(muscles[i], other.muscles[i], share);
  // Mixes just the fields named in the calls below: a new field of Hips or Foot must be added
  // there. The angles are mixed as plain numbers, and inAir stays that of this pose.
  auto mix = [share](auto& mine, const auto& theirs, auto... fields) {
    ((mine.*fields = Lerp(mine.*fields, theirs.*fields, share)), ...);
  };
  mix(hips, other.hips, &Hips::x, &Hips::y, &Hips::z, &Hips::yaw, &Hips::roll, &Hips::pitch);
  for (size_t i = 0; i < 2; ++i) {
    mix(feet[i], other.feet[i], &Foot::x, &Foot::z, &Foot::yaw, &Foot::pitch, &Foot::lift, &Foot::toe);
  }
}

Posing Posing::Mirrored() const {
  Posing mirrored = *this;
  HumanPose pose;
  pose.muscles = muscles;
  mirrored.muscles = pose.Mirrored().muscles;
  mirrored.hips.x = -hips.x;
  mirrored.hips.yaw = -hips.yaw;
  mirrored.hips.roll = -hips.roll;
  for (size_t side = 0; side < 2; ++side) {
    const Foot& other = feet[1 - side];
    Foot& foot = mirrored.feet[side];
    foot.pitch = other.pitch;
    foot.lift = other.lift;
    foot.toe = other.toe;
  }
  return mirrored;
}

// Hip offsets and foot places count in body sizes, so one Posing fits bodies of different heights.
// Both ankles are worked out before any knee, because either leg may still lower the hips.
HumanPose Posing::Finish(const Humanoid& body) const {
  HumanPose pose;
  pose.muscles = muscles;
  const Quaternion turn = Rotation(Y, -hips.yaw) * Rotation(X, hips.pitch) * Rotation(Z, hips.roll);
  Vector3 place = body.PlaceOf(HumanBone::Hips) + Vector3{-hips.x, hips.y, hips.z} * body.size;

  struct Leg {
    Vector3 hip, ankle;  // the hip as seen from the hips joint
    Quaternion foot;
    float thigh, shin;
  } legs[2];
  for (int side = 0; side < 2; ++side) {
    const Foot& foot = feet[static_cast<size_t>(side)];
    Leg& leg = legs[side];
    const float out = side ? -1.0f : 1.0f;
    HumanBone upper = static_cast<HumanBone>(Index(LeftUpperLeg, side)),
              lower = static_cast<HumanBone>(Index(LeftLowerLeg, side)),
              end = static_cast<HumanBone>(Index(LeftFoot, side)), toes = static_cast<HumanBone>(Index(LeftToes, side));
    Vector3 ankle = body.PlaceOf(end);
    // The length from ankle to ball, with a small minimum so that the pivot never falls onto the
    // ankle's own line; a body without toe bones gets 0.11 of its size.
    float ball = body.Has(toes) ? std::max(body.PlaceOf(toes).z - ankle.z, 0.02f * body.size) : 0.11f * body.size;
    // It turns about a point on the floor, under the ball or under the heel.
    Vector3 pivot{0, -ankle.y, foot.pitch > 0 ? ball : -0.7f * ball};
    Quaternion yaw = Rotation(Y, out * foot.yaw), pitch = Rotation(X, foot.pitch);
    leg.foot = yaw * pitch;
    // The last term moves the ankle so that the pivot stays in place while the foot pitches.
    // Without it, a raised heel would push the ball into the floor.
    leg.ankle = ankle + Vector3{out * foot.x, foot.lift, foot.z} * body.size + yaw * (pivot - pitch * pivot);
    leg.hip = turn * (body.PlaceOf(upper) - body.PlaceOf(HumanBone::Hips));
    leg.thigh = Distance(body.PlaceOf(upper), body.PlaceOf(lower));
    leg.shin = Distance(body.PlaceOf(lower), ankle);
  }
  // No leg is longer than it is: the hips come down to the feet.
  for (const Leg& leg : legs) {
    Vector3 way = leg.ankle - place - leg.hip;
    float longest = 0.998f * (leg.thigh + leg.shin), level = way.x * way.x + way.z * way.z;
    if (way.LengthSquared() > longest * longest && way.y < 0) {
      // Lowers the hips by just what is missing. If the leg can stretch to 0.8 and the ankle is
      // 0.3 aside and 0.85 below, only 0.742 below is within reach, so the hips sink by 0.108.
      place.y -= -way.y - std::sqrt(std::max(longest * longest - level, 0.0f));
    }
  }

  BoneRotations turns;
  for (int side = 0; side < 2; ++side) {
    const Leg& leg = legs[side];
    const Foot& foot = feet[static_cast<size_t>(side)];
    Vector3 hip = place + leg.hip, way = leg.ankle - hip;
    // The knee points mostly where the foot does, partly where the hips do, and a little upward.
    Vector3 knee = Rotation(Y, (side ? -0.75f : 0.75f) * foot.yaw) * Z + turn * Z * 0.35f + Y * 0.25f;
    float reach = Within(way.Length(), leg.thigh, leg.shin);
    way = way.Unit();
    Vector3 middle = Bend(hip, way, reach, knee, leg.thigh, leg.shin), across = Cross(knee, way).Unit();
    auto along = [&](Vector3 down) { return Quaternion::Looking(Cross(across, -down.Unit()), -down.Unit()); };
    Quaternion thigh = along(middle - hip), shin = along(hip + way * reach - middle);
    // Each turn is relative to the bone above it, so the foot ends up exactly as planned, however
    // the knee is bent.
    turns[Index(LeftUpperLeg, side)] = turn.Inverse() * thigh;
    turns[Index(LeftLowerLeg, side)] = thigh.Inverse() * shin;
    turns[Index(LeftFoot, side)] = shin.Inverse() * leg.foot;
    // The toes bend back only while the heel is up: a pitch of 62 counts as 55, which at a toe
    // value of 0.4 makes 22 degrees.
    turns[Index(LeftToes, side)] = Rotation(X, -std::min(std::max(foot.pitch, 0.0f), 55.0f) * foot.toe);
    FromLeg(turns, side, pose);
    HumanPose::Foot& goal = pose.feet[static_cast<size_t>(side)];
    goal.place = Flip((leg.ankle - body.PlaceOf(static_cast<HumanBone>(Index(LeftFoot, side)))) / body.size);
    goal.turn = Flip(leg.foot);
    goal.weight = inAir ? 0 : 1;
  }
  pose.position = Flip((place - body.PlaceOf(HumanBone::Hips)) / body.size + Up);
  pose.rotation = Flip(turn);
  return pose;
}

// Bends one arm so that the wrist comes to the given place, with the elbow towards the pole. A
// target too far away only stretches the arm in its direction. With keepHand the hand keeps its
// direction in space; otherwise it turns along with the forearm.
void ReachFor(const Humanoid& body, Humanoid::Figure& figure, int side, Vector3 wrist, Vector3 pole, bool keepHand) {
  const size_t upper = Index(LeftUpperArm, side), lower = Index(LeftLowerArm, side), hand = Index(LeftHand, side);
  Vector3 shoulder = figure.places[upper], way = wrist - shoulder;
  float first = Distance(body.PlaceOf(static_cast<HumanBone>(upper)), body.PlaceOf(static_cast<HumanBone>(lower)));
  float second = Distance(body.PlaceOf(static_cast<HumanBone>(lower)), body.PlaceOf(static_cast<HumanBone>(hand)));
  float reach = Within(way.Length(), first, second);
  way = way.Unit();
  Vector3 elbow = Bend(shoulder, way, reach, pole, first, second);
  Vector3 along = (elbow - shoulder).Unit(), forearm = (shoulder + way * reach - elbow).Unit();
  Vector3 ahead = (forearm - along * Dot(forearm, along)).Unit();
  // The arm's own axis goes along it, its front to the side where the forearm is.
  Vector3 left = side ? -along : along;
  Quaternion whole = Quaternion::Looking(ahead, Cross(ahead, left));
  // Both must be read before the turns below are overwritten: the first recovers how the bone
  // above the arm is turned, the second how the hand was.
  Quaternion above = figure.whole[upper] * figure.turns[upper].Inverse(), handBefore = figure.whole[hand];
  // Rounding can take the product just past 1, for which acos has no result, hence the clamp.
  float bend = std::acos(std::clamp(Dot(along, forearm), -1.0f, 1.0f)) * ToDegrees;
  figure.turns[upper] = above.Inverse() * whole;
  figure.turns[lower] = Rotation(Vector3{0, side ? 1.0f : -1.0f, 0}, bend);
  if (keepHand) figure.turns[hand] = (whole * figure.turns[lower]).Inverse() * handBefore;
  body.Spread(figure, {static_cast<HumanBone>(upper), static_cast<HumanBone>(lower), static_cast<HumanBone>(hand)});
}
