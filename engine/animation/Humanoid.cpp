/*
 * Fits human poses to a given skeleton and reads them back from it. Build finds the joint of each
 * bone, and Prepare lays the skeleton into a T-pose and keeps the place and turn of each bone
 * there; all later work is measured against these. ToSkeleton turns muscles into bone turns, hands
 * those of missing bones to neighbours, moves the legs if a foot has a goal, and ends with the
 * local rotations of the joints. FromSkeleton goes the other way. Inside, all is in the figure's
 * axes; Flip stands at the borders.
 */
#include "engine/animation/Humanoid.h"

#include "engine/animation/RotationVector.h"
#include "engine/scene/Node.h"

namespace {

using enum HumanBone;

size_t BoneIndex(HumanBone bone) { return static_cast<size_t>(bone); }
HumanBone At(size_t index) { return static_cast<HumanBone>(index); }

// Bones with their parents first.
const std::array<HumanBone, HumanBoneCount>& Outward() {
  // The numbers alone will not do, as UpperChest is the last but carries Neck and the shoulders.
  // The passes repeat until each bone has its parent before it.
  static const auto order = [] {
    std::array<HumanBone, HumanBoneCount> made{};
    std::array<bool, HumanBoneCount> done{};
    size_t next = 0;
    while (next < HumanBoneCount) {
      for (size_t i = 0; i < HumanBoneCount; ++i) {
        // Hips is its own parent and would wait for itself forever, so it is let through by its
        // number.
        if (done[i] || (i != 0 && !done[BoneIndex(ParentOf(At(i)))])) continue;
        done[i] = true;
        made[next++] = At(i);
      }
    }
    return made;
  }();
  return order;
}

// A skeleton in the figure's axes that can be turned joint by joint.
struct Stand {
  std::span<const Joint> skeleton;
  std::vector<Vector3> places;
  std::vector<Quaternion> turns;

  // Parents must come before their children in the skeleton, since the pose of a parent is read
  // while its children are placed. Scale works on places but is kept out of turns.
  explicit Stand(std::span<const Joint> joints) : skeleton(joints), places(joints.size()), turns(joints.size()) {
    std::vector<Matrix4> poses(joints.size());
    for (size_t i = 0; i < joints.size(); ++i) {
      const Joint& joint = joints[i];
      if (joint.parent < 0) {  // the object itself stands where it likes
        poses[i] = Matrix4::Pose({}, {}, joint.scale);
        continue;
      }
      size_t parent = static_cast<size_t>(joint.parent);
      poses[i] = poses[parent] * Matrix4::Pose(joint.position, joint.rotation, joint.scale);
      places[i] = Flip(poses[i].place());
      turns[i] = turns[parent] * Flip(joint.rotation);
    }
  }
  // Turns a joint with all that hangs on it, until the joint at lies in the direction way. A joint
  // that is missing, or two in the same place, change nothing.
  void Point(int joint, int at, Vector3 way) {
    if (joint < 0 || at < 0) return;
    size_t first = static_cast<size_t>(joint);
    Vector3 from = places[static_cast<size_t>(at)] - places[first];
    if (from.LengthSquared() < 1e-8f) return;
    Quaternion turn = Quaternion::Between(from, way);
    std::vector<bool> moves(skeleton.size());
    moves[first] = true;
    // One pass finds all that hangs below, because children come later than their parents.
    for (size_t i = first; i < skeleton.size(); ++i) {
      if (i != first) moves[i] = skeleton[i].parent >= 0 && moves[static_cast<size_t>(skeleton[i].parent)];
      if (!moves[i]) continue;
      places[i] = places[first] + turn * (places[i] - places[first]);
      turns[i] = turn * turns[i];
    }
  }
};

// Goes from the body outward: each Point also moves what lies below, so a lower joint set earlier
// would be turned away again.
void TPose(Stand& stand, const std::array<int, HumanBoneCount>& found) {
  // The sides are 1 apart in number, but 15 for fingers.
  auto joint = [&](HumanBone left, int side, int apart = 1) {
    return found[BoneIndex(left) + static_cast<size_t>(side * apart)];
  };
  for (int side = 0; side < 2; ++side) {
    Vector3 outward{side ? -1.0f : 1.0f, 0, 0};
    int foot = joint(LeftFoot, side), toes = joint(LeftToes, side);
    stand.Point(joint(LeftUpperLeg, side), joint(LeftLowerLeg, side), -Up);
    stand.Point(joint(LeftLowerLeg, side), foot, -Up);
    if (toes >= 0) {
      Vector3 way = stand.places[static_cast<size_t>(toes)] - stand.places[static_cast<size_t>(foot)];
      // Turns the foot straight ahead and keeps its slope. Toes at 0.05 -0.06 0.12 from the ankle
      // go to 0 -0.06 0.13. The least length of 0.01 gives toes right below the ankle a way
      // forward.
      stand.Point(foot, toes, {0, way.y, std::max(std::hypot(way.x, way.z), 0.01f)});
    }
    stand.Point(joint(LeftUpperArm, side), joint(LeftLowerArm, side), outward);
    stand.Point(joint(LeftLowerArm, side), joint(LeftHand, side), outward);
    stand.Point(joint(LeftHand, side), joint(LeftMiddleProximal, side, 15), outward);
    for (int finger = 0; finger < 5; ++finger) {
      Vector3 way = finger ? outward : Vector3{side ? -0.698f : 0.698f, -0.160f, 0.698f};
      HumanBone first = At(BoneIndex(LeftThumbProximal) + static_cast<size_t>(finger) * 3);
      int a = joint(first, side, 15), b = joint(At(BoneIndex(first) + 1), side, 15),
          c = joint(At(BoneIndex(first) + 2), side, 15);
      stand.Point(a, b, way);
      stand.Point(b, c, way);
    }
  }
}

}  // namespace

Own<Humanoid> Humanoid::Build(std::span<const Joint> skeleton, std::span<const NamedBone> bones, std::string name) {
  std::array<int, HumanBoneCount> found;
  found.fill(-1);
  for (const NamedBone& pair : bones) {
    std::optional<HumanBone> bone = HumanBoneNamed(pair.bone);
    // The first pair that finds a joint wins. One whose joint is missing leaves the bone open for
    // a later pair.
    if (!bone || found[BoneIndex(*bone)] >= 0) continue;
    // Joint 0 is the object itself and is no bone; Prepare relies on each found joint having a
    // parent.
    for (size_t i = 1; i < skeleton.size(); ++i) {
      if (skeleton[i].name != pair.joint) continue;
      found[BoneIndex(*bone)] = static_cast<int>(i);
      break;
    }
  }
  for (HumanBone bone : RequiredHumanBones()) {
    if (found[BoneIndex(bone)] >= 0) continue;
    Log::Warning("[Humanoid] " + name + " is no human body: it has no " + NameOf(bone));
    return {};
  }
  auto made = Make<Humanoid>();
  made->name = std::move(name);
  made->Prepare(skeleton, found);
  // FromSkeleton divides by the size, so one that is zero, negative or not a number is refused
  // here.
  if (std::isfinite(made->size) && made->size > 1e-4f) return made;
  Log::Warning("[Humanoid] " + made->name + " is no human body: its hips are not over its feet");
  return {};
}

Own<Humanoid> Humanoid::Build(const Node& root, std::span<const NamedBone> bones) {
  std::vector<Joint> skeleton;
  // Adds a node before its children, the order that Stand needs.
  auto add = [&](auto& self, const Node& node, int parent) -> void {
    int index = static_cast<int>(skeleton.size());
    skeleton.push_back({node.name, parent, node.localPosition(), node.localRotation(), node.localScale()});
    for (const Node* child : node.children()) self(self, *child, index);
  };
  add(add, root, -1);
  // The scale of the object is left out, so the body is measured in the object's own units.
  skeleton[0].scale = One;
  Own<Humanoid> made = Build(skeleton, bones, root.name);
  if (made) made->root_ = const_cast<Node*>(&root);
  return made;
}

void Humanoid::Prepare(std::span<const Joint> skeleton, const std::array<int, HumanBoneCount>& found) {
  Stand stand(skeleton);
  TPose(stand, found);
  for (size_t i = 0; i < HumanBoneCount; ++i) {
    if (found[i] < 0) continue;
    Known& known = joints_[i];
    size_t joint = static_cast<size_t>(found[i]);
    known.name = skeleton[joint].name;
    known.present = true;
    known.place = stand.places[joint];
    known.own = stand.turns[joint];
    // Both turns are kept because a joint's local rotation lies between them: above undone, then
    // own.
    known.above = stand.turns[static_cast<size_t>(skeleton[joint].parent)];
    tPose_.rotations[i] = Flip(known.above.Inverse() * known.own);
  }
  for (HumanBone bone : Outward()) {
    HumanBone parent = ParentOf(bone);
    while (!joints_[BoneIndex(parent)].present) parent = ParentOf(parent);
    joints_[BoneIndex(bone)].parent = parent;
    // With the place of its parent, a missing bone adds no length in Spread.
    if (!Has(bone)) joints_[BoneIndex(bone)].place = joints_[BoneIndex(parent)].place;
  }

  hips_ = PlaceOf(Hips);
  // A body whose origin is not between its feet stands on its lowest joint, give or take a sole.
  float lowest = std::min(PlaceOf(LeftFoot).y, PlaceOf(RightFoot).y);
  for (HumanBone toes : {LeftToes, RightToes}) {
    if (Has(toes)) lowest = std::min(lowest, PlaceOf(toes).y);
  }
  float leg = hips_.y - lowest;
  // Hips at 1 and the lowest joint at 0.08 give a leg of 0.92; 0.08 is below a fifth of that, so
  // the size is 1. With hips at 0 and feet at -0.9 it is 0.927.
  size = lowest >= 0 && lowest < 0.2f * leg ? hips_.y : leg * 1.03f;

  Matrix4 parent;
  // Gathers the joints between the object and the hips, as the hips' position is told in the space
  // of their parent. They are taken to stay as they stood here.
  for (int at = skeleton[static_cast<size_t>(found[0])].parent; at > 0; at = skeleton[static_cast<size_t>(at)].parent) {
    const Joint& joint = skeleton[static_cast<size_t>(at)];
    parent = Matrix4::Pose(joint.position, joint.rotation, joint.scale) * parent;
  }
  hipsParent_ = Matrix4::Pose({}, {}, skeleton[0].scale) * parent;
  toHipsParent_ = hipsParent_.Inverse();
  tPose_.hips = skeleton[static_cast<size_t>(found[0])].position;
}

// Gives the turn of a missing bone to a neighbour, as far as there is one.
void Humanoid::Merge(BoneRotations& turns) const {
  auto give = [&](HumanBone from, HumanBone to, bool after) {
    if (Has(from)) return;
    Quaternion &mine = turns[BoneIndex(from)], &other = turns[BoneIndex(to)];
    other = after ? other * mine : mine * other;
    mine = {};
  };
  // UpperChest before Chest, so that a body with neither gets both turns in Spine. A turn given to
  // a parent goes behind its own, one given to a child goes in front, and so the whole chain turns
  // as before.
  give(UpperChest, Chest, true);
  give(Chest, Spine, true);
  give(Neck, Head, false);
  give(LeftShoulder, LeftUpperArm, false);
  give(RightShoulder, RightUpperArm, false);
}

void Humanoid::Unfold(const HumanPose& pose, Figure& figure) const {
  ToBoneRotations(pose, figure.turns);
  Merge(figure.turns);
  // A position of 0 1 0 leaves the hips where the T-pose has them; with a size of 2, 0 0.9 0
  // lowers them by 0.2.
  figure.places[0] = hips_ + (Flip(pose.position) - Up) * size;
  Spread(figure);
  if (pose.feet[0].weight > 0 || pose.feet[1].weight > 0) PlantFeet(pose, figure);
}

void Humanoid::Spread(Figure& figure) const {
  figure.whole[0] = figure.turns[0];
  for (HumanBone bone : Outward()) {
    if (bone != Hips) Spread(figure, {bone});
  }
}

// Parents must be named before their children, and the bones below must be named too, or they keep
// their old places. A bone's place follows from the turn of its parent, not from its own.
void Humanoid::Spread(Figure& figure, std::initializer_list<HumanBone> bones) const {
  for (HumanBone bone : bones) {
    const Known& known = joints_[BoneIndex(bone)];
    size_t parent = BoneIndex(known.parent);
    figure.whole[BoneIndex(bone)] =
        known.present ? figure.whole[parent] * figure.turns[BoneIndex(bone)] : figure.whole[parent];
    figure.places[BoneIndex(bone)] =
        figure.places[parent] + figure.whole[parent] * (known.place - PlaceOf(known.parent));
  }
}

// Bends each leg, the knee on the side where it is, until the ankle is in its place.
void Humanoid::PlantFeet(const HumanPose& pose, Figure& figure) const {
  for (int side = 0; side < 2; ++side) {
    const HumanPose::Foot& foot = pose.feet[static_cast<size_t>(side)];
    if (foot.weight <= 0) continue;
    const size_t upper = BoneIndex(side ? RightUpperLeg : LeftUpperLeg),
                 lower = BoneIndex(side ? RightLowerLeg : LeftLowerLeg), end = BoneIndex(side ? RightFoot : LeftFoot);
    Vector3 hip = figure.places[upper], knee = figure.places[lower], ankle = figure.places[end];
    // The place of a foot is counted from the ankle in the T-pose, in sizes of the body; the
    // weight draws the ankle there from where the muscles have it.
    Vector3 goal = Lerp(ankle, joints_[end].place + Flip(foot.place) * size, foot.weight);
    Quaternion turn = Slerp(figure.whole[end], Flip(foot.turn), foot.weight);
    if ((goal - ankle).LengthSquared() > 1e-11f) {
      float thigh = Distance(hip, knee), shin = Distance(knee, ankle);
      // Keeps the three lengths a possible triangle. With 0.45 and 0.43 the reach stays between
      // 0.0205 and about 0.8796, so for a goal farther away the ankle stops short, on the line
      // towards it.
      float reach = std::clamp(Distance(hip, goal), 1.02f * std::abs(thigh - shin) + 1e-4f, 0.9995f * (thigh + shin));
      Vector3 old = (ankle - hip).Unit(), way = (goal - hip).Unit();
      // The part of the knee's way that stands off the line from hip to ankle: the side to which
      // it bends.
      Vector3 bent = knee - hip - old * Dot(knee - hip, old);
      // A straight leg shows no such side, so the front of the thigh serves.
      if (bent.LengthSquared() < 1e-8f) bent = figure.whole[upper] * Forward;
      bent = Quaternion::Between(old, way) * bent;
      bent = (bent - way * Dot(bent, way)).Unit();
      // By the law of cosines, how far along the line the knee stands. With both bones 0.5 and a
      // reach of 0.8 it is 0.4, and the knee is 0.3 off the line.
      float along = (thigh * thigh + reach * reach - shin * shin) / (2 * reach);
      Vector3 newKnee = hip + way * along + bent * std::sqrt(std::max(thigh * thigh - along * along, 0.0f));

      // A whole turn is the parent's times the bone's own, so undoing the own one leaves the
      // parent's.
      Quaternion above = figure.whole[upper] * figure.turns[upper].Inverse();
      Quaternion newUpper = Quaternion::Between(knee - hip, newKnee - hip) * figure.whole[upper];
      Quaternion newLower = newUpper * figure.turns[lower];
      Vector3 shinNow = newLower * (joints_[end].place - joints_[lower].place);
      // The lower bone first follows the upper one and is then turned by the least that brings its
      // end to the goal.
      newLower = Quaternion::Between(shinNow, hip + way * reach - newKnee) * newLower;
      figure.turns[upper] = above.Inverse() * newUpper;
      figure.turns[lower] = newUpper.Inverse() * newLower;
      // Needed at once, as the foot's turn below is taken against it; Spread would set it too
      // late.
      figure.whole[lower] = newLower;
    }
    // The goal gives the whole turn of the foot, so the leg's turn is taken out and the foot keeps
    // its direction however the leg bends.
    figure.turns[end] = figure.whole[lower].Inverse() * turn;
    Spread(figure, {At(upper), At(lower), At(end), side ? RightToes : LeftToes});
  }
}

void Humanoid::ToSkeleton(const HumanPose& pose, Skeleton& skeleton) const {
  BoneRotations turns;
  Vector3 hips;
  // Only the foot goals need places and whole turns, so without them that work is spared.
  if (pose.feet[0].weight > 0 || pose.feet[1].weight > 0) {
    Figure figure;
    Unfold(pose, figure);
    turns = figure.turns;
    hips = figure.places[0];
  } else {
    ToBoneRotations(pose, turns);
    Merge(turns);
    hips = hips_ + (Flip(pose.position) - Up) * size;
  }
  for (size_t i = 0; i < HumanBoneCount; ++i) {
    const Known& known = joints_[i];
    // With no turn this is the joint's rotation in the T-pose. The rotations of missing bones are
    // not touched.
    if (known.present) skeleton.rotations[i] = Flip(known.above.Inverse() * turns[i] * known.own);
  }
  skeleton.hips = toHipsParent_.Point(Flip(hips));
}

HumanPose Humanoid::FromSkeleton(const Skeleton& skeleton) const {
  BoneRotations turns;
  ToBoneRotations({}, turns);  // what is missing reads as at rest
  for (auto [shoulder, arm] : {std::pair{LeftShoulder, LeftUpperArm}, {RightShoulder, RightUpperArm}}) {
    const Known& known = joints_[BoneIndex(arm)];
    Quaternion turn = known.above * Flip(skeleton.rotations[BoneIndex(arm)]) * known.own.Inverse();
    // Without a shoulder the arm carries the turn that Merge gave it, so the shoulder's turn at
    // rest is taken off again.
    turns[BoneIndex(arm)] = Has(shoulder) ? turn : turns[BoneIndex(shoulder)].Inverse() * turn;
  }
  for (size_t i = 0; i < HumanBoneCount; ++i) {
    const Known& known = joints_[i];
    // The upper arms are done above; here they would get the shoulder's part back.
    if (!known.present || i == BoneIndex(LeftUpperArm) || i == BoneIndex(RightUpperArm)) continue;
    turns[i] = known.above * Flip(skeleton.rotations[i]) * known.own.Inverse();
  }
  HumanPose pose;
  FromBoneRotations(turns, pose);
  // Undoes the hips' formula in ToSkeleton, step by step from the outside in.
  pose.position = Flip((Flip(hipsParent_.Point(skeleton.hips)) - hips_) / size + Up);
  return pose;
}
