#include "app/network/poses/EditPose.h"

namespace Quelt::Editing {

void EditPose::PutOn(Node& node) const {
  const Node* above = node.parent();
  if (!above) return node.SetLocalPose(Position, Rotation, Scale);
  node.SetLocalPose(above->world().Inverse().Point(Position), above->rotation().Inverse() * Rotation, Scale);
}

bool TransformSyncPolicy::HasMoved(const EditPose& from, const EditPose& to) const {
  return Distance(from.Position, to.Position) > PositionDeadband || Angle(from.Rotation, to.Rotation) > AngleDeadband ||
         Distance(from.Scale, to.Scale) > ScaleDeadband;
}

}  // namespace Quelt::Editing
