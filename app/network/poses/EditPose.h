#pragma once
#include "engine/scene/Node.h"

namespace Quelt::Editing {

// Where a thing is in the world, how it is turned, and its own size.
struct EditPose {
  Vector3 Position;
  Quaternion Rotation;
  Vector3 Scale = One;

  static EditPose Of(const Node& node) { return {node.position(), node.rotation(), node.localScale()}; }
  void PutOn(Node& node) const;
  // This one, with the place, the angle or the size of `to` where they aren't those of `from`.
  EditPose WithChange(const EditPose& from, const EditPose& to) const;
  bool operator==(const EditPose&) const = default;
};

// How far something may stray and still count as being where it was.
struct TransformSyncPolicy {
  float PositionDeadband = 0.002f;  // metres
  float AngleDeadband = 0.2f;       // degrees
  float ScaleDeadband = 0.002f;
  bool HasMoved(const EditPose& from, const EditPose& to) const;
};

}  // namespace Quelt::Editing
