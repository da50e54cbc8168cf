#pragma once
#include "app/making/editing/EditGroupMove.h"
#include "app/making/editing/EditSlide.h"
#include "app/making/editing/handles/EditGizmoDrag.h"
#include "app/making/editing/handles/EditGizmoView.h"
#include "app/making/editing/marks/EditPointerClaims.h"

namespace Quelt::Editing {

// What mouse and finger do to the world while somebody edits: a tap selects, what is selected slides over floors and
// walls, a handle moves it exactly, and tools with handles of their own come first.
class EditWorldInput final : public Component {
 public:
  static constexpr float TapSlopPixels = 16;       // within which a press is still a tap
  static constexpr double DoubleTapSeconds = 0.4;  // two taps select the surroundings; one passes them by

  void Initialize(EditSession& session, EditGizmoView& gizmo);
  void Bind(Camera* view) { view_ = view; }
  const Camera* View() const { return view_.Get(); }
  bool IsListening = true;  // off while something else needs the pointer
  bool OnHandle(Vector2 point) const { return HandleAt(point, Exact).Axis != GizmoAxis::None; }  // that can be used
  EditGizmoDrag Handles;  // its steps are those of the snap settings
  bool IsPressed() const { return press_.has_value(); }
  GizmoAxis Held() const { return Handles.Axis(); }
  bool HoldsThing() const { return press_ && (press_->claim || press_->thing || Handles.IsActive()); }
  bool MovesThing() const { return press_ && (press_->slide || Handles.IsActive()); }
  bool MayTap() const { return press_ && !press_->moved; }

  // All that is selected goes along, and can be undone as one. Told of the thing that leads.
  Event<IEditTarget&> DragMoved;
  Event<> DragEnded;
  Event<Vector3> PivotDragged;  // the new pivot, where pivots are moved
  Event<> PivotReleased;

  void OnFrame() override;
  void OnDisable() override { Release({}, false); }

 private:
  struct PressState {
    Vector2 at;
    bool moved = false, ignored = false;  // ignored: it went to the interface
    IEditPointerClaim* claim = nullptr;
    Ref<IEditTarget> target;  // that is dragged
    bool thing = false;       // as a whole, and not exactly along a handle
    bool handle = false;      // the press was on a handle
    std::optional<EditSlide> slide;
    EditPose before;
    Vector3 anchor;  // about which the handles turn
    bool pivot = false;
  };
  struct Pointer {
    Vector2 at;
    bool down;
  };
  std::optional<Pointer> ReadPointer();
  GizmoAxis Pointed(const std::optional<Pointer>& pointer);
  void Press(Vector2 point);
  EditTool ToolInHand() const;
  // Neighbours of what is selected can be clicked: a handle is taken by who is on it. A finger hides what it touches,
  // so one near it will do where there is nothing else.
  static constexpr float Exact = 0.3f;
  GizmoHitPolicy::Grabbed HandleAt(Vector2 point, float reach) const;
  void Grab(PressState& press);
  bool GrabHandle(PressState& press, float reach);
  void Slide(PressState& press, Vector2 point);
  void Hold(Vector2 point);
  void Release(Vector2 point, bool aimed);
  void Tap(Vector2 point, bool onHandle);
  EditPose AboutAnchor(EditPose pose) const;
  EditPose OnSurfaces(EditPose pose) const;

  Ref<EditSession> session_;
  Ref<EditGizmoView> gizmo_;
  Ref<Camera> view_;
  EditGroupMove group_;
  std::optional<PressState> press_;
  bool onFinger_ = false;
  Vector2 lastFinger_, tappedAt_;
  double tappedLast_ = -10;
};

}  // namespace Quelt::Editing
