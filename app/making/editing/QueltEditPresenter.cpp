#include "app/making/editing/QueltEditPresenter.h"

#include "app/files/downloads/BundleLoader.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/EditPicker.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/QueltPointerMode.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Editing;
using Quelt::UI::QueltToasts, Quelt::UI::ToastKind;

QueltEditPresenter& QueltEditPresenter::Ensure() {
  return Instance ? *Instance : Scenes::Kept().Add("QueltEditMode").Add<QueltEditPresenter>();
}

void QueltEditPresenter::OnCreate() {
  Instance = this;
  authority_ = Make<EditAuthority>();
  history_ = Make<EditHistory>();
  session_ = Make<EditSession>(*authority_, *history_);
  gizmo_ = EditGizmoView::Build(node());
  input_ = node().Add<EditWorldInput>();
  input_->Initialize(*session_, *gizmo_);
  camera_ = node().Add<EditCameraDriver>();
  auto& keys = node().Add<EditShortcutInput>();
  nudges_ = node().Add<EditNudgeInput>();
  keys.Session = nudges_->Session = session_;
  nudges_->Pointer = input_;

  session_->EditingChanged.Listen(this, &QueltEditPresenter::ShowEditing);
  session_->SelectionChanged.Listen(this, &QueltEditPresenter::ShowSelection);
  session_->SelectionsChanged.Listen(this, &QueltEditPresenter::ShowOutlines);
  session_->FocusRequested.Listen(this, &QueltEditPresenter::FrameSelection);
  session_->ToolChanged.Listen(gizmo_.Get(), &EditGizmoView::SetTool);
  session_->SpaceChanged.Listen(gizmo_.Get(), &EditGizmoView::SetSpace);
  session_->PivotFreeMoveChanged.Listen(gizmo_.Get(), &EditGizmoView::SetPivotMode);
  session_->Announced.Listen(this, [](const char* key, const Quelt::UI::QueltLoc::Arguments& arguments) {
    QueltToasts::ShowKeyWith(key, ToastKind::Warning, arguments);
  });
  authority_->Changed.Listen(this, &QueltEditPresenter::HearAuthority);
  authority_->Announced.Listen(this, [](const char* key) { QueltToasts::ShowKey(key, ToastKind::Warning); });
  keys.Fired.Listen(this, &QueltEditPresenter::HearShortcut);
  camera_->StandDownRequested.Listen(this, [](bool down) {
    if (!CameraManager::Instance) return;
    down ? CameraManager::Instance->DisableCameraOrbits(true) : CameraManager::Instance->showCorrectCamera();
  });
  BundleLoader::SceneBegins->Listen(this, &QueltEditPresenter::LeaveScene);
}

void QueltEditPresenter::OnFrame() {
  if (!session_->IsEditing()) return;
  if (Camera* view = QueltViewer::Camera(); !(view_ == view)) {
    view_ = view;
    input_->Bind(view);
    camera_->Bind(view);
    gizmo_->Bind(view);
  }
  authority_->Tick(Clock::RealTime());
}

void QueltEditPresenter::LeaveScene() {
  session_->SetEditing(false);
  history_->Clear();
}

// ---- what is seen

// The keys that fly the camera would walk the person as well.
void QueltEditPresenter::ShowEditing(bool editing) {
  if (editing) {
    QueltMoveLock::Hold(this, true);
    QueltPointerMode::Release();
    OnFrame();
  } else {
    QueltMoveLock::Drop(this);
  }
  camera_->SetMode(editing ? EditCameraMode::Fly : EditCameraMode::Walk);
  if (!editing) QueltPointerMode::Capture();
}

void QueltEditPresenter::ShowSelection(IEditTarget* leading) {
  if (!IEditTarget::Lives(leading)) return gizmo_->Detach();
  if (session_->Tool() == EditTool::Select && !session_->IsPivotFreeMove()) session_->SetTool(EditTool::Move);
  gizmo_->SetWritable(session_->CanWriteSelection());
  gizmo_->Attach(view_.Get(), leading->node());
  PlaceHandles();
}

void QueltEditPresenter::SetGizmoAtCentre(bool on) {
  gizmoAtCentre_ = on;
  PlaceHandles();
}

void QueltEditPresenter::PlaceHandles() {
  const IEditTarget* leading = session_->Selection();
  if (!leading || !leading->IsAlive()) return;
  const auto box = gizmoAtCentre_ ? EditPicker::TryMeasureLocal(*leading) : std::nullopt;
  gizmo_->SetAnchor(box ? box->center() : Vector3{});
}

void QueltEditPresenter::ShowOutlines(const EditSession::Selected& selected) {
  for (const auto& outline : std::exchange(outlines_, {})) {
    if (outline) Destroy(outline->node());
  }
  const auto* theme = Quelt::UI::QueltThemes::Current();
  const Color accent = theme ? theme->palette.accent : Color{0, 1, 1};
  for (const auto& target : selected) {
    if (!IEditTarget::Lives(target)) continue;
    QueltOutlineShell& outline = QueltOutlineShell::Build(target->node());
    const bool leads = target == session_->Selection();
    outline.pixels = QueltOutlineShell::ThicknessPixels * (leads ? 1.35f : 1);
    outline.Paint(leads ? accent : Lerp(accent, {1, 1, 1, 1}, 0.25f));
    outlines_.emplace_back(outline);
  }
}

void QueltEditPresenter::HearAuthority(EditAuthorityState state) {
  gizmo_->SetWritable(state == EditAuthorityState::Writable);
  if (state == EditAuthorityState::Lost) session_->Deselect();
}

void QueltEditPresenter::FrameSelection(const EditSession::Selected& selected) {
  const auto* person = PlayerNetworkSetup::Instance.Get();
  camera_->Focus(EditPicker::TryMeasureAll(selected), person ? &person->node() : nullptr);
}

// ---- undoing

bool QueltEditPresenter::IsHolding() const { return input_->Held() != GizmoAxis::None || nudges_->Busy(); }

void QueltEditPresenter::Step(bool undoing) {
  if (IsHolding()) return;
  if (QueltEditRecorder::Instance) QueltEditRecorder::Instance->Flush();
  switch (undoing ? history_->Undo() : history_->Redo()) {
    case EditHistoryOutcome::Applied: return;
    case EditHistoryOutcome::Empty:
      return QueltToasts::ShowKey(undoing ? EditLocalizationKeys::NothingToUndo : EditLocalizationKeys::NothingToRedo);
    case EditHistoryOutcome::AllStale: return QueltToasts::ShowKey(EditLocalizationKeys::UndoSkippedStale);
    case EditHistoryOutcome::NotYours: return QueltToasts::ShowKey(EditLocalizationKeys::NotYours, ToastKind::Warning);
  }
}

void QueltEditPresenter::HearShortcut(EditShortcut shortcut) {
  if (const auto tool = EditShortcutInput::ToolFor(shortcut)) return session_->SetTool(*tool);
  switch (shortcut) {
    case EditShortcut::Undo: return UndoOnce();
    case EditShortcut::Redo: return RedoOnce();
    case EditShortcut::Focus: return session_->Focus();
    case EditShortcut::Deselect: return session_->Deselect();
    case EditShortcut::ToggleSpace: return session_->ToggleSpace();
    default: return;
  }
}
