#pragma once
#include "app/making/editing/handles/GizmoHitPolicy.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"

namespace Quelt::Editing {

// The handles by which a thing is moved, turned and stretched, always equally large on the screen. Arms begin beside
// the thing, so that one sees a small one between them.
class EditGizmoView final : public Component {
 public:
  static constexpr float RingRadius = 0.78f, ScreenRingRadius = 0.98f;  // where an arm is 1 long
  static constexpr float ScreenPixels = 320;                            // across, on a screen 1080 pixels high
  static EditGizmoView& Build(Node& parent);                            // "EditGizmo", not yet to be seen

  void Attach(Camera* view, Node& target);
  void Detach();
  bool IsAttached() const { return target_ && !isAway_; }
  void Bind(Camera* view) { view_ = view; }
  void SetAnchor(Vector3 local);  // where they are on the thing
  void SetTool(EditTool tool);
  void SetSpace(EditSpace space);
  void SetPivotMode(bool on);  // the thing's own middle is moved instead
  void SetWritable(bool writable);
  void SetHeld(GizmoAxis axis);
  void PointAt(GizmoAxis axis);  // a press would take it

  Vector3 Origin() const { return node().position(); }
  Quaternion Orientation() const;
  GizmoHitPolicy::Points ReadPoints() const;
  static float Reach();  // how much larger all of it is where fingers need it
  // Half the height that these pixels have at this distance.
  static float WorldRadius(float distance, float fieldOfView, float pixels, float screenHeight = 1080);
  static float MetresFor(const Camera& view, Vector3 at, float pixels);  // on such a screen; larger for fingers

  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override { Place(); }

 private:
  static constexpr float Inside = 0.12f, Outside = 0.6f,
                         ArmEnd = 0.83f;  // of an arm: where its rod may begin, and ends
  struct Handle {
    Ref<Node> root, stalk, cone, cube, ring;
    Own<Material> solid, round;  // of its arm and its ring
    Color color;
  };
  static Ref<Node> AddPart(Handle& handle, const char* name, const Own<Mesh>& mesh, bool fades = false);
  void ShowParts();
  void Repaint();
  void Place();
  void Measure();
  void MeasureWays();
  Vector3 BelowWords(int arm, const Rect& thing, float size) const;
  void TellPlaces(std::vector<Rect>& places);
  void PlaceArms(Vector3 origin, float size);
  bool IsFree(Vector3 place) const;
  EditTool Shown() const { return isAway_ ? EditTool::Select : pivotMode_ ? EditTool::Move : tool_; }
  // The thing itself can be taken instead. What has no shape has a ball.
  bool HasMiddle() const { return Shown() != EditTool::Move || pivotMode_ || box_.Empty(); }
  Vector2 PointOf(Vector3 world) const;

  std::array<Handle, 4> handles_;  // x, y, z and the middle; its ring faces the viewer
  Ref<Camera> view_;
  Ref<Node> target_;
  GizmoAxis held_ = GizmoAxis::None, pointedAt_ = GizmoAxis::None;
  EditTool tool_ = EditTool::Select;
  EditSpace space_ = EditSpace::Local;
  bool pivotMode_ = false, writable_ = true;
  bool isAway_ = false;  // while a tool has the whole space: nobody could pull at them
  Vector3 anchor_;
  Bounds box_;  // of what is drawn, in the thing's own measure
  double nextMeasure_ = 0;
  float from_[3]{Inside, Inside, Inside};  // where the arms begin
  float reach_[3]{};                       // how far the thing goes along them, in metres; below 0: nobody knows
  float further_[3]{};                     // how much further out they stand, beside a large thing; of an arm
  bool hasRoom_[3]{true, true, true};      // to do so
  bool looks_ = false;                     // for room, in this frame
  Vector3 aside_[3];                       // from where they all meet
  bool isSeen_[3]{true, true, true};
};

}  // namespace Quelt::Editing
