/*
 * Decides what a press on the map does: select, move a thing or slide the map. TryPress notes what
 * lies under the pointer, Drag acts once the pointer has left a small slip, and Release either
 * records the move as one command or treats the press as a tap. A move that is broken off goes
 * back to where it began.
 */
#include "app/making/topview/TopClaim.h"

#include "app/interface/focus/EditPointer.h"
#include "app/making/editing/EditPicker.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/topview/QueltTopView.h"
#include "app/people/moving/QueltTouchFingers.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

using namespace Quelt::Editing;

namespace {

// The point at which a pointer meets the ground at this height.
Vector3 OnPlane(const Camera& view, Vector2 point, float height) {
  const Ray ray = view.Through(point);
  // A level ray never meets the plane, and a negative distance would lie behind the camera; both
  // use the start of the ray. On the map rays run straight down, so x and z are right even for a
  // height above the camera.
  const float distance = std::abs(ray.direction.y) < 1e-6f ? 0 : (height - ray.origin.y) / ray.direction.y;
  const Vector3 met = ray.At(std::max(distance, 0.0f));
  return {met.x, height, met.z};
}

}  // namespace

bool TopClaim::Movable(const IEditTarget& target) const {
  if (!target.IsAlive() || !target.IsEditable()) return false;
  // What is wide or deep must be selected before it can be dragged; until then a drag on it slides
  // the map. A thing that can't be measured may be moved.
  if (top_.Presenter()->Session().IsSelected(target)) return true;
  const auto box = EditPicker::TryMeasure(target);
  return !box || (box->size().x < Large && box->size().z < Large);
}

bool TopClaim::TryPress(Vector2 point, const Camera& view) {
  const QueltEditPresenter* presenter = top_.Presenter();
  if (!QueltTopView::Active() || !presenter || presenter->Session().IsHeldForPicking()) return false;
  if (presenter->Input().OnHandle(point)) return false;
  pressed_ = EditPicker::Pick(view, point);
  // All else stands in the surroundings: on the map they are the ground.
  if (pressed_ && pressed_->IsSurroundings() && !presenter->Session().IsSelected(*pressed_)) pressed_ = nullptr;
  pressedAt_ = last_ = point;
  dragged_ = false;
  additive_ = Keyboard::Control() || Keyboard::Meta() || Keyboard::Shift();
  doing_ = pressed_ && Movable(*pressed_) ? Doing::Waiting : Doing::Sliding;
  return true;
}

void TopClaim::Drag(Vector2 point, const Camera& view) {
  if (doing_ == Doing::Nothing) return;
  if (QueltTouchFingers::Count() >= 2) {  // they push and zoom the map
    Abandon();
    return;
  }
  if (!dragged_) {
    if ((point - pressedAt_).Length() <= Screen::Slip(Slop * std::max(Screen::Size().y / 1080, 1.0f))) {
      // Keeps up within the slip, so that sliding begins without a jump.
      last_ = point;
      return;
    }
    dragged_ = true;
    if (doing_ == Doing::Waiting) StartMoving(view);
  }
  if (doing_ == Doing::Moving) {
    MoveTo(OnPlane(view, point, grabbed_.y));
  } else {
    top_.Pan(point - last_);
  }
  last_ = point;
}

void TopClaim::StartMoving(const Camera& view) {
  EditSession& session = top_.Presenter()->Session();
  if (!IEditTarget::Lives(pressed_)) return Abandon();
  if (!session.IsSelected(*pressed_)) {
    additive_ ? session.ToggleSelect(pressed_.Get(), Clock::RealTime())
              : session.Select(pressed_.Get(), Clock::RealTime());
  }
  before_ = pressed_->Pose();
  group_.Begin(session, true);
  // Taken where the press began, not where the slip ended, and at the height of the thing, which
  // so stays under the pointer.
  grabbed_ = OnPlane(view, pressedAt_, before_.Position.y);
  doing_ = Doing::Moving;
}

void TopClaim::MoveTo(Vector3 ground) {
  if (!IEditTarget::Lives(pressed_)) return;
  // Reckoned from the first pose each time, so rounding doesn't add up. From x 1.2, a way of 0.37
  // at a step of 0.25 leads to 1.57 and snaps to 1.5.
  EditPose now = before_;
  const float step = top_.Presenter()->Input().Handles.PositionStep;
  now.Position.x = SnapTo(before_.Position.x + ground.x - grabbed_.x, step);
  now.Position.z = SnapTo(before_.Position.z + ground.z - grabbed_.z, step);
  if (group_.Follow(*pressed_, before_, now)) top_.Presenter()->Input().DragMoved(*pressed_);
}

void TopClaim::Finish(bool completed) {
  if (!group_.Busy()) return;
  if (!completed) return group_.PutBack();
  Own<IEditCommand> moved = group_.Finish();
  if (QueltEditPresenter* presenter = top_.Presenter()) {
    presenter->Session().Record(std::move(moved));
    presenter->Input().DragEnded();
  }
}

void TopClaim::Release(bool completed) {
  const Doing was = std::exchange(doing_, Doing::Nothing);
  if (was == Doing::Moving) return Finish(completed);
  QueltEditPresenter* presenter = top_.Presenter();
  // Only a press that never left the slip counts as a tap.
  if (!completed || dragged_ || was == Doing::Nothing || !presenter || !top_.View()) return;
  if (EditPointerOverUi::Chrome(last_)) return;
  EditSession& session = presenter->Session();
  IEditTarget* target = IEditTarget::Lives(pressed_) ? pressed_.Get() : nullptr;
  if (target && additive_) return session.ToggleSelect(target, Clock::RealTime());
  session.Select(target, Clock::RealTime());
  if (!target) session.RaiseTappedNothing(top_.View()->Through(pressedAt_));
}

void TopClaim::Abandon() {
  if (doing_ == Doing::Moving) Finish(false);
  pressed_ = nullptr;
  doing_ = Doing::Nothing;
  // The rest of this press then does nothing: Drag and Release both stop at Nothing.
  dragged_ = true;
}
