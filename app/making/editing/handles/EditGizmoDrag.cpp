/*
 * Works out the pose of a thing while the pointer pulls at one of its handles. Begin keeps the
 * press and where it met the handle's axis or plane; Update then hands the pointer to Move, Turn
 * or Scale, which start again from the pressed pose. Just turned_ and last_ carry something from
 * one update to the next, so that a turn may go beyond half a circle. After End, or a Begin that
 * failed, Update gives nothing.
 */
#include "app/making/editing/handles/EditGizmoDrag.h"

#include "base/Numbers.h"

namespace Quelt::Editing {

namespace {

// Two measures share Parallel. In OnPlane it is a cosine, so a ray within about 0.006 degrees of
// the plane is dropped; in AlongAxis it is a squared sine, which is about 0.6 degrees from the
// axis.
constexpr float Parallel = 0.0001f, MaxTurnRadiusFactor = 8;

Vector3 UnitOrNothing(Vector3 v) { return v.Length() > 0.00001f ? v.Unit() : Vector3{}; }

std::optional<Vector3> OnPlane(const Ray& ray, Vector3 origin, Vector3 normal) {
  const Vector3 direction = UnitOrNothing(ray.direction);
  const float facing = Dot(UnitOrNothing(normal), direction);
  if (std::abs(facing) < Parallel) return {};
  const float distance = Dot(UnitOrNothing(normal), origin - ray.origin) / facing;
  // A plane behind the pointer's ray isn't met, though the line would cross it.
  if (distance <= 0) return {};
  return ray.origin + direction * distance;
}

// How far along an axis the ray passes it most closely.
std::optional<float> AlongAxis(const Ray& ray, Vector3 origin, Vector3 axis) {
  // The nearest points of two lines; apart is the squared sine between them. With the axis X
  // through (0, 0, 5) and a ray from zero towards (0.6, 0, 0.8): c is 0.6, apart 0.64, and 0.6 * 4
  // / 0.64 gives 3.75, where the ray crosses the axis.
  const Vector3 a = UnitOrNothing(axis), d = UnitOrNothing(ray.direction), way = origin - ray.origin;
  const float c = Dot(a, d), apart = 1 - c * c;
  if (apart < Parallel) return {};
  return (c * Dot(d, way) - Dot(a, way)) / apart;
}

// What is left of `way` at right angles to the axis, which must have length 1.
Vector3 Across(Vector3 way, Vector3 axis) { return way - axis * Dot(way, axis); }

Vector3 DirectionOf(GizmoAxis axis, const EditGizmoDrag::Press& press) {
  switch (axis) {
    case GizmoAxis::X: return press.Orientation * Right;
    case GizmoAxis::Y: return press.Orientation * Up;
    case GizmoAxis::Z: return press.Orientation * Forward;
    case GizmoAxis::Screen: return UnitOrNothing(press.TowardsCamera);
    default: return {};
  }
}

// The angle between two directions, in degrees.
float Between(float dot, float lengths) {
  // Rounding can bring the share just past 1, and acos would then give no number.
  return lengths < 1e-15f ? 0 : std::acos(std::clamp(dot / lengths, -1.0f, 1.0f)) * ToDegrees;
}

}  // namespace

// With a step of 0.25, 0.37 is 1.48 steps, which becomes 1 step: 0.25.
float SnapTo(float value, float step) { return step > 0 ? Numbers::Round(value / step) * step : value; }
Vector3 SnapTo(Vector3 value, float step) {
  return {SnapTo(value.x, step), SnapTo(value.y, step), SnapTo(value.z, step)};
}

bool EditGizmoDrag::Begin(EditTool tool, GizmoAxis axis, const Press& press) {
  // Ended first, so that a press that gets hold of nothing leaves no earlier drag running.
  End();
  if (tool == EditTool::Select || axis == GizmoAxis::None) return false;
  tool_ = tool;
  press_ = press;
  normal_ = DirectionOf(axis, press);
  turned_ = grabbedRadius_ = 0;
  turnsOnScreen_ = false;
  last_.reset();
  if (tool == EditTool::Rotate) {
    active_ = BeginTurn();
  } else if (axis == GizmoAxis::Screen) {
    const auto hit = OnPlane(press.Through, press.Pose.Position, normal_);
    active_ = hit.has_value();
    grabbedPoint_ = hit.value_or(press.Pose.Position);
  } else {
    // Where on the arm it was grabbed is kept, so that the thing doesn't jump to the pointer.
    const auto along = AlongAxis(press.Through, press.Pose.Position, normal_);
    active_ = along.has_value();
    grabbedDistance_ = along.value_or(0);
  }
  if (active_) axis_ = axis;
  return active_;
}

// Never fails: a ring seen from its edge has no point under the pointer, and the whole drag is
// then measured on the screen.
bool EditGizmoDrag::BeginTurn() {
  const auto hit = OnPlane(press_.Through, press_.Pose.Position, normal_);
  turnsOnScreen_ = !hit;
  grabbedPoint_ = hit.value_or(press_.Pose.Position);
  grabbedRadius_ = Across(grabbedPoint_ - press_.Pose.Position, normal_).Length();
  return true;
}

// press_ stays, so Grabbed still gives the old pose afterwards.
void EditGizmoDrag::End() {
  active_ = false;
  axis_ = GizmoAxis::None;
}

std::optional<EditPose> EditGizmoDrag::Update(const Ray& ray, Vector2 screen) {
  if (!active_) return {};
  switch (tool_) {
    case EditTool::Move: return Move(ray);
    case EditTool::Rotate: return Turn(ray, screen);
    case EditTool::Scale: return Scale(ray, screen);
    default: return {};
  }
}

std::optional<EditPose> EditGizmoDrag::Move(const Ray& ray) const {
  EditPose pose = press_.Pose;
  if (axis_ == GizmoAxis::Screen) {
    const auto hit = OnPlane(ray, pose.Position, normal_);
    if (!hit) return {};
    pose.Position += *hit - grabbedPoint_;
  } else {
    const auto along = AlongAxis(ray, pose.Position, normal_);
    if (!along) return {};
    pose.Position += normal_ * (*along - grabbedDistance_);
  }
  // The place is snapped, not the way: with steps of 0.5, a thing at a height of 0.3 goes to 0.5
  // even when pulled sideways.
  pose.Position = SnapTo(pose.Position, PositionStep);
  return pose;
}

// ---- turning

std::optional<float> EditGizmoDrag::MeasureTurn(const Ray& ray) const {
  const Vector3 middle = press_.Pose.Position;
  const auto hit = OnPlane(ray, middle, normal_);
  if (!hit) return {};
  const Vector3 from = Across(grabbedPoint_ - middle, normal_), to = Across(*hit - middle, normal_);
  const float most = grabbedRadius_ * MaxTurnRadiusFactor;
  // Within a centimetre of the middle a direction means little, and on a plane seen almost from
  // its edge the hit runs far off. Turn then measures on the screen instead.
  if (from.LengthSquared() < 0.0001f || to.LengthSquared() < 0.0001f || (most > 0 && to.Length() > most)) return {};
  const float degrees = Between(Dot(from, to), from.Length() * to.Length());
  return Dot(Cross(from, to), normal_) < 0 ? -degrees : degrees;
}

std::optional<float> EditGizmoDrag::MeasureTurnOnScreen(Vector2 screen) const {
  const Vector2 from = press_.Screen - press_.Centre, to = screen - press_.Centre;
  if (from.Length() < 1 || to.Length() < 1) return {};
  float degrees = Between(Dot(from, to), from.Length() * to.Length());
  if (from.x * to.y - from.y * to.x > 0) degrees = -degrees;  // an axis that points at the viewer turns to the right
  return Dot(normal_, press_.TowardsCamera) < 0 ? -degrees : degrees;
}

std::optional<EditPose> EditGizmoDrag::Turn(const Ray& ray, Vector2 screen) {
  std::optional<float> degrees = turnsOnScreen_ ? std::nullopt : MeasureTurn(ray);
  const bool onScreen = !degrees;
  if (onScreen) degrees = MeasureTurnOnScreen(screen);
  if (!degrees) return {};
  if (!last_) {
    turned_ = *degrees;
  } else if (last_->onScreen == onScreen) {
    // From 170 to -170 degrees is -340, which wraps to 20, so turned_ goes on to 190. When the
    // kind of measure changes, turned_ stays as it is and counting goes on from the new one, or
    // the thing would jump.
    turned_ += WrapDegrees(*degrees - last_->degrees);  // also beyond a whole turn
  }
  last_ = {*degrees, onScreen};
  EditPose pose = press_.Pose;
  // turned_ itself stays unsnapped, so that slow turns aren't lost between steps.
  pose.Rotation = (Quaternion::Around(normal_, SnapTo(turned_, AngleStep)) * pose.Rotation).Unit();
  return pose;
}

// ---- stretching

std::optional<EditPose> EditGizmoDrag::Scale(const Ray& ray, Vector2 screen) const {
  EditPose pose = press_.Pose;
  if (axis_ == GizmoAxis::Screen) {
    // Twice as large with each arm's length to the right or up, wherever on the small middle one took hold.
    const Vector2 way = screen - press_.Screen;
    // Right and up count together: with an Arm of 160, 80 pixels each way double the size, and 160
    // to the left halve it.
    pose.Scale = pose.Scale * std::max(std::exp2((way.x + way.y) / press_.Arm), MinimumScaleFactor);
    return pose;
  }
  const auto along = AlongAxis(ray, pose.Position, normal_);
  if (!along) return {};
  // Grabbed at 0.5 and pulled to 0.75, the thing becomes 1.5 times as long. Pulled past the middle
  // the share is negative and is held at the minimum, so nothing is mirrored. A grab at the very
  // middle would divide by almost nothing, and changes nothing.
  if (std::abs(grabbedDistance_) >= 0.0001f)
    pose.Scale[int(axis_) - 1] *= std::max(*along / grabbedDistance_, MinimumScaleFactor);
  return pose;
}

}  // namespace Quelt::Editing
