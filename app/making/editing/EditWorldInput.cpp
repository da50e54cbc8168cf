/*
 * Turns finger and mouse into presses, and each press into a tap, a drag of a handle, a slide of a
 * thing or work for another tool that claims it. OnFrame reads the pointer and calls Press, Hold
 * or Release, which share press_ from the first touch until letting go. Press decides what was
 * taken, Hold moves it once the pointer has slipped far enough, and Release records the move or
 * passes a tap on to the selection. Things move through group_, so that one drag becomes one entry
 * in the history.
 */
#include "app/making/editing/EditWorldInput.h"

#include "app/interface/focus/EditPointer.h"
#include "app/making/editing/EditPicker.h"
#include "app/making/editing/EditSnapPolicy.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/nodes/EditPivotAnchor.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::Editing {

// ---- tools with handles of their own

namespace {
PerRun<std::vector<IEditPointerClaim*>> claims;
}

void EditPointerClaims::Add(IEditPointerClaim* claim) {
  // A claim stands in the list once, so a press doesn't ask it twice.
  if (claim && !Has(claim)) claims->push_back(claim);
}
void EditPointerClaims::Remove(IEditPointerClaim* claim) { std::erase(claims.Get(), claim); }
bool EditPointerClaims::Has(const IEditPointerClaim* claim) {
  return std::ranges::find(claims.Get(), claim) != claims->end();
}
IEditPointerClaim* EditPointerClaims::Press(Vector2 point, const Camera& view) {
  // A copy, so that a claim may add or remove claims while it is asked. They are asked in the
  // order in which they were added, until one takes the press.
  const auto all = claims.Get();
  const auto taker = std::ranges::find_if(all, [&](auto* claim) { return claim->TryPress(point, view); });
  return taker == all.end() ? nullptr : *taker;
}

// ---- the pointer

void EditWorldInput::Initialize(EditSession& session, EditGizmoView& gizmo) {
  session_ = session;
  gizmo_ = gizmo;
}

// A finger counts before the mouse. One that was lifted is reported where it was last.
std::optional<EditWorldInput::Pointer> EditWorldInput::ReadPointer() {
  if (const Finger* finger = Fingers::Primary(); finger && !finger->ended) {
    onFinger_ = true;
    lastFinger_ = finger->position;
    return Pointer{finger->position, true};
  }
  const Mouse* mouse = Mouse::Current();
  // The finger is gone but its press is still open: this reports it as up, so that Release gets
  // the place where it was lifted.
  if (onFinger_ && press_ && !(mouse && mouse->Held())) return Pointer{lastFinger_, false};
  // Without a mouse, a touch screen still gives a pointer that is up. With neither there is none,
  // and an open press ends without a tap.
  if (!mouse) return Fingers::Present() ? std::optional(Pointer{lastFinger_, false}) : std::nullopt;
  if (mouse->Held()) onFinger_ = false;
  return Pointer{mouse->position(), mouse->Held()};
}

void EditWorldInput::OnFrame() {
  // If any of this fails during a drag, the drag ends below: what was moved is still recorded, but
  // nothing is tapped.
  const bool listens = IsListening && view_ && session_ && session_->IsEditing() && !QueltEditPresenter::IsCovered();
  const auto pointer = listens ? ReadPointer() : std::nullopt;
  if (!pointer) {
    Release({}, false);
  } else if (!pointer->down) {
    Release(pointer->at, true);
  } else if (press_ && press_->moved && HoldsThing() && Keyboard::WentDown(Key::Escape)) {
    Keyboard::Take(Key::Escape);  // what is selected stays so
    auto* anchor = press_->pivot && press_->target ? press_->target->node().Get<EditPivotAnchor>() : nullptr;
    // The anchor of the press is where the pivot was at the start, so this sends it back there.
    if (anchor) PivotDragged(anchor->FromWorldPoint(press_->anchor));
    // Comes before DragMoved, so that listeners find the thing where it was.
    group_.PutBack();
    if (!press_->pivot && IEditTarget::Lives(press_->target)) DragMoved(*press_->target);
    Release({}, false);
    // Release has emptied press_. Without this one, the button that is still down would begin a
    // new press in the next frame.
    press_ = PressState{.ignored = true};  // until one lets go
  } else if (press_) {
    Hold(pointer->at);
  } else {
    Press(pointer->at);
  }
  if (gizmo_) gizmo_->PointAt(Pointed(pointer));
}

// Under the mouse, a handle shows that a press would take it.
GizmoAxis EditWorldInput::Pointed(const std::optional<Pointer>& pointer) {
  if (!pointer || press_ || onFinger_) return GizmoAxis::None;
  const GizmoAxis axis = HandleAt(pointer->at, Exact).Axis;
  // A handle under a panel isn't lit, as Press would ignore it there.
  return axis != GizmoAxis::None && EditPointerOverUi::Chrome(pointer->at) ? GizmoAxis::None : axis;
}

void EditWorldInput::Press(Vector2 point) {
  // Exists even when nothing is grabbed: it keeps the next frames from pressing anew, and Release
  // needs it to tell a tap.
  PressState& press = press_.emplace(PressState{.at = point});
  if (EditPointerOverUi::Chrome(point)) {
    // Stays ignored until it is let go, so dragging from a panel into the world moves nothing.
    press.ignored = true;
    return;
  }
  EditTypingFocus::Release();
  // Other tools are asked first; handles and things get what they leave.
  press.claim = EditPointerClaims::Press(point, *view_);
  if (!press.claim) Grab(press);
}

namespace {
bool IsBuilding(const IEditTarget& target) {
  constexpr float Wide = 5;  // metres
  const auto box = EditBounds::TryMeasureWorld(target.node());
  // Measures the narrower side of the floor plan: 8 x 6 m is a building, a wall of 8 x 0.3 m is
  // not.
  return box && std::min(box->size().x, box->size().z) > Wide;
}

// The ground, or a building that somebody has placed: it has a mark of its own, or one is inside.
bool Surrounds(const IEditTarget& target, const Camera& view) {
  if (target.IsSurroundings() || target.node().Get<Surroundings>()) return true;
  // IsBuilding has just measured the same node, so there is a box to look into.
  return IsBuilding(target) && EditBounds::TryMeasureWorld(target.node())->Contains(view.node().position());
}
}  // namespace

EditTool EditWorldInput::ToolInHand() const { return session_->IsPivotFreeMove() ? EditTool::Move : session_->Tool(); }

GizmoHitPolicy::Grabbed EditWorldInput::HandleAt(Vector2 point, float reach) const {
  const bool any = session_->Selection() && gizmo_ && gizmo_->IsAttached() && session_->CanWriteSelection();
  if (!any || ToolInHand() == EditTool::Select) return {};
  // Grows with the height of the view: 2 at 2160 pixels, but never below 1 on smaller ones.
  const float pixel = std::max(view_->PixelSize().y / 1080, 1.0f);
  return GizmoHitPolicy::Grab(ToolInHand(), point, gizmo_->ReadPoints(), reach * pixel * EditGizmoView::Reach());
}

void EditWorldInput::Grab(PressState& press) {
  press.pivot = session_->IsPivotFreeMove();
  // A handle wins over the thing behind it. While the pivot is moved, or with the Select tool,
  // things are not taken at all.
  if (GrabHandle(press, Exact) || press.pivot || ToolInHand() == EditTool::Select) return;
  const bool mayMove = session_->Selection() && session_->CanWriteSelection();
  IEditTarget* below = EditPicker::Pick(*view_, press.at);
  if (!below || Surrounds(*below, *view_)) {
    // A finger that meets no thing, or just surroundings, gets a second try at the handles, with a
    // reach of 1 in place of Exact.
    if (onFinger_ && mayMove) GrabHandle(press, 1);
    return;
  }
  // A mouse takes what it drags. A finger may have meant to move the camera.
  const bool mayTake = !onFinger_ && below->IsEditable() && !session_->IsHeldForPicking() && !IsBuilding(*below);
  // What is selected needs the right to write; anything else must pass mayTake. A flat view slides
  // nothing.
  if (view_->flat || !(session_->IsSelected(*below) ? mayMove : mayTake)) return;
  // Just noted here. Slide selects and moves it once the pointer has slipped, so a tap remains a
  // tap.
  press.target = below;
  press.thing = true;
}

bool EditWorldInput::GrabHandle(PressState& press, float reach) {
  IEditTarget* target = session_->Selection();
  // HandleAt finds no axis without a selection, so `target` isn't null past the test below.
  const auto [grab, axis] = HandleAt(press.at, reach);
  const EditTool tool = EditToolResolution::Resolve(ToolInHand(), grab);
  if (axis == GizmoAxis::None || tool == EditTool::Select) return false;
  press.target = target;
  press.handle = true;
  // The ball in the middle is the thing itself, for lamps and others that have no shape.
  press.thing = tool == EditTool::Move && axis == GizmoAxis::Screen && !press.pivot && !view_->flat;
  // Slide will begin the group for this one, so neither the handles nor the group start here.
  if (press.thing) return true;
  // Hold measures every later step from this pose and this anchor, not from the step before.
  press.before = target->Pose();
  press.anchor = gizmo_->Origin();
  if (!Handles.Begin(tool, axis,
                     {view_->Through(press.at), press.at, gizmo_->ReadPoints().Centre, press.before,
                      gizmo_->Orientation(), -view_->node().forward(),
                      EditGizmoView::ScreenPixels / 2 * EditGizmoView::Reach() * view_->PixelSize().y / 1080}))
    return false;
  // Moving the pivot leaves the things alone, so there is no group to record; Release calls
  // PivotReleased instead.
  if (!press.pivot) group_.Begin(*session_);
  gizmo_->SetHeld(axis);
  return true;
}

void EditWorldInput::Hold(Vector2 point) {
  PressState& press = *press_;
  if (press.ignored) return;
  const bool flies = Fingers::All().size() > 1;  // two fingers push the camera
  // Once moved, always moved: coming back to the start doesn't make it a tap again.
  press.moved = press.moved || flies || (point - press.at).Length() > Screen::Slip(TapSlopPixels);
  // A second finger before the slide gives the thing up to the camera. After it has begun, the
  // slide goes on.
  if (flies && !press.slide) press.thing = false;
  if (press.claim) {
    // The claim may have been removed since the press, and its pointer is used only while it is
    // still in the list.
    if (EditPointerClaims::Has(press.claim)) press.claim->Drag(point, *view_);
    return;
  }
  if (!press.moved) return;
  if (press.thing) return Slide(press, point);
  if (!Handles.IsActive()) return;
  const std::optional<EditPose> dragged = Handles.Update(view_->Through(point), point);
  if (!dragged || !press.target) return;
  if (press.pivot) {
    auto* anchor = press.target->node().Get<EditPivotAnchor>();
    // The anchor at the press plus the whole way dragged since.
    if (anchor) PivotDragged(anchor->FromWorldPoint(press.anchor + dragged->Position - press.before.Position));
    return;
  }
  // The anchor is put right first, because the surface must be sought from the place where the
  // thing will really be.
  if (group_.Follow(*press.target, press.before, OnSurfaces(AboutAnchor(*dragged)))) DragMoved(*press.target);
}

void EditWorldInput::Slide(PressState& press, Vector2 point) {
  if (!IEditTarget::Lives(press.target)) return;
  if (!press.slide) {
    // What is selected already isn't selected again, as that would drop the others that move with
    // it.
    if (!session_->IsSelected(*press.target)) session_->Select(press.target.Get(), Clock::RealTime());
    press.before = press.target->Pose();
    group_.Begin(*session_, true);
    // Comes last: it needs the group's moving things, and the group begins from the selection. It
    // starts from press.at, so the way within the slip isn't lost.
    press.slide.emplace(press.target->node(), group_.Moving(), press.at, *view_);
  }
  const auto pose = press.slide->To(point, *view_, EditSurfaceSnap::ToGrid() ? Handles.PositionStep : 0);
  if (pose && group_.Follow(*press.target, press.before, *pose)) DragMoved(*press.target);
}

// ---- where a drag leads

// The handles may stand beside the thing's own place: they are what stays where it is.
EditPose EditWorldInput::AboutAnchor(EditPose pose) const {
  const EditPose& before = press_->before;
  const Vector3 offset = before.Position - press_->anchor;
  // Within a hundredth of a millimetre the two are one place, and nothing needs correcting.
  if (offset.LengthSquared() < 1e-10f) return pose;
  Vector3 local = before.Rotation.Inverse() * offset;
  for (int axis = 0; axis < 3; ++axis) {
    // An axis without scale is left as it is, since one can't divide by it.
    if (std::abs(before.Scale[axis]) > 1e-6f) local[axis] *= pose.Scale[axis] / before.Scale[axis];
  }
  // With the anchor at x = 0 and the thing at 1, doubling the scale makes the offset 2 and moves
  // the thing to 2. Half a turn about Up brings it to -1. The anchor stays at 0 both times.
  pose.Position += press_->anchor + pose.Rotation * local - before.Position;
  return pose;
}

EditPose EditWorldInput::OnSurfaces(EditPose pose) const {
  const IEditTarget* target = press_->target.Get();
  if (!EditSurfaceSnap::Enabled() || Handles.Tool() != EditTool::Move) return pose;
  const Vector3 size = target->node().worldScale();
  Bounds box{{}, {}};
  // Settle wants metres: bounds 0.5 high at a scale of 2 become 1 m. Without bounds the box has no
  // size, and the thing's own place is what settles.
  if (const auto rest = target->RestBounds()) box = {rest->min * size, rest->max * size};
  const auto settled = EditSnapPolicy::Settle(pose.Position, pose.Rotation, box, &target->node(), Handles.PositionStep,
                                              view_->node().forward());
  return {settled.Position, settled.Rotation, pose.Scale};
}

// ---- letting go

void EditWorldInput::Release(Vector2 point, bool aimed) {
  if (!press_) return;
  // Needs press_, so it comes before the exchange. It also marks a quick drag as moved, which
  // would otherwise pass for a tap.
  if (aimed) Hold(point);  // the last way of the pointer and letting go may come in one frame
  // Emptied before anybody is told, so a Release from within a handler finds nothing to do.
  const PressState press = *std::exchange(press_, std::nullopt);
  if (press.ignored) return;
  if (press.claim) {
    if (EditPointerClaims::Has(press.claim)) press.claim->Release(aimed);
    return;
  }
  // Has to be read before End.
  const bool pulled = Handles.IsActive();
  Handles.End();
  if (gizmo_) gizmo_->SetHeld(GizmoAxis::None);
  if (pulled && press.pivot) {
    PivotReleased();
  } else if (pulled || press.slide) {
    session_->Record(group_.Finish());
    DragEnded();
  }
  // A press on a handle of the pivot is never a tap, nor is one that ended without a pointer.
  const bool tapped = aimed && !press.moved && !(press.handle && press.pivot) && !session_->IsHeldForPicking();
  if (tapped && !EditPointerOverUi::Chrome(point)) Tap(point, press.handle);
}

// Who taps a handle means what is seen behind it, or nothing at all.
void EditWorldInput::Tap(Vector2 point, bool onHandle) {
  const double now = Clock::RealTime();
  // Every tap is remembered, even one that selects nothing, so it can be the first of two.
  const double since = now - std::exchange(tappedLast_, now);
  const float away = (point - std::exchange(tappedAt_, point)).Length();
  // Two taps must be close in time and place. They select a building or the ground, which a single
  // tap, or one on a handle, passes over.
  const bool twice = since < DoubleTapSeconds && away <= 2 * Screen::Slip(TapSlopPixels);
  IEditTarget* target = EditPicker::Pick(*view_, point);
  // One taps beside things to let go of them.
  if (target && Surrounds(*target, *view_) && (!twice || onHandle)) target = nullptr;
  // With nothing behind the handle the selection stays, or a tap on a handle would drop the thing
  // it belongs to.
  if (!target && onHandle) return;
  if (target && (Keyboard::Control() || Keyboard::Meta() || Keyboard::Shift()))
    return session_->ToggleSelect(target, now);
  // With null this clears the selection, and that comes before TappedNothing, whose listeners then
  // find it done.
  session_->Select(target, now);
  if (!target) session_->RaiseTappedNothing(view_->Through(point));
}

}  // namespace Quelt::Editing
