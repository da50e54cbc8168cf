#include "app/making/editing/ObjectsEditor.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/EditSurfaceSnap.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltSelectionLabel.h"
#include "app/room/QueltSharedHud.h"
#include "engine/interface/canvas/HitTester.h"

using namespace Quelt::UI;
using namespace Quelt::Editing;

namespace {

QueltEditPresenter& Edit() { return QueltEditPresenter::Ensure(); }
EditSession& Session() { return Edit().Session(); }
bool AnySelected() { return Session().SelectionCount() > 0; }

void ToggleEditing() {
  const auto& may = ScenePermissionService::Instance();
  if (Session().IsEditing() || may.CanEditScene()) return Session().SetEditing(!Session().IsEditing());
  QueltToasts::ShowKey(may.IsEditBlockedOnHeadset()  ? "edit.blocked.headset"
                       : may.IsEditBlockedOnMobile() ? "edit.blocked.mobile"
                                                     : "edit.blocked.permission",
                       ToastKind::Warning);
}

EditBar::Item ToolChip(std::string name, std::string icon, std::string key, EditTool tool, const char* feedback) {
  auto choose = [tool, icon, feedback] {
    Session().SetTool(tool);
    if (AnySelected()) QueltToasts::ShowQuiet(QueltLoc::Get(feedback), icon, 2);
  };
  return {.name = std::move(name),
          .group = EditBar::Group::Tools,
          .icon = std::move(icon),
          .key = std::move(key),
          .press = Action<>(choose),
          .lit = [tool] { return Session().Tool() == tool; }};
}

bool Flies() { return Edit().CameraDriver().Mode() == EditCameraMode::Fly; }

// Whether the camera flies or the person walks.
EditBar::Item ViewChip(std::string name, std::string icon, std::string key, std::function<bool()> shown = {}) {
  return {
      .name = std::move(name),
      .group = EditBar::Group::View,
      .icon = std::move(icon),
      .key = std::move(key),
      .press = Action<>([] { Edit().CameraDriver().SetMode(Flies() ? EditCameraMode::Walk : EditCameraMode::Fly); }),
      .shown = std::move(shown),
      .lit = &Flies};
}

}  // namespace

void ObjectsEditor::Build(Node& root) {
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  root.Add<PointerTester>();
  EditBar::Build(root);
  QueltSelectionLabel::Build(root);
  root.Add<ObjectsEditor>();
}

void ObjectsEditor::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

// ---- who may edit, and who does

void ObjectsEditor::OnStart() {
  EditSession& session = Session();
  EditBar& bar = *node().Get<EditBar>();
  auto show = [&session, &bar](bool) {
    bar.Show(session.IsEditing() && !session.IsHeldForPicking());
    QueltSharedHud::Refresh();
  };
  session.EditingChanged.Listen(&bar, show);
  session.PickHoldChanged.Listen(&bar, show);
  session.ToolChanged.Listen(this, [](EditTool) { EditBar::Refresh(); });
  session.SpaceChanged.Listen(this, [](EditSpace) { EditBar::Refresh(); });
  session.SelectionsChanged.Listen(this, [](const EditSession::Selected&) { EditBar::Refresh(); });
  Edit().History().Changed.Listen(this, [] { EditBar::Refresh(); });
  EditSurfaceSnap::Changed->Listen(this, [] { EditBar::Refresh(); });
  ScenePermissionService::Instance().OnPermissionsResolved.Listen(this, &ObjectsEditor::ShowMay);
  ShowMay();
  bar.Show(session.IsEditing());
}

void ObjectsEditor::ShowMay() {
  if (!ScenePermissionService::Instance().CanEditScene()) Session().SetEditing(false);
  QueltSharedHud::Refresh();
}

void ObjectsEditor::AddButton() {
  QueltSharedHud::Add(QueltSharedHud::Bar::Rail,
                      {.name = "Edit",
                       .icon = "edit",
                       .tipKey = "edit.begin.tip",
                       .press = Action<>(&ToggleEditing),
                       .shown = [] { return ScenePermissionService::Instance().CanEditScene(); },
                       .lit = &QueltEditPresenter::IsEditing,
                       .first = true});
}

// ---- the chips

void ObjectsEditor::AddChips() {
  using enum EditBar::Group;
  EditBar::Add(
      {.name = "Focus", .group = View, .icon = "center_focus_strong", .key = "edit.focus", .press = Action<>([] {
                                                                                             Session().Focus();
                                                                                           })});
  EditBar::Add(ViewChip("ViewTool", "pan_tool", "edit.view"));
  EditBar::Add(ViewChip("RotateCamera", "cameraswitch", "edit.orbit", [] { return !DeviceManager::IsDesktop(); }));
  EditBar::Add(ToolChip("MoveTool", "open_with", "edit.move", EditTool::Move, "feedback.axisMove"));
  EditBar::Add(ToolChip("RotateTool", "rotate_right", "edit.turn", EditTool::Rotate, "feedback.axisRotate"));
  EditBar::Add(ToolChip("ScaleTool", "open_in_full", "edit.size", EditTool::Scale, "feedback.axisScale"));
  EditBar::Add(ToolChip("AllAxis", "control_camera", "edit.allAxis", EditTool::All, "feedback.axisAll"));
  EditBar::Add({.name = "PivotMode",
                .group = Frame,
                .icon = "filter_center_focus",
                .key = "edit.centre",
                .press = Action<>([] { Edit().SetGizmoAtCentre(!Edit().GizmoAtCentre()); }),
                .lit = [] { return Edit().GizmoAtCentre(); },
                .usable = &AnySelected,
                .face =
                    [] {
                      return Edit().GizmoAtCentre() ? EditBar::Face{"filter_center_focus", "edit.centre"}
                                                    : EditBar::Face{"filter_center_focus", "edit.pivot"};
                    }});
  EditBar::Add({.name = "GlobalMode",
                .group = Frame,
                .icon = "public",
                .key = "edit.world",
                .press = Action<>([] { Session().ToggleSpace(); }),
                .lit = [] { return Session().Space() == EditSpace::Global; },
                .usable = [] { return EditSpacePolicy::AppliesTo(Session().Tool()); },
                .face =
                    [] {
                      return Session().Space() == EditSpace::Global ? EditBar::Face{"public", "edit.world"}
                                                                    : EditBar::Face{"view_in_ar", "edit.local"};
                    }});
  EditBar::Add({.name = "SnapMode",
                .group = Frame,
                .icon = "straighten",
                .key = "edit.snap",
                .press = Action<>([] { EditSurfaceSnap::SetEnabled(!EditSurfaceSnap::Enabled()); }),
                .lit = &EditSurfaceSnap::Enabled});
  EditBar::Add({.name = "Clone",
                .group = Things,
                .icon = "content_copy",
                .key = "edit.clone",
                .press = Action<>([] { Edit().Actions().Duplicate(); }),
                .usable = &AnySelected});
  EditBar::Add({.name = "Undo",
                .group = Things,
                .icon = "undo",
                .key = "edit.undo",
                .press = Action<>([] { Edit().UndoOnce(); }),
                .usable = [] { return Edit().History().CanUndo(); }});
  EditBar::Add({.name = "Redo",
                .group = Things,
                .icon = "redo",
                .key = "edit.redo",
                .press = Action<>([] { Edit().RedoOnce(); }),
                .usable = [] { return Edit().History().CanRedo(); }});
  EditBar::Add({.name = "Delete",
                .group = Things,
                .icon = "delete",
                .key = "edit.delete",
                .press = Action<>([] { Edit().Actions().Delete(); }),
                .usable = &AnySelected,
                .look = EditChip::Look::Grave});
  EditBar::Add({.name = "GameMode",
                .group = Exit,
                .icon = "logout",
                .key = "edit.exit",
                .press = Action<>([] { Session().SetEditing(false); }),
                .look = EditChip::Look::Exit});
}
