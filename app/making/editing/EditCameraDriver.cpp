/*
 * Flies the editing camera with keys, mouse and fingers, and glides it to a thing or a given view.
 * Each frame notes where a button went down before looking and panning, which depend on it. Input
 * ends in Move or Turn, which also stamp the time that IsFlying reads. A glide sets the rig
 * directly, and input is ignored while one is set or the camera is held.
 */
#include "app/making/editing/EditCameraDriver.h"

#include "app/interface/focus/EditPointer.h"
#include "app/making/editing/EditKeys.h"
#include "app/making/editing/EditWorldInput.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/TurnToThing.h"
#include "app/people/moving/QueltTouchFingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"

namespace Quelt::Editing {

namespace {

// The clamp keeps the result finite and above zero, since DistanceFor divides by it; 90 degrees
// give 1.
float TanOfHalf(float fieldOfView) { return std::tan(std::clamp(fieldOfView, 1.0f, 179.0f) * ToRadians / 2); }

}  // namespace

void EditCameraDriver::SetMode(EditCameraMode mode) {
  if (std::exchange(mode_, mode) == mode) return;
  // Forgets the old pointer position, so that the next look starts without a jump.
  lastPointer_.reset();
  StandDownRequested(mode == EditCameraMode::Fly);
  ModeChanged(mode);
}

void EditCameraDriver::SetHeld(bool held) {
  held_ = held;
  if (held && glide_) glide_->Stop();
}

void EditCameraDriver::OnFrame() {
  if (mode_ != EditCameraMode::Fly || held_ || !IsListening || !view_ || glide_ || QueltEditPresenter::IsCovered())
    return;
  if (EditKeys::AreFree()) Fly();
  NotePress();
  Look();
  Dolly();
  Pan();
  Touch();
}

void EditCameraDriver::Fly() {
  if (Keyboard::Control() || Keyboard::Meta()) return;
  const auto held = [](Key key, Key arrow) { return static_cast<float>(Keyboard::Held(key) || Keyboard::Held(arrow)); };
  const Vector3 way{held(Key::D, Key::Right) - held(Key::A, Key::Left), held(Key::E, Key::E) - held(Key::Q, Key::Q),
                    held(Key::W, Key::Up) - held(Key::S, Key::Down)};
  if (way == Vector3{}) return;
  const float speed = MetresPerSecond * (Keyboard::Shift() ? Sprint : 1);
  // Unit keeps diagonals from being faster: W and D give (1, 0, 1), scaled to about 0.71 each. The
  // rotation makes E and Q follow the camera's own up, not the world's.
  Move(view_->node().rotation() * way.Unit() * (speed * Clock::RealDelta()));
}

void EditCameraDriver::NotePress() {
  const Mouse* mouse = Mouse::Current();
  if (!mouse || (!mouse->Held(Mouse::RightButton) && !mouse->Held(Mouse::Middle))) {
    onPanel_ = false;
  } else if (mouse->WentDown(Mouse::RightButton) || mouse->WentDown(Mouse::Middle)) {
    // Decided at the press and kept while a button is down: a drag begun on a panel does not turn
    // the view after leaving it, and one begun in space goes on across panels.
    onPanel_ = EditPointerOverUi::Chrome(mouse->position());
  }
}

void EditCameraDriver::Look() {
  const Mouse* mouse = Mouse::Current();
  if (!mouse || onPanel_ || !mouse->Held(Mouse::RightButton)) return lastPointer_.reset();
  const Vector2 pointer = mouse->position(), last = lastPointer_.value_or(pointer);
  lastPointer_ = pointer;
  if (pointer == last) return;
  Turn((pointer - last) * DegreesPerPixel);
}

bool EditCameraDriver::IsFlying() const {
  constexpr double Pause = 0.3;  // seconds
  return flownAt_ > 0 && Clock::RealTime() < flownAt_ + Pause;
}

void EditCameraDriver::Move(Vector3 by) {
  flownAt_ = Clock::RealTime();
  view_->node().SetPosition(view_->node().position() + by);
}

void EditCameraDriver::Turn(Vector2 degrees) {
  flownAt_ = Clock::RealTime();
  const Vector3 now = view_->node().rotation().ToEuler();
  // An angle of 350 must become -10 before the clamp, which would otherwise make it 89.
  const float pitch = std::clamp(WrapDegrees(now.x) - degrees.y, -89.0f, 89.0f);
  view_->node().SetRotation(Quaternion::Euler({pitch, now.y + degrees.x, 0}));
}

void EditCameraDriver::Dolly() {
  const Mouse* mouse = Mouse::Current();
  const float turned = mouse ? mouse->scroll().y / 120 : 0;
  if (turned == 0) return;
  if (EditPointerOverUi::Scrolls(mouse->position())) {
    wheel_ = 0;
    return;
  }
  if (turned * wheel_ < 0) wheel_ = 0;  // whoever turns back begins anew
  wheel_ += turned;
  // Parts of a notch add up: three of 0.4 make 1.2, which moves one notch and keeps 0.2.
  // Truncating, unlike rounding down, treats both directions alike.
  const float notches = std::trunc(wheel_);
  if (notches == 0) return;
  wheel_ -= notches;
  Move(view_->node().forward() * std::clamp(notches * MetresPerNotch, -MostMetres, MostMetres));
}

void EditCameraDriver::Pan() {
  const Mouse* mouse = Mouse::Current();
  if (mouse && !onPanel_ && mouse->Held(Mouse::Middle)) Push(mouse->movement());
}

float EditCameraDriver::MetresPerPixel() const {
  // The height seen at PanDistance, divided by the screen's pixels: at 90 degrees and 1000 pixels,
  // one pixel is PanDistance / 500.
  return PanDistance * 2 * TanOfHalf(view_->fieldOfView) / std::max(view_->PixelSize().y, 1.0f);
}

// Things eight metres away move as fast as the pointer.
void EditCameraDriver::Push(Vector2 pixels) {
  if (pixels == Vector2{}) return;
  const Vector3 by = view_->node().rotation() * Vector3{pixels.x, pixels.y, 0} * -MetresPerPixel();
  Move(by.Length() > MostMetres ? by.Unit() * MostMetres : by);
}

void EditCameraDriver::Touch() {
  if (Pointer && Pointer->HoldsThing()) return;
  if (const auto two = QueltTouchFingers::PinchNow()) {
    constexpr float Forwards = 2;  // fingers have a short way
    Push(two->moved);
    const float metres = (two->apart - two->before) * MetresPerPixel() * Forwards;
    Move(view_->node().forward() * std::clamp(metres, -MostMetres, MostMetres));
  } else if (const auto one = QueltTouchFingers::Drag(); one && !(Pointer && Pointer->MayTap())) {
    // Scaled to a height of 1080 pixels: at 2160, each pixel turns half as far, so the same share
    // of the screen turns the same angle.
    Turn(*one * (DegreesPerPixel * 1080 / std::max(view_->PixelSize().y, 1.0f)));
  }
}

// ---- looking at something

float EditCameraDriver::DistanceFor(const Bounds& box, float fieldOfView) {
  constexpr float Padding = 1.35f, Least = 1.2f;
  const float radius = std::max(box.size().Length() / 2, 0.01f);
  // A box of 2 x 2 x 1 has a diagonal of 3 and a radius of 1.5; at 90 degrees that gives 1.5 *
  // 1.35, about 2 metres.
  return std::max(radius / TanOfHalf(fieldOfView) * Padding, Least);
}

namespace {

// Where the camera sees the box between the panels: in the middle of the screen, half of a wide thing would lie behind
// its own one.
Vector3 PlaceFor(const Camera& view, const Bounds& box, Quaternion heading) {
  constexpr float Taken = 0.8f;  // of the screen's height, with some air
  const Vector2 screen = view.PixelSize();
  const float shape = screen.x / std::max(screen.y, 1.0f);
  const auto gap = TurnToThing::WidestGap().value_or(TurnToThing::Gap{});
  // The gap's width times the shape is its width in screen heights. A gap of 0.5 puts the camera
  // 0.8 / 0.5 = 1.6 times as far away; from 0.8 on, nothing is added. The middle counts in halves
  // of the screen's width, because the other factors give half the width seen at that distance.
  const float away = EditCameraDriver::DistanceFor(box, view.fieldOfView) * std::max(Taken / (gap.width * shape), 1.0f),
              aside = gap.middle * away * TanOfHalf(view.fieldOfView) * shape;
  return box.center() - heading * (Forward * away + Right * aside);
}

}  // namespace

void EditCameraDriver::Focus(const std::optional<Bounds>& framed, const Node* avatar) {
  if (!view_ || (!framed && !avatar)) return;
  constexpr float Tall = 1.8f;
  Bounds box;
  if (framed) {
    box = *framed;
  } else {
    const Vector3 middle = avatar->position() + Up * (Tall / 2);
    box = {middle - One * (Tall / 2), middle + One * (Tall / 2)};
  }
  if (held_) return FocusWhileHeld(box);
  const Quaternion level = Quaternion::Looking(view_->node().forward());
  Glide([view = view_, box, level] { return PlaceFor(*view, box, level); }, level);
}

void EditCameraDriver::GoTo(Vector3 eye, Quaternion turn) {
  if (view_ && !held_) Glide([eye] { return eye; }, turn);
}

// Takes the place as a function because PlaceFor depends on the panels at the moment it is called,
// and one may still be opening.
void EditCameraDriver::Glide(std::function<Vector3()> place, Quaternion turn) {
  constexpr float Seconds = 0.45f;
  SetMode(EditCameraMode::Fly);
  // Two glides at once would both write the rig's position and rotation.
  if (glide_) glide_->Stop();
  constexpr float PanelOpens = 0.1f;  // that of a thing which was chosen just now
  Node& rig = view_->node();
  glide_ = Tween::Run(rig, Seconds,
                      [&rig, place = std::move(place), turn]() -> Tween::Step {
                        return [&rig, turn, from = rig.position(), to = place(), turned = rig.rotation()](float share) {
                          rig.SetPosition(Lerp(from, to, share));
                          rig.SetRotation(Slerp(turned, turn, share));
                        };
                      })
               .SetDelay(PanelOpens)
               .SetEase(Ease::OutCubic)
               .InRealTime();
}

}  // namespace Quelt::Editing
