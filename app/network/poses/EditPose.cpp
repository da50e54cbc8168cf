/*
 * Turns world poses into a node's local ones, and compares two poses part by part against small
 * deadbands.
 */
#include "app/network/poses/EditPose.h"

namespace Quelt::Editing {

void EditPose::PutOn(Node& node) const {
  const Node* above = node.parent();
  if (!above) return node.SetLocalPose(Position, Rotation, Scale);
  // Scale is the node's own size already, so the parent's isn't taken out of it.
  node.SetLocalPose(above->world().Inverse().Point(Position), above->rotation().Inverse() * Rotation, Scale);
}

EditPose EditPose::WithChange(const EditPose& from, const EditPose& to) const {
  constexpr TransformSyncPolicy Least{0.001f, 0.1f, 0.001f};
  // Each part is judged alone: where only the place differs, by 1 cm, rotation and scale stay
  // ours.
  return {Distance(from.Position, to.Position) > Least.PositionDeadband ? to.Position : Position,
          Angle(from.Rotation, to.Rotation) > Least.AngleDeadband ? to.Rotation : Rotation,
          Distance(from.Scale, to.Scale) > Least.ScaleDeadband ? to.Scale : Scale};
}

bool TransformSyncPolicy::HasMoved(const EditPose& from, const EditPose& to) const {
  return Distance(from.Position, to.Position) > PositionDeadband || Angle(from.Rotation, to.Rotation) > AngleDeadband ||
         Distance(from.Scale, to.Scale) > ScaleDeadband;
}

}  // namespace Quelt::Editing
