#pragma once
#include "app/making/editing/EditActions.h"
#include "app/making/editing/EditCameraDriver.h"
#include "app/making/editing/EditShortcuts.h"
#include "app/making/editing/marks/EditHighlightCage.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "base/AnyOf.h"
#include "base/Only.h"

class TransformGizmo;

// Edit mode as the program has it: one session, its undo, handles, keys and camera, and what the user sees and hears of
// them. Panels work on `Session()`.
class QueltEditPresenter final : public Component {
 public:
  static QueltEditPresenter& Ensure();
  static inline Only<QueltEditPresenter> Instance;
  static inline PerRun<Event<QueltEditPresenter&>> Made;  // when somebody first needs it
  static bool IsEditing() { return Instance && Instance->Session().IsEditing(); }
  static bool IsSelected(const Node& element);
  // Whether a window lies over the space that has the keys and the mouse, such as that of the blocks.
  static inline PerRun<AnyOf<>> covered;
  static bool IsCovered() { return (*covered)(); }

  Quelt::Editing::EditSession& Session() const { return *session_; }
  Quelt::Editing::EditHistory& History() const { return *history_; }
  Quelt::Editing::EditWorldInput& Input() const { return *input_; }
  Quelt::Editing::EditCameraDriver& CameraDriver() const { return *camera_; }
  Quelt::Editing::EditActions& Actions() const { return *actions_; }
  bool IsHolding() const;                                // something is in the user's hands
  bool GizmoAtCentre() const { return gizmoAtCentre_; }  // the handles stand in the middle of the thing's box
  void SetGizmoAtCentre(bool on);
  void UndoOnce() { Step(true); }
  void RedoOnce() { Step(false); }

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Step(bool undoing);
  void ShowEditing(bool editing);
  void ShowMode(Quelt::Editing::EditCameraMode mode);
  void ShowSelection(Quelt::Editing::IEditTarget* leading);
  void PlaceHandles();
  void DragPivot(Vector3 pivot);
  void ReleasePivot();
  void ShowName();
  void ShowOutlines(const Quelt::Editing::EditSession::Selected& selected);
  void HearAuthority(Quelt::Editing::EditAuthorityState state);
  void HearShortcut(Quelt::Editing::EditShortcut shortcut);
  void FrameSelection(const Quelt::Editing::EditSession::Selected& selected);
  void LeaveScene();
  void ShowMay();

  Own<Quelt::Editing::EditAuthority> authority_;
  Own<Quelt::Editing::EditHistory> history_;
  Own<Quelt::Editing::EditSession> session_;
  Ref<Quelt::Editing::EditGizmoView> gizmo_;
  Ref<Quelt::Editing::EditWorldInput> input_;
  Ref<Quelt::Editing::EditNudgeInput> nudges_;
  Ref<Quelt::Editing::EditCameraDriver> camera_;
  Ref<Quelt::Editing::EditActions> actions_;
  Ref<TransformGizmo> facade_;
  Ref<Camera> view_;
  struct Outlined {
    Ref<Quelt::Editing::IEditTarget> target;
    Ref<QueltOutlineShell> outline;
    Ref<Quelt::Editing::EditHighlightCage> cage;
    std::optional<bool> leads;  // none: not painted yet
  };
  std::vector<Outlined> outlines_;
  std::optional<Vector3> pivot_;  // where it is dragged to
  bool gizmoAtCentre_ = false;
  int contentSeen_ = 0;
  std::vector<bool> waitingSteps_;  // back or forth, while something is still coming back
};
