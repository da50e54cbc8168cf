/*
 * Builds the canvas with the tool bar and describes the chips and the menu button as RoomTool
 * records. Each record carries small functions that act on the one EditSession or its presenter,
 * and others that read the state back for whether a chip is lit, shown or usable. Nothing about
 * the selection or tool is stored here. OnStart listens to the session, the history, snapping and
 * permissions, and has the bar refreshed when one of them changes, so a press shows its effect by
 * way of those events.
 */
#include "app/making/editing/ObjectsEditor.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/handles/EditSurfaceSnap.h"
#include "app/making/editing/marks/QueltSelectionLabel.h"
#include "app/room/MainSceneUI.h"
#include "app/room/QueltSharedHud.h"
#include "engine/interface/canvas/HitTester.h"

using namespace Quelt::UI;
using namespace Quelt::Editing;

namespace {

QueltEditPresenter& Edit() { return QueltEditPresenter::Ensure(); }
EditSession& Session() { return Edit().Session(); }
bool AnySelected() { return Session().SelectionCount() > 0; }
// The surroundings can be chosen too. They go from the list of things alone, which asks first.
bool AnyThingSelected() {
  // Lives is asked first, so that IsSurroundings is not called on a thing that is gone. With only
  // the surroundings selected this is false; with the surroundings and one chair it is true.
  return std::ranges::any_of(Session().Selections(),
                             [](const auto& one) { return IEditTarget::Lives(one) && !one->IsSurroundings(); });
}

void ToggleEditing() {
  const auto& may = ScenePermissionService::Instance();
  // The right to edit is asked for only on the way in. Who is editing can stop even if that right
  // has gone meanwhile.
  if (Session().IsEditing() || may.CanEditScene()) return Session().SetEditing(!Session().IsEditing());
  // The more exact reason wins: headset, then mobile, and the general word about permission only
  // if neither of them is what blocks.
  QueltToasts::ShowKey(may.IsEditBlockedOnHeadset()  ? "edit.blocked.headset"
                       : may.IsEditBlockedOnMobile() ? "edit.blocked.mobile"
                                                     : "edit.blocked.permission",
                       ToastKind::Warning);
}

RoomTool ToolChip(std::string name, std::string icon, std::string key, EditTool tool, const char* feedback) {
  // The closure takes its own copy of `icon` here, before the record below moves the original
  // away. Turned round, the toast would have no icon.
  auto choose = [tool, icon, feedback] {
    Session().SetTool(tool);
    if (AnySelected()) QueltToasts::ShowQuiet(QueltLoc::Get(feedback), icon, 2);
  };
  return {.id = std::move(name),
          .group = RoomTool::Group::Tools,
          .icon = std::move(icon),
          .label = std::move(key),
          .press = Action<>(choose),
          .shown = &EditBar::ForThings,
          .lit = [tool] { return Session().Tool() == tool; }};
}

bool Flies() { return Edit().CameraDriver().Mode() == EditCameraMode::Fly; }

// Whether the camera flies or the person walks.
RoomTool ViewChip(std::string name, std::string icon, std::string key, std::function<bool()> shown = {}) {
  // Press and light both read the driver's present mode and keep none of their own, so the chip
  // stays right when something else changes the mode.
  return {.id = std::move(name),
          .group = RoomTool::Group::View,
          .icon = std::move(icon),
          .label = std::move(key),
          .press = [] { Edit().CameraDriver().SetMode(Flies() ? EditCameraMode::Walk : EditCameraMode::Fly); },
          .shown = std::move(shown),
          .lit = &Flies};
}

}  // namespace

void ObjectsEditor::Build(Node& root) {
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  root.Add<PointerTester>();
  EditBar::Build(root);
  QueltSelectionLabel::Build(root);
  // Comes after EditBar::Build because OnStart takes the EditBar from this same node without
  // asking whether it is there.
  root.Add<ObjectsEditor>();
}

void ObjectsEditor::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

// ---- who may edit, and who does

void ObjectsEditor::OnStart() {
  EditSession& session = Session();
  EditBar& bar = *node().Get<EditBar>();
  // The argument is left out on purpose: two events share this listener, and their bools mean
  // different things. Both states are read afresh instead. If a pick begins while editing, the bar
  // goes; when the pick ends, it returns, unless editing has ended meanwhile.
  auto show = [&session, &bar](bool) {
    bar.Show(session.IsEditing() && !session.IsHeldForPicking());
    QueltSharedHud::Refresh();
    if (MainSceneUI* room = MainSceneUI::Instance.Get()) room->ShowNames();
  };
  session.EditingChanged.Listen(&bar, show);
  session.PickHoldChanged.Listen(&bar, show);
  session.ToolChanged.Listen(this, [](EditTool) { EditBar::Refresh(); });
  session.SpaceChanged.Listen(this, [](EditSpace) { EditBar::Refresh(); });
  session.SelectionsChanged.Listen(this, [](const EditSession::Selected&) { EditBar::Refresh(); });
  Edit().History().Changed.Listen(this, [] { EditBar::Refresh(); });
  EditSurfaceSnap::Changed->Listen(this, [] { EditBar::Refresh(); });
  ScenePermissionService::Instance().OnPermissionsResolved.Listen(this, &ObjectsEditor::ShowMay);
  // Permissions may have been resolved before anybody listened here, so the answer is also asked
  // for once at the start. It comes before the bar is shown, since it can end editing.
  ShowMay();
  bar.Show(session.IsEditing());
}

void ObjectsEditor::ShowMay() {
  // This only ever takes editing away. A right that is gained shows the button through the refresh
  // below, but nobody is put into editing by it.
  if (!ScenePermissionService::Instance().CanEditScene()) Session().SetEditing(false);
  QueltSharedHud::Refresh();
}

void ObjectsEditor::AddButton() {
  RoomTools::Add({.id = "Edit",
                  .group = RoomTool::Group::Rail,
                  .order = -1,
                  .icon = "edit",
                  .tip = "edit.begin.tip",
                  .press = &ToggleEditing,
                  .shown = [] { return ScenePermissionService::Instance().CanEditScene(); },
                  .lit = &QueltEditPresenter::IsEditing,
                  .inPlay = true,
                  .wrist = {.row = RoomTool::OnWrist::Row::None, .label = "edit.begin.word"}});
}

// ---- the chips

void ObjectsEditor::AddChips() {
  using enum RoomTool::Group;
  RoomTools::Add({.id = "Focus",
                  .group = View,
                  .icon = "center_focus_strong",
                  .label = "edit.focus",
                  .press = [] { Session().Focus(); },
                  .shown = &EditBar::ForThings});
  // The conditions of this chip and the next are opposites, so one of the two is there on any
  // device. Both switch the same camera mode.
  RoomTools::Add(ViewChip("ViewTool", "flight", "edit.view", &DeviceManager::IsDesktop));  // phones have the next one
  RoomTools::Add(ViewChip("RotateCamera", "cameraswitch", "edit.orbit", [] { return !DeviceManager::IsDesktop(); }));
  RoomTools::Add(ToolChip("MoveTool", "open_with", "edit.move", EditTool::Move, "feedback.axisMove"));
  RoomTools::Add(ToolChip("RotateTool", "rotate_right", "edit.turn", EditTool::Rotate, "feedback.axisRotate"));
  RoomTools::Add(ToolChip("ScaleTool", "open_in_full", "edit.size", EditTool::Scale, "feedback.axisScale"));
  RoomTools::Add(ToolChip("AllAxis", "control_camera", "edit.allAxis", EditTool::All, "feedback.axisAll"));
  // The icon is the same in both states; only the word changes with `face`. That word names the
  // state one is in, not the one a press leads to.
  RoomTools::Add({.id = "PivotMode",
                  .group = Frame,
                  .icon = "filter_center_focus",
                  .label = "edit.centre",
                  .press = [] { Edit().SetGizmoAtCentre(!Edit().GizmoAtCentre()); },
                  .shown = &EditBar::ForThings,
                  .lit = [] { return Edit().GizmoAtCentre(); },
                  .usable = &AnySelected,
                  .face =
                      [] {
                        return Edit().GizmoAtCentre() ? RoomTool::Face{"filter_center_focus", "edit.centre"}
                                                      : RoomTool::Face{"filter_center_focus", "edit.pivot"};
                      }});
  // Whether this can be used depends on the tool and not on the selection: EditSpacePolicy says
  // for which tools the choice of space counts.
  RoomTools::Add({.id = "GlobalMode",
                  .group = Frame,
                  .icon = "public",
                  .label = "edit.world",
                  .press = [] { Session().ToggleSpace(); },
                  .shown = &EditBar::ForThings,
                  .lit = [] { return Session().Space() == EditSpace::Global; },
                  .usable = [] { return EditSpacePolicy::AppliesTo(Session().Tool()); },
                  .face =
                      [] {
                        return Session().Space() == EditSpace::Global ? RoomTool::Face{"public", "edit.world"}
                                                                      : RoomTool::Face{"view_in_ar", "edit.local"};
                      }});
  RoomTools::Add({.id = "SnapMode",
                  .group = Frame,
                  .icon = "straighten",
                  .label = "edit.snap",
                  .press = [] { EditSurfaceSnap::SetEnabled(!EditSurfaceSnap::Enabled()); },
                  .lit = &EditSurfaceSnap::Enabled});
  // Asks for AnyThingSelected where the pivot chip is content with AnySelected: the surroundings
  // alone must not be copied from here. Delete below keeps to the same rule.
  RoomTools::Add({.id = "Clone",
                  .group = Things,
                  .icon = "library_add",
                  .label = "edit.clone",
                  .press = [] { Edit().Actions().Duplicate(); },
                  .shown = &EditBar::ForThings,
                  .usable = &AnyThingSelected});
  // Calls what the keyboard shortcut calls, and not the history itself, so that chip and key
  // behave alike. Redo does the same.
  RoomTools::Add({.id = "Undo",
                  .group = Things,
                  .icon = "undo",
                  .label = "edit.undo",
                  .press = [] { Edit().UndoOnce(); },
                  .usable = [] { return Edit().History().CanUndo(); }});
  RoomTools::Add({.id = "Redo",
                  .group = Things,
                  .icon = "redo",
                  .label = "edit.redo",
                  .press = [] { Edit().RedoOnce(); },
                  .usable = [] { return Edit().History().CanRedo(); }});
  RoomTools::Add({.id = "Delete",
                  .group = Things,
                  .icon = "delete",
                  .label = "edit.delete",
                  .press = [] { Edit().Actions().Delete(); },
                  .shown = &EditBar::ForThings,
                  .usable = &AnyThingSelected,
                  .look = RoomTool::Look::Grave});
  RoomTools::Add({.id = "MoreTools",
                  .group = Toolbox,
                  .order = -1,
                  .icon = "more_horiz",
                  .label = "edit.more",
                  .press = &EditBar::TurnPage,
                  .shown = &EditBar::HasPages,
                  .lit = &EditBar::ShowsRare});
  // Ending the session is enough: the listener in OnStart hides the bar when EditingChanged comes.
  RoomTools::Add({.id = "GameMode",
                  .group = Exit,
                  .icon = "logout",
                  .label = "edit.exit",
                  .press = [] { Session().SetEditing(false); },
                  .look = RoomTool::Look::Exit});
}
