#pragma once
#include "app/making/editing/handles/EditTool.h"
#include "app/network/poses/EditPose.h"

namespace Quelt::Editing {

// Turns the way of a pointer that has hold of a handle into a new pose. Always counted from the pose at the grab, so
// that nothing adds up.
class EditGizmoDrag {
 public:
  static constexpr float MinimumScaleFactor = 0.01f;
  // How far moves and turns go at a time; 0: as one likes. In metres and degrees.
  float PositionStep = 0, AngleStep = 0;

  struct Press {
    Ray Through;             // the pointer
    Vector2 Screen, Centre;  // where the pointer is, and the middle of the handles
    EditPose Pose;           // of the thing
    Quaternion Orientation;  // of the handles
    Vector3 TowardsCamera;
    float Arm = 160;  // how long one is on the screen, in pixels
  };
  bool Begin(EditTool tool, GizmoAxis axis, const Press& press);  // false where nothing can be got hold of
  // None while the pointer says nothing that makes sense.
  std::optional<EditPose> Update(const Ray& ray, Vector2 screen);
  void End();
  bool IsActive() const { return active_; }
  GizmoAxis Axis() const { return axis_; }
  EditTool Tool() const { return tool_; }
  const EditPose& Grabbed() const { return press_.Pose; }

 private:
  bool BeginTurn();
  std::optional<EditPose> Move(const Ray& ray) const;
  std::optional<EditPose> Turn(const Ray& ray, Vector2 screen);
  std::optional<EditPose> Scale(const Ray& ray, Vector2 screen) const;
  std::optional<float> MeasureTurn(const Ray& ray) const;
  std::optional<float> MeasureTurnOnScreen(Vector2 screen) const;

  EditTool tool_ = EditTool::Select;
  GizmoAxis axis_ = GizmoAxis::None;
  Press press_;
  Vector3 normal_, grabbedPoint_;  // the axis, or the way to the viewer; where the press met it or its plane
  float grabbedDistance_ = 0, grabbedRadius_ = 0, turned_ = 0;
  struct Measured {
    float degrees;
    bool onScreen;
  };
  std::optional<Measured> last_;
  bool active_ = false, turnsOnScreen_ = false;
};

// The nearest whole step; halves go to the even one. Below 0 or 0 there are no steps.
float SnapTo(float value, float step);
Vector3 SnapTo(Vector3 value, float step);

}  // namespace Quelt::Editing
