/*
 * Works out the pose that one key step leads to and keeps nothing between calls. Step chooses the
 * thing's own frame or the world's, and Facing turns the keys towards the viewer within it.
 * Resized does the same for stretching, but in the thing's own frame whatever space was asked for.
 */
#include "app/making/editing/handles/EditNudgePolicy.h"

#include "base/AlongGround.h"

namespace Quelt::Editing {

namespace {

// The quarter turn of a frame that faces the same way as the viewer.
Quaternion Facing(Quaternion frame, Vector3 view) {
  return Quaternion::Around(Up, QuarterTurn(Forward, frame.Inverse() * view));
}

Vector3 Resized(const EditPose& from, const EditNudgePolicy::Ask& ask, Vector3 view) {
  Vector3 axes = ask.Axes;
  // After a quarter turn to the side, the viewer's right runs along the thing's z, so x and z
  // change places. The sign is dropped, as larger means larger from either side.
  if (std::abs((Facing(from.Rotation, view) * Right).z) > 0.5f) std::swap(axes.x, axes.z);
  const Vector3 grown = from.Scale * (One + (axes + One * ask.Uniform) * EditNudgePolicy::SizeStep);
  return Max(grown, One * EditNudgePolicy::SmallestScale);
}

}  // namespace

EditPose EditNudgePolicy::Step(EditTool tool, const EditPose& from, const Ask& ask, EditSpace space, float metres,
                               float degrees, Vector3 view) {
  EditPose pose = from;
  if (!ask.Any()) return pose;
  if (tool == EditTool::Scale) {
    pose.Scale = Resized(from, ask, view);
    return pose;
  }
  const bool local = space == EditSpace::Local;
  const Quaternion frame = local ? from.Rotation : Quaternion(), facing = Facing(frame, view);
  if (tool == EditTool::Rotate) {
    const float step = degrees > 0 ? degrees : DefaultDegrees;
    // Right goes into the y angle, up into z and away into x; facing and its inverse lay these
    // axes as the viewer stands.
    const Quaternion turn =
        facing * Quaternion::Euler(Vector3{ask.Axes.z, ask.Axes.x, ask.Axes.y} * step) * facing.Inverse();
    pose.Rotation = (local ? from.Rotation * turn : turn * from.Rotation).Unit();
  } else {
    pose.Position += frame * (facing * (ask.Axes * (metres > 0 ? metres : DefaultMetres)));
  }
  return pose;
}

}  // namespace Quelt::Editing
