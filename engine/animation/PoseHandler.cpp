/*
 * Ties the bones that a Humanoid names to live nodes once, on construction, and then carries poses
 * between the two: Write turns a HumanPose into local rotations and sets them, Read gathers local
 * rotations and turns them back. Both refuse unless Valid holds.
 */
#include "engine/animation/PoseHandler.h"

#include <utility>

PoseHandler::PoseHandler(Own<Humanoid> body, Node& root) : body_(std::move(body)) {
  if (!body_) return;
  // Another body may stand below the same root: take the hips that have all the rest under the same top.
  Node* top = body_->root().Get();
  if (!top || !top->IsBelow(root)) top = &root;
  auto bind = [&](Node& below) {
    bool all = true;
    for (size_t i = 0; i < HumanBoneCount; ++i) {
      HumanBone bone = static_cast<HumanBone>(i);
      nodes_[i] = body_->Has(bone) ? below.Find(body_->JointOf(bone)) : nullptr;
      // A bone the body lacks is no failure; one it has but that is not found is.
      all &= !body_->Has(bone) || nodes_[i];
    }
    return all;
  };
  if (!bind(*top)) {
    Log::Warning("[PoseHandler] " + root.name + " has not all the bones of " + body_->name);
    // All or nothing: with the nodes cleared Valid is false, so a half-bound skeleton is not
    // written.
    nodes_ = {};
  }
}

bool PoseHandler::Valid() const { return body_ && nodes_[0] && nodes_[static_cast<size_t>(HumanBone::Head)]; }

bool PoseHandler::Write(const HumanPose& pose) {
  if (!Valid()) return false;
  if (!pose.Finite()) {
    if (!std::exchange(warned_, true)) {
      Log::Warning("[PoseHandler] A pose for " + body_->name + " has a value that is no number");
    }
    return false;
  }
  Humanoid::Skeleton skeleton;
  body_->ToSkeleton(pose, skeleton);
  Set(skeleton);
  return true;
}

void PoseHandler::Set(const Humanoid::Skeleton& skeleton) {
  for (size_t i = 0; i < HumanBoneCount; ++i) {
    if (Node* node = nodes_[i].Get()) {
      // Only the hips, bone 0, take a new place; the other joints turn where they are.
      node->SetLocalPose(i ? node->localPosition() : skeleton.hips, skeleton.rotations[i], node->localScale());
    }
  }
}

bool PoseHandler::Read(HumanPose& pose) const {
  if (!Valid()) return false;
  Humanoid::Skeleton skeleton;
  skeleton.hips = nodes_[0]->localPosition();
  for (size_t i = 0; i < HumanBoneCount; ++i) {
    if (const Node* node = nodes_[i].Get()) skeleton.rotations[i] = node->localRotation();
  }
  pose = body_->FromSkeleton(skeleton);
  return true;
}
