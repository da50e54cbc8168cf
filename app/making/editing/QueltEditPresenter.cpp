/*
 * Ties the parts of editing together and carries word between them. OnCreate makes the authority,
 * the history and the session that works on both, adds the input, camera, nudges and actions that
 * share this session, and connects their events to the methods below. While somebody edits,
 * OnFrame binds the current camera to those that need it and lets the authority run. A change of
 * selection moves the handles, the name and the outlines. Step undoes and redoes: it refuses while
 * a thing is being moved, and queues in `waitingSteps_` while things are being restored.
 */
#include "app/making/editing/QueltEditPresenter.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/making/editing/EditPicker.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/TransformGizmo.h"
#include "app/making/editing/TurnToThing.h"
#include "app/making/editing/marks/EditHighlightCage.h"
#include "app/making/editing/marks/QueltSelectionLabel.h"
#include "app/making/editing/marks/ThingSign.h"
#include "app/making/editing/together/AtWork.h"
#include "app/making/editing/together/DeletionWatch.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/ObjectKind.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditPivotAnchor.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Editing;
using Quelt::UI::QueltDefaultNames, Quelt::UI::QueltLoc, Quelt::UI::QueltToasts, Quelt::UI::ToastKind;

namespace {

// After editing, the person looks at what the view has shown, and one sees them from behind.
void LookOn(CameraManager& views) {
  constexpr float Sight = 40, Usual = 8, Near = 1;  // metres
  constexpr float Steepest = 25;                    // degrees; from further above, one wouldn't see where to go
  const Camera* flown = QueltViewer::Camera();
  if (!flown) return views.showCorrectCamera();
  // Place and direction are read before showCorrectCamera, which changes the view. Afterwards the
  // flown camera can't be relied on to tell where one looked.
  const Vector3 from = flown->node().position(), ahead = flown->node().forward();
  const Quaternion turned = flown->node().rotation();
  const auto met = Quelt::Creator::CreatorEdit::Meet({from, ahead}, Sight);
  // Where the ray meets nothing within 40 metres, as with open sky, a point 8 metres ahead stands
  // in for what was seen.
  const Vector3 seen = met ? met->point : from + ahead * Usual;
  views.showCorrectCamera();
  // The flag serves as an index: 0 for false, 1 for true. The test of the size below covers a list
  // that has fewer orbits.
  const size_t shown = views.isFps;
  CameraOrbit* orbit = shown < views.orbits.size() ? views.orbits[shown].Get() : nullptr;
  if (!orbit || !orbit->target) return;
  const Vector3 way = seen - orbit->HeadPoint();
  // Only the distance along the ground counts. A point almost under or above the head gives no
  // usable heading: with x and z both 0.6 the sum is 0.72, less than 1, so the heading of the
  // flown camera is kept. With both at 2 it is 8, and the orbit turns to the point.
  if (way.x * way.x + way.z * way.z < Near * Near)
    orbit->xDeg = turned.ToEuler().y;
  else
    orbit->LookAt(seen);
  // Only a steep look from above is eased: 60 degrees become 25, while 10 stay 10 and a look
  // upwards, below zero, stays too.
  orbit->yDeg = std::min(orbit->yDeg, Steepest);
  auto* own = PlayerNetworkSetup::Instance.Get();
  // The body takes the heading and no tilt, so it stays upright. It is left alone if the orbit
  // follows something that is not part of it.
  if (own && orbit->target->IsBelow(own->node())) own->node().SetRotation(Quaternion::Around(Up, orbit->xDeg));
}

struct LastTaken {
  Ref<const RuntimeMadeObject> thing;
  std::string words;  // that said so
  double at = 0;
};
PerRun<LastTaken> lastTaken;

// Names who has the thing, where that is known.
void SayWhoHasIt(const char* key, const IEditTarget* target) {
  using Net = Quelt::Creator::QueltCreatorNet;
  const auto* element = target ? target->node().Get<RuntimeMadeObject>() : nullptr;
  const auto* view = element ? element->node().Get<NetView>() : nullptr;
  const RoomPlayer* holder = view && view->id() ? Net::Find(view->view().owner()) : nullptr;
  // No name is given if the thing isn't on the network, its holder isn't found or the holder is
  // oneself. The plain words for the key do then.
  if (!holder || holder == Net::Me()) return QueltToasts::ShowKey(key, ToastKind::Warning);
  const std::string words =
      QueltLoc::Get(std::string(key) + ".by", {Net::NameOf(holder), Quelt::Creator::NameOf(*element)});
  QueltToasts::Show(words, ToastKind::Warning);
  // Remembered for SayIfHadHere. The words are kept as well, since the toast is dismissed by its
  // text.
  if (key == EditLocalizationKeys::TakenOver) lastTaken = LastTaken{Ref(element), words, Clock::RealTime()};
}

// Whoever deletes a thing takes it first.
void SayIfHadHere(const RuntimeMadeObject& thing) {
  constexpr double AtOnce = 3;  // seconds
  // Taken at second 10 and gone at 12.5 counts as one act: the toast about the taking goes and the
  // word about the deletion takes its place. Gone at 13.5, it is spoken of only if it is still
  // selected.
  const bool taken = lastTaken->thing == &thing && Clock::RealTime() - lastTaken->at < AtOnce;
  if (taken) QueltToasts::Dismiss(lastTaken->words);
  if (taken || QueltEditPresenter::IsSelected(thing.node())) Quelt::Creator::DeletionWatch::SayGoing(thing);
}

PerRun<Ref<NetView>> kept;

// Whoever chooses a thing takes it from the others, also to look at it alone. Nobody loses what they write about.
void KeepWhileWriting(const EditSession& session) {
  const IEditTarget* leading = session.IsEditing() && session.CanWriteSelection() ? session.Selection() : nullptr;
  const bool writes =
      leading && leading->IsAlive() && (EditTypingFocus::Active() || (*AtWork::windows)(leading->node()));
  NetView* now = writes ? leading->node().Get<NetView>() : nullptr;
  // Runs at almost every frame, so Hold is called only when the thing changes. The old one is let
  // go before the new one is held, and losing the focus, the selection or the right to write gives
  // null, which just lets go.
  if (*kept == now) return;
  if (*kept) (*kept)->view().Hold(false);
  kept = Ref<NetView>(now);
  if (now) now->view().Hold(true);
}

}  // namespace

QueltEditPresenter& QueltEditPresenter::Ensure() {
  // OnCreate sets Instance, so later calls find the same presenter and build nothing.
  return Instance ? *Instance : Scenes::Kept().Add("QueltEditMode").Add<QueltEditPresenter>();
}

bool QueltEditPresenter::IsSelected(const Node& element) {
  const auto* target = element.Get<QueltEditTarget>();
  return target && IsEditing() && Instance->Session().IsSelected(*target);
}

void QueltEditPresenter::OnCreate() {
  Instance = this;
  authority_ = Make<EditAuthority>();
  history_ = Make<EditHistory>();
  // The session is given references to the authority and the history, so both have to exist before
  // it.
  session_ = Make<EditSession>(*authority_, *history_);
  gizmo_ = EditGizmoView::Build(node());
  input_ = node().Add<EditWorldInput>();
  input_->Initialize(*session_, *gizmo_);
  camera_ = node().Add<EditCameraDriver>();
  auto& keys = node().Add<EditShortcutInput>();
  nudges_ = node().Add<EditNudgeInput>();
  actions_ = node().Add<EditActions>();
  facade_ = node().Add<TransformGizmo>();
  keys.Session = nudges_->Session = actions_->Session = session_;
  nudges_->Pointer = camera_->Pointer = input_;

  session_->EditingChanged.Listen(this, &QueltEditPresenter::ShowEditing);
  session_->SelectionChanged.Listen(this, &QueltEditPresenter::ShowSelection);
  QueltLoc::Changed().Listen(this, &QueltEditPresenter::ShowName);
  session_->SelectionsChanged.Listen(this, &QueltEditPresenter::ShowOutlines);
  session_->FocusRequested.Listen(this, &QueltEditPresenter::FrameSelection);
  session_->ToolChanged.Listen(gizmo_.Get(), &EditGizmoView::SetTool);
  session_->SpaceChanged.Listen(gizmo_.Get(), &EditGizmoView::SetSpace);
  session_->PivotFreeMoveChanged.Listen(this, [this](bool on) {
    gizmo_->SetPivotMode(on);
    PlaceHandles();
  });
  input_->PivotDragged.Listen(this, &QueltEditPresenter::DragPivot);
  input_->PivotReleased.Listen(this, &QueltEditPresenter::ReleasePivot);
  session_->Announced.Listen(this, [](const char* key, const QueltLoc::Arguments& arguments) {
    QueltToasts::ShowKeyWith(key, ToastKind::Warning, arguments);
  });
  authority_->Changed.Listen(this, &QueltEditPresenter::HearAuthority);
  // The event brings only the key. Whom it is about is asked of the authority when the event
  // arrives.
  authority_->Announced.Listen(this, [this](const char* key) { SayWhoHasIt(key, authority_->Target()); });
  RuntimeMadeObject::Going->Listen(this, &SayIfHadHere);
  keys.Fired.Listen(this, &QueltEditPresenter::HearShortcut);
  camera_->StandDownRequested.Listen(this, [](bool down) {
    if (!CameraManager::Instance) return;
    if (down)
      CameraManager::Instance->DisableCameraOrbits(true);
    else
      LookOn(*CameraManager::Instance);
  });
  RuntimeMadeObject::Authored->Listen(this, [this](RuntimeMadeObject& element) {
    if (facade_->mainTargetRoot == &element.node()) ShowName();
  });
  camera_->ModeChanged.Listen(this, &QueltEditPresenter::ShowMode);
  BundleLoader::SceneBegins->Listen(this, &QueltEditPresenter::LeaveScene);
  ScenePermissionService::Instance().OnPermissionsResolved.Listen(this, &QueltEditPresenter::ShowMay);
  // The answer may have come before this listener was there, so it is applied once by hand.
  ShowMay();
  (*Made)(*this);
}

void QueltEditPresenter::ShowMay() {
  // Looks only at what the device forbids. The right to edit this scene is watched by
  // ObjectsEditor, which ends editing when it is missing.
  session_->SetCanEdit(!ScenePermissionService::Instance().IsEditBlockedOnThisDevice());
}

void QueltEditPresenter::OnFrame() {
  if (!IsHolding()) KeepWhileWriting(*session_);  // the hand that moves a thing keeps it
  // Also for those who have stopped editing meanwhile: else it would happen when they begin again.
  if (!waitingSteps_.empty() && !QueltRestoring::Now()) {
    // One step a frame, oldest first. A step may start restoring again, and then the rest wait for
    // a later frame. It leaves the list before it runs, because Step can add to the same list.
    const bool undoing = waitingSteps_.front();
    waitingSteps_.erase(waitingSteps_.begin());
    Step(undoing);
  }
  if (!session_->IsEditing()) return;
  // All who turn pointer positions into places must use the same camera, so they are bound
  // together, and only when it has changed.
  if (Camera* view = QueltViewer::Camera(); !(view_ == view)) {
    view_ = view;
    input_->Bind(view);
    camera_->Bind(view);
    gizmo_->Bind(view);
  }
  authority_->Tick(Clock::RealTime());
  // Copies learn their names later than they are selected.
  if (const int content = RuntimeMadeObject::ContentVersion; std::exchange(contentSeen_, content) != content) {
    ShowName();
  }
}

void QueltEditPresenter::LeaveScene() {
  // Editing ends first, so that whatever this still adds to the history is cleared with the rest.
  // Steps kept beyond this point would be about things of the scene that is left.
  session_->SetEditing(false);
  waitingSteps_.clear();
  history_->Clear();
}

// ---- what is seen

void QueltEditPresenter::ShowEditing(bool editing) {
  if (editing) {
    QueltPointerMode::Release();
    // Binds the camera now instead of at the next frame, so that the driver has it when it is told
    // to fly.
    OnFrame();
  }
  camera_->SetMode(editing ? EditCameraMode::Fly : EditCameraMode::Walk);
  if (!editing) QueltPointerMode::Capture();
}

// The keys that fly the camera would walk the person as well.
void QueltEditPresenter::ShowMode(EditCameraMode mode) {
  const bool walks = mode == EditCameraMode::Walk;
  walks ? QueltMoveLock::Drop(this) : QueltMoveLock::Hold(this, true);
  if (auto* sticks = PCPlayerUiManager::Instance.Get()) sticks->enableAllAnalogs(walks);
}

void QueltEditPresenter::ShowSelection(IEditTarget* leading) {
  const bool lives = leading && leading->IsAlive();
  // Null is passed on too, so that a thing announced earlier doesn't remain the target after it is
  // deselected or gone.
  facade_->Announce(lives ? &leading->node() : nullptr);
  if (!lives) return gizmo_->Detach();
  // Select gives way to Move so that there is something to take hold of. Other tools stay as they
  // are, and so does Select while pivots are moved.
  if (session_->Tool() == EditTool::Select && !session_->IsPivotFreeMove()) session_->SetTool(EditTool::Move);
  gizmo_->SetWritable(session_->CanWriteSelection());
  gizmo_->Attach(view_.Get(), leading->node());
  PlaceHandles();
  auto* element = leading->node().Get<RuntimeMadeObject>();
  // Turning to the thing is for a single one; with several selected there is no one thing to turn
  // to.
  if (element && !session_->HasMultipleSelected()) TurnToThing::Soon(*element);
}

void QueltEditPresenter::SetGizmoAtCentre(bool on) {
  gizmoAtCentre_ = on;
  PlaceHandles();
}

void QueltEditPresenter::PlaceHandles() {
  const IEditTarget* leading = session_->Selection();
  if (!leading || !leading->IsAlive()) return;
  // The anchor is in the thing's own space, where zero is its pivot. A local box from (0, 0, 0) to
  // (2, 4, 2) puts the handles at (1, 2, 1). Without a box, or while the pivot is being moved,
  // they sit at zero: there one must see the pivot and not the centre.
  const bool centred = gizmoAtCentre_ && !session_->IsPivotFreeMove();
  const auto box = centred ? EditPicker::TryMeasureLocal(*leading) : std::nullopt;
  gizmo_->SetAnchor(box ? box->center() : Vector3{});
}

// Only the handles go along. The thing takes its new pivot when they are let go: until then nobody would see a
// difference, and others would see it jump to and fro.
void QueltEditPresenter::DragPivot(Vector3 pivot) {
  const IEditTarget* leading = session_->Selection();
  auto* anchor = leading && leading->IsAlive() ? leading->node().Get<EditPivotAnchor>() : nullptr;
  // Without an EditPivotAnchor nothing is noted in `pivot_`, so letting go later changes nothing
  // either.
  if (!anchor) return;
  pivot_ = pivot;
  gizmo_->SetAnchor(anchor->PointOf(pivot));
}

void QueltEditPresenter::ReleasePivot() {
  // Taking the value out also empties it, so a second release can't apply the same pivot again.
  const std::optional<Vector3> pivot = std::exchange(pivot_, std::nullopt);
  const Ref<IEditTarget> leading(session_->Selection());
  // The thing may have gone, or the right to write it, during the drag. The new pivot is then
  // dropped, and PlaceHandles at the end brings the handles back to where the thing still has it.
  if (pivot && IEditTarget::Lives(leading) && leading->CanWrite()) {
    EditObjectState before = leading->State(), next = before;
    next.Transform = next.Transform.WithPivot(*pivot);
    leading->ApplyState(next);
    // Compares and records what the thing says of itself after the change, not what was asked of
    // it. A drag that changed nothing leaves no empty step to undo.
    if (leading->State() != before)
      session_->Record(Make<EditStateCommand>(std::vector{EditStateStep{leading, before, leading->State()}}));
  }
  PlaceHandles();
}

void QueltEditPresenter::ShowName() {
  QueltSelectionLabel* label = QueltSelectionLabel::Instance.Get();
  if (!label) return;
  const IEditTarget* leading = session_->Selection();
  if (!leading || !leading->IsAlive()) return label->Hide();
  const auto* element = leading->node().Get<RuntimeMadeObject>();
  label->Show(element ? Quelt::Creator::NameOf(*element) : leading->node().name, session_->SelectionCount());
}

// Only what came or went is built or taken away: there may be hundreds. Both lists have the same order.
void QueltEditPresenter::ShowOutlines(const EditSession::Selected& selected) {
  ShowName();
  auto next = selected.begin();
  // Walks both lists at once. With outlines for A, B, C and a selection of A, C, D, A is kept, B
  // is taken away, C is kept, and `next` stops at D for the loop below to build. A selected thing
  // that is gone holds `next` where it is, so those after it are built anew.
  std::erase_if(outlines_, [&](const Outlined& one) {
    if (next != selected.end() && one.target == *next && IEditTarget::Lives(*next) && one.outline && one.cage) {
      ++next;
      return false;
    }
    if (one.outline) Destroy(one.outline->node());
    if (one.cage) Destroy(one.cage->node());
    return true;
  });
  for (; next != selected.end(); ++next) {
    if (!IEditTarget::Lives(*next)) continue;
    Node& thing = (*next)->node();
    outlines_.push_back({*next, QueltOutlineShell::Build(thing), EditHighlightCage::Build(thing), {}});
  }
  const auto* theme = Quelt::UI::QueltThemes::Current();
  const Color accent = theme ? theme->palette.accent : Color{0, 1, 1};
  for (Outlined& one : outlines_) {
    const bool leads = one.target == session_->Selection();
    // Notes the new role and skips those whose role is the same, so a change of leader repaints
    // two outlines and not hundreds.
    if (std::exchange(one.leads, leads) == leads) continue;
    one.outline->pixels = QueltOutlineShell::ThicknessPixels * (leads ? 1.35f : 1);
    // Those that don't lead are a quarter of the way to white: from the fallback accent (0, 1, 1)
    // to (0.25, 1, 1).
    const Color colour = leads ? accent : Lerp(accent, {1, 1, 1, 1}, 0.25f);
    one.outline->Paint(colour);
    one.cage->Paint(colour);
  }
}

void QueltEditPresenter::HearAuthority(EditAuthorityState state) {
  gizmo_->SetWritable(state == EditAuthorityState::Writable);
  // Only Lost gives up the selection. In the other states that aren't Writable the thing stays
  // selected, with handles that can't be used.
  if (state == EditAuthorityState::Lost) session_->Deselect();
}

void QueltEditPresenter::FrameSelection(const EditSession::Selected& selected) {
  // New things are shown a moment later. If play has begun by then, this would hold the player in place.
  if (!session_->IsEditing()) return;
  const auto* person = PlayerNetworkSetup::Instance.Get();
  std::optional<Bounds> box = EditPicker::TryMeasureAll(selected);
  // From near, the sign of a lamp is small.
  constexpr float Around = 0.5f;  // metres
  const IEditTarget* leading = session_->Selection();
  if (leading && leading->IsAlive() && (!box || leading->node().Below<ThingSign>())) {
    const Vector3 at = leading->Pose().Position;
    if (!box) box = Bounds();
    // Adds a cube of one metre about the thing's position: at (2, 1, 3) it reaches from (1.5, 0.5,
    // 2.5) to (2.5, 1.5, 3.5). Add only widens the box, so the other selected things stay in view.
    box->Add(Bounds{at - One * Around, at + One * Around});
  }
  camera_->Focus(box, person ? &person->node() : nullptr);
}

// ---- undoing

bool QueltEditPresenter::IsHolding() const { return input_->MovesThing() || nudges_->Busy(); }

void QueltEditPresenter::Step(bool undoing) {
  // Dropped and not queued: a step in the middle of a drag would change the state the drag started
  // from.
  if (IsHolding()) return;
  if (QueltRestoring::Now()) return waitingSteps_.push_back(undoing);
  // Must come before the history is asked, so that a change the recorder still holds counts as the
  // latest step.
  if (QueltEditRecorder::Instance) QueltEditRecorder::Instance->Flush();
  switch (undoing ? history_->Undo() : history_->Redo()) {
    case EditHistoryOutcome::Applied: return;
    case EditHistoryOutcome::Empty:
      return QueltToasts::ShowKey(undoing ? EditLocalizationKeys::NothingToUndo : EditLocalizationKeys::NothingToRedo);
    case EditHistoryOutcome::AllStale: return QueltToasts::ShowKey(EditLocalizationKeys::UndoSkippedStale);
    case EditHistoryOutcome::Stale: {
      const std::string& thing = history_->StaleThing();
      return thing.empty() ? QueltToasts::ShowKey(EditLocalizationKeys::UndoStale, ToastKind::Warning)
                           : QueltToasts::ShowKeyWith(EditLocalizationKeys::UndoStaleThing, ToastKind::Warning,
                                                      {QueltDefaultNames::Show(thing)});
    }
    case EditHistoryOutcome::NotYours: return QueltToasts::ShowKey(EditLocalizationKeys::NotYours, ToastKind::Warning);
  }
}

void QueltEditPresenter::HearShortcut(EditShortcut shortcut) {
  // Keys that choose a tool are dealt with here; for the others ToolFor gives nothing, and the
  // switch takes them.
  if (const auto tool = EditShortcutInput::ToolFor(shortcut)) return session_->SetTool(*tool);
  switch (shortcut) {
    case EditShortcut::Undo: return UndoOnce();
    case EditShortcut::Redo: return RedoOnce();
    case EditShortcut::Focus: return session_->Focus();
    case EditShortcut::Deselect: return session_->Deselect();
    case EditShortcut::ToggleSpace: return session_->ToggleSpace();
    case EditShortcut::Copy: return actions_->Copy();
    case EditShortcut::Paste: return actions_->Paste();
    case EditShortcut::Duplicate: return actions_->Duplicate();
    case EditShortcut::Delete: return actions_->Delete();
    default: return;
  }
}
