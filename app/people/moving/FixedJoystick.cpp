/*
 * Turns a held finger into Horizontal and Vertical, and hands a short tap on to whatever lies
 * beneath the stick. Pressing and dragging update way_, which Steer writes out only once
 * steersFrom_ has passed; OnFrame keeps asking, so a finger held still steers too. Lifting first
 * judges whether it was a tap, then lets go, then replays it.
 */
#include "app/people/moving/FixedJoystick.h"

#include "app/people/moving/QueltTouchFingers.h"
#include "engine/input/Input.h"
#include "engine/interface/graphics/Image.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "engine/scene/Waits.h"

namespace {

constexpr double TapSeconds = 0.25, SteersAfter = 0.12;
constexpr float TapMoves = 12;    // pixels
constexpr int64_t PassedOn = -2;  // the number of a finger that no system gives

bool IsStill(const PointerEvent& event) {
  return (event.position - event.pressPosition).Length() <= Screen::Slip(TapMoves);
}

}  // namespace

void FixedJoystick::OnPointerDown(PointerEvent& event) {
  isSelected = true;
  steersFrom_ = Clock::RealTime() + SteersAfter;
  QueltTouchFingers::Claim(event);
  Follow(event);
}

void FixedJoystick::OnDrag(PointerEvent& event) {
  // Beyond the slip this is no tap any more: 0 lets Steer act at once and makes the test in
  // OnPointerUp fail, even if the finger comes back.
  if (!IsStill(event)) steersFrom_ = 0;
  Follow(event);
}

void FixedJoystick::OnPointerUp(PointerEvent& event) {
  QueltTouchFingers::Release(event);
  // Judged before LetGo, which clears isSelected.
  const bool isTap = isSelected && event.kind == PointerEvent::Touch && steersFrom_ > 0 && IsStill(event) &&
                     Clock::RealTime() - event.pressedAt <= TapSeconds;
  LetGo();
  if (isTap) Run(PassOn(event.position));
}

void FixedJoystick::OnFrame() {
  if (isSelected) Steer();
}

void FixedJoystick::OnDisable() {
  LetGo();
  LetPass(false);
}

void FixedJoystick::Follow(const PointerEvent& event) {
  Box& box = node().Need<Box>();
  auto point = box.PointAt(event.position, event.pressView());
  if (!isSelected || !point) return;
  Vector2 middle{box.rect().x + box.width() / 2, box.rect().y + box.height() / 2};
  // Half the width serves both axes. With a width of 200, a finger 150 right of the middle gives
  // 1.5, cut to 1, so the handle stops at 100.
  float reach = std::max(box.width() / 2, 1.0f);
  way_ = (*point - middle) / reach;
  if (float length = way_.Length(); length > 1) way_ = way_ / length;
  if (handle) handle->SetAnchoredPosition(way_ * reach);
  Steer();
}

void FixedJoystick::Steer() {
  if (Clock::RealTime() < steersFrom_) return;
  Horizontal = way_.x;
  Vertical = way_.y;
}

void FixedJoystick::LetGo() {
  isSelected = false;
  Horizontal = Vertical = 0;
  if (handle) handle->SetAnchoredPosition({});
}

// The same tap comes once more, and goes through the stick: so it does whatever a tap there would do without it.
Routine FixedJoystick::PassOn(Vector2 tap) {
  LetPass(true);
  Hits::Uncover();
  Input::Queue(FingerEvent{FingerEvent::Begin, PassedOn, tap});
  co_await NextFrame();
  Input::Queue(FingerEvent{FingerEvent::End, PassedOn, tap});
  for (int frame = 0; frame < 2; ++frame) co_await NextFrame();  // until all have heard of its end
  LetPass(false);
}

void FixedJoystick::LetPass(bool fingers) {
  bool& isTouched = node().Get<Image>()->pointerTarget;
  // The exchange gives the earlier state, so an End is queued only if the stick was letting
  // fingers through; a plain OnDisable queues none.
  if (std::exchange(isTouched, !fingers) || fingers) return;
  Input::Queue(FingerEvent{FingerEvent::End, PassedOn, {}});  // the stick may have gone before the tap was over
}
