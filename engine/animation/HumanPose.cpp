/*
 * Turns muscle values into the turns of bones and back, and mixes, mirrors and checks poses. A
 * muscle's angle is its rest plus its value times its unit, about the muscle's axis; Reading goes
 * that way and Writing goes back. Arms and legs need more, as their rolls are spread over
 * neighbouring bones: WriteLimb spreads them and ReadLimb gathers them again, so the two must
 * change together. Flip leads between the axes of a pose and those of the figure.
 */
#include "engine/animation/HumanPose.h"

#include "engine/animation/RotationVector.h"

namespace {

using enum HumanBone;

constexpr Vector3 X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};

// The table again, as it is needed in each frame.
struct Quick {
  std::array<Vector3, MuscleCount> axis;
  std::array<float, MuscleCount> rest, unit;
  std::array<size_t, MuscleCount> twin;
  std::array<float, MuscleCount> sign;
  Quick() {
    for (size_t i = 0; i < MuscleCount; ++i) {
      const Muscle& muscle = Muscles()[i];
      axis[i] = muscle.axis;
      rest[i] = muscle.rest;
      unit[i] = muscle.unit;
      twin[i] = static_cast<size_t>(muscle.twin);
      sign[i] = muscle.flips ? -1.0f : 1.0f;
    }
  }
};
// Filled while the program starts, so no initialiser in another file may count on it for
// converting poses.
const Quick table;

size_t Index(HumanBone bone) { return static_cast<size_t>(bone); }
// A mirrored turn keeps the x of its axis and reverses y and z, the opposite of what a mirrored
// place does.
Vector3 Sided(Vector3 axis, int side) { return side ? Vector3{axis.x, -axis.y, -axis.z} : axis; }

struct Reading {
  const HumanPose& pose;
  float Angle(int muscle) const {
    size_t i = static_cast<size_t>(muscle);
    return table.rest[i] + pose.muscles[i] * table.unit[i];
  }
  Vector3 Vector(int muscle) const { return table.axis[static_cast<size_t>(muscle)] * Angle(muscle); }
  Quaternion One(int muscle) const { return Rotation(Vector(muscle)); }
  // The two angles are added as one rotation vector, not as one turn after another, so neither
  // comes first. Writing::Two parts them by Dot, which holds for unit axes at right angles.
  Quaternion Two(int muscle) const { return Rotation(Vector(muscle) + Vector(muscle + 1)); }
};

struct Writing {
  HumanPose& pose;
  void Set(int muscle, float angle) const {
    size_t i = static_cast<size_t>(muscle);
    // The reverse of Reading::Angle. With a rest of 10 and a unit of 40, an angle of 30 gives 0.5.
    // The unit must not be 0.
    pose.muscles[i] = (angle - table.rest[i]) / table.unit[i];
  }
  void One(int muscle, Quaternion turn) const {
    Set(muscle, TwistAbout(turn, table.axis[static_cast<size_t>(muscle)]));
  }
  void Two(int muscle, Quaternion turn) const {
    Vector3 vector = RotationVector(turn);
    Set(muscle, Dot(vector, table.axis[static_cast<size_t>(muscle)]));
    Set(muscle + 1, Dot(vector, table.axis[static_cast<size_t>(muscle) + 1]));
  }
  // Drops the roll about the bone and answers it.
  float TwoWithoutRoll(int muscle, Quaternion turn, Vector3 along) const {
    float roll = TwistAbout(turn, along);
    // The roll is taken off on the right, the side of the next bone, so a caller can put it in
    // front of that bone's turn without changing the two together.
    Two(muscle, turn * Rotation(along, -roll));
    return roll;
  }
};

// Upper, lower and end bone of an arm or leg. The roll along the limb is shared between neighbours, half each,
// so that skin twists softly.
struct Limb {
  HumanBone upper, lower, end;
  int first;  // of its muscles: two of the upper joint, roll, hinge, lower roll, two of the end
  Vector3 along, hinge;
};
// The muscles of the shoulder come first in an arm, so the limb begins at ArmUp.
Limb Arm(int side) {
  return {side ? RightUpperArm : LeftUpperArm,
          side ? RightLowerArm : LeftLowerArm,
          side ? RightHand : LeftHand,
          (side ? MuscleAt::RightArm : MuscleAt::LeftArm) + ArmMuscle::ArmUp,
          Sided(X, side),
          Sided(-Y, side)};
}
Limb Leg(int side) {
  return {side ? RightUpperLeg : LeftUpperLeg,
          side ? RightLowerLeg : LeftLowerLeg,
          side ? RightFoot : LeftFoot,
          side ? MuscleAt::RightLeg : MuscleAt::LeftLeg,
          Sided(Y, side),
          Sided(X, side)};
}

// Multiplied from upper to end, the halves meet again on both sides of the hinge. Of a roll of 40
// degrees, 20 stay in the upper bone and 20 begin the lower one.
void WriteLimb(const Reading& read, const Limb& limb, BoneRotations& turns) {
  Quaternion roll = Rotation(limb.along, read.Angle(limb.first + 2) / 2);
  Quaternion lowerRoll = Rotation(limb.along, read.Angle(limb.first + 4) / 2);
  turns[Index(limb.upper)] = read.Two(limb.first) * roll;
  turns[Index(limb.lower)] = roll * Rotation(limb.hinge, read.Angle(limb.first + 3)) * lowerRoll;
  turns[Index(limb.end)] = lowerRoll * read.Two(limb.first + 5);
}

void ReadLimb(const Writing& write, const Limb& limb, Quaternion upper, Quaternion lower, Quaternion end) {
  const Vector3 x = limb.along, h = limb.hinge, k = Cross(x, h);
  // The half of the roll that stayed in the upper bone. If WriteLimb made these turns, the lower
  // bone begins with the same angle.
  float a = write.TwoWithoutRoll(limb.first, upper, x);
  // The lower bone is a roll, the hinge and another roll.
  Vector3 v{lower.x, lower.y, lower.z};
  float vx = Dot(v, x), vh = Dot(v, h), vk = Dot(v, k);
  // For a roll b, a hinge and a roll c, these two angles are b + c and b - c. With b = 20 and c =
  // 10 they are 30 and 10, and half their sum gives b back.
  float sum = 2 * std::atan2(vx, lower.w) * ToDegrees, difference = 2 * std::atan2(vk, vh) * ToDegrees;
  // Made of lengths, so it has no sign; the signed bend is read further down, once b is known.
  float bend = 2 * std::atan2(std::hypot(vh, vk), std::hypot(vx, lower.w)) * ToDegrees;
  float off = WrapDegrees((sum + difference) / 2 - a);
  // A hinge at -10 looks like one at 10 with the roll turned by 180. Adding 180 brings off back to
  // 0, and the bend then comes out as -10.
  if (std::abs(off) > 90 && bend < 30) off = WrapDegrees(off + 180);  // stretched beyond straight
  // A straight joint has no plane in which it bends.
  float b = a + off * SmoothStep(1, 6, bend);
  Quaternion rest = Rotation(x, -b) * lower;
  bend = TwistAbout(rest, h);
  // Whatever roll b did not take is left here and goes to the lower roll, so it is not lost.
  float c = TwistAbout(Rotation(h, -bend) * rest, x);
  float e = TwistAbout(end, x);
  // The end bone begins with its half of the lower roll, so that is taken off on the left and
  // added to c below.
  write.Two(limb.first + 5, Rotation(x, -e) * end);
  write.Set(limb.first + 2, a + b);
  write.Set(limb.first + 3, bend);
  write.Set(limb.first + 4, c + e);
}

}  // namespace

void ToBoneRotations(const HumanPose& pose, BoneRotations& turns) {
  Reading read{pose};
  turns[Index(Hips)] = Flip(pose.rotation);
  int muscle = 0;
  // Three muscles for each bone, two that tilt and one that twists. They are numbered in this
  // order: Spine has 0 to 2, Head 12 to 14.
  for (HumanBone bone : {Spine, Chest, UpperChest, Neck, Head}) {
    turns[Index(bone)] = read.Two(muscle) * read.One(muscle + 2);
    muscle += 3;
  }
  turns[Index(LeftEye)] = read.Two(MuscleAt::LeftEye);
  turns[Index(RightEye)] = read.Two(MuscleAt::RightEye);
  turns[Index(Jaw)] = read.Two(MuscleAt::Jaw);
  for (int side = 0; side < 2; ++side) {
    WriteLimb(read, Leg(side), turns);
    turns[Index(side ? RightToes : LeftToes)] =
        read.One((side ? MuscleAt::RightLeg : MuscleAt::LeftLeg) + LegMuscle::ToesUp);
    turns[Index(side ? RightShoulder : LeftShoulder)] = read.Two(side ? MuscleAt::RightArm : MuscleAt::LeftArm);
    WriteLimb(read, Arm(side), turns);
    int finger = side ? MuscleAt::RightFingers : MuscleAt::LeftFingers;
    size_t bone = Index(side ? RightThumbProximal : LeftThumbProximal);
    // A finger has four muscles for three bones: two at the first joint and one at each of the
    // others.
    for (int i = 0; i < 5; ++i, finger += 4, bone += 3) {
      turns[bone] = read.Two(finger);
      turns[bone + 1] = read.One(finger + 2);
      turns[bone + 2] = read.One(finger + 3);
    }
  }
}

// Writes only the muscles of this leg; the rest of the pose stays as it was.
void FromLeg(const BoneRotations& turns, int side, HumanPose& pose) {
  Writing write{pose};
  Limb leg = Leg(side);
  ReadLimb(write, leg, turns[Index(leg.upper)], turns[Index(leg.lower)], turns[Index(leg.end)]);
  write.One(leg.first + LegMuscle::ToesUp, turns[Index(side ? RightToes : LeftToes)]);
}

void FromArm(const BoneRotations& turns, int side, HumanPose& pose) {
  Writing write{pose};
  Limb arm = Arm(side);
  float roll = write.TwoWithoutRoll(side ? MuscleAt::RightArm : MuscleAt::LeftArm,
                                    turns[Index(side ? RightShoulder : LeftShoulder)], arm.along);
  // No muscle holds the roll of a shoulder, so the upper arm takes it over and the hand keeps its
  // direction.
  ReadLimb(write, arm, Rotation(arm.along, roll) * turns[Index(arm.upper)], turns[Index(arm.lower)],
           turns[Index(arm.end)]);
}

// Sets the muscles and the rotation. The position and the feet are left to the caller.
void FromBoneRotations(const BoneRotations& turns, HumanPose& pose) {
  Writing write{pose};
  pose.rotation = Flip(turns[Index(Hips)]);
  int muscle = 0;
  for (HumanBone bone : {Spine, Chest, UpperChest, Neck, Head}) {
    Quaternion turn = turns[Index(bone)];
    float twist = TwistAbout(turn, -Y);
    // The twist is measured about -Y, so the same angle about Y takes it off.
    write.Two(muscle, turn * Rotation(Y, twist));
    write.Set(muscle + 2, twist);
    muscle += 3;
  }
  // Eyes and jaw have no muscle for a roll about Z, so it is dropped.
  write.TwoWithoutRoll(MuscleAt::LeftEye, turns[Index(LeftEye)], Z);
  write.TwoWithoutRoll(MuscleAt::RightEye, turns[Index(RightEye)], Z);
  write.TwoWithoutRoll(MuscleAt::Jaw, turns[Index(Jaw)], Z);
  // The line along which TPose in Humanoid.cpp lays the thumb. If one changes, the other must too,
  // or part of the thumb's bend is dropped as roll.
  const Vector3 thumb = Vector3{0.698f, -0.160f, 0.698f}.Unit();
  for (int side = 0; side < 2; ++side) {
    FromLeg(turns, side, pose);
    FromArm(turns, side, pose);
    int finger = side ? MuscleAt::RightFingers : MuscleAt::LeftFingers;
    size_t bone = Index(side ? RightThumbProximal : LeftThumbProximal);
    for (int i = 0; i < 5; ++i, finger += 4, bone += 3) {
      write.TwoWithoutRoll(finger, turns[bone], Sided(i == 0 ? thumb : X, side));
      write.One(finger + 2, turns[bone + 1]);
      write.One(finger + 3, turns[bone + 2]);
    }
  }
}

bool HumanPose::Finite() const {
  // NaN and infinity survive any addition, and opposite infinities give NaN, so one test of the
  // sum is enough.
  float sum = position.x + position.y + position.z + rotation.x + rotation.y + rotation.z + rotation.w;
  for (float value : muscles) sum += value;
  for (const Foot& foot : feet) sum += foot.place.x + foot.place.y + foot.place.z + foot.turn.x + foot.turn.w;
  return std::isfinite(sum);
}

HumanPose HumanPose::Mirrored() const {
  HumanPose mirrored;
  for (size_t i = 0; i < MuscleCount; ++i) mirrored.muscles[i] = muscles[table.twin[i]] * table.sign[i];
  mirrored.position = Flip(position);
  mirrored.rotation = Flip(rotation);
  for (size_t side = 0; side < 2; ++side) {
    // The feet change sides, as the muscles do through their twins.
    const Foot& other = feet[1 - side];
    mirrored.feet[side] = {Flip(other.place), Flip(other.turn), other.weight};
  }
  return mirrored;
}

HumanPose Blend(const HumanPose& from, const HumanPose& to, float share) {
  // At the ends and beyond them a pose is returned as it is, so a share outside 0 to 1 never
  // overshoots.
  if (share <= 0) return from;
  if (share >= 1) return to;
  HumanPose pose;
  for (size_t i = 0; i < MuscleCount; ++i) pose.muscles[i] = Lerp(from.muscles[i], to.muscles[i], share);
  pose.position = Lerp(from.position, to.position, share);
  pose.rotation = Slerp(from.rotation, to.rotation, share);
  for (size_t side = 0; side < 2; ++side) {
    const HumanPose::Foot &a = from.feet[side], &b = to.feet[side];
    HumanPose::Foot& foot = pose.feet[side];
    foot.weight = Lerp(a.weight, b.weight, share);
    // One that has no place of its own takes the other's.
    float part = a.weight <= 0 ? 1 : b.weight <= 0 ? 0 : share;
    foot.place = Lerp(a.place, b.place, part);
    foot.turn = Slerp(a.turn, b.turn, part);
  }
  return pose;
}
