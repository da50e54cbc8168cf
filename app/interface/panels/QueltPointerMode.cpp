/*
 * Switches the mouse between pointing at the interface and turning the view, and sets the cursor's
 * lock and visibility to match. The state sits in one record per run, so the static calls also
 * work while no component exists; they then go straight to Apply. While one exists, OnFrame
 * settles the mode: the user's wish for a free cursor comes first, then a loading cover or popup,
 * then edit mode and holders, and last the policy that is fed with keys and clicks.
 */
#include "app/interface/panels/QueltPointerMode.h"

#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/Holders.h"
#include "base/data/Settings.h"
#include "engine/input/Cursor.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Node.h"

using Quelt::Editing::EditTypingFocus;

namespace {

struct Mode {
  Ref<QueltPointerMode> instance;
  bool free = true;
  // Far enough back that Turning() is false from the first frame: 0 - (-10) is 10, not below 2.
  int64_t turning = -10;
  Holders holders;
};
PerRun<Mode> mode;

}  // namespace

QueltPointerMode* QueltPointerMode::Instance() { return mode->instance.Get(); }
bool QueltPointerMode::IsCursorFree() { return mode->free; }

void QueltPointerMode::OnCreate() {
  // A second instance goes away without touching the first: its OnDestroy returns early, as it was
  // never registered.
  if (Instance() && Instance() != this) return Destroy(*this);
  mode->instance = this;
}

void QueltPointerMode::OnDestroy() {
  if (Instance() != this) return;
  mode->instance = nullptr;
  // The instance is cleared before this, so Release takes the path through Apply and sets the
  // cursor even if the mode already counts as free.
  Release();
}

// ---- what the user set

bool QueltPointerMode::FreeCursor() { return Settings::Int(FreeCursorKey, 1) != 0; }

void QueltPointerMode::SetFreeCursor(bool free) {
  Settings::SetInt(FreeCursorKey, free);
  Settings::Save();
  // A free cursor takes effect at once, but locking it again has to wait while a holder or edit
  // mode needs the pointer.
  if (free)
    Apply(true);
  else if (Instance() && !IsHeld() && !EditMode::IsOn())
    Set(false);
}

float QueltPointerMode::MouseSpeed() {
  return std::clamp(Settings::Float(MouseSpeedKey, 1), MouseSpeedMin, MouseSpeedMax);
}

void QueltPointerMode::SetMouseSpeed(float speed) {
  Settings::SetFloat(MouseSpeedKey, std::clamp(speed, MouseSpeedMin, MouseSpeedMax));
  Settings::Save();
}

// ---- who needs the pointer

void QueltPointerMode::MarkTurning() { mode->turning = Clock::Frame(); }
// True in the marked frame and the next one, so it doesn't matter who runs first within a frame:
// marked in 100, it holds in 100 and 101 and ends in 102.
bool QueltPointerMode::Turning() { return Clock::Frame() - mode->turning < 2; }

void QueltPointerMode::Hold(const Object* holder) {
  mode->holders.Add(holder);
  Release();
}

// Dropping the last holder doesn't lock the cursor by itself; OnFrame merely notes that nobody
// holds it.
void QueltPointerMode::Drop(const Object* holder) { mode->holders.Remove(holder); }
bool QueltPointerMode::IsHeld() { return mode->holders.Any(); }
void QueltPointerMode::ForgetHolders() { mode->holders.Clear(); }

// ---- pointing or turning

void QueltPointerMode::Apply(bool free) {
  mode->free = free;
  Cursor::SetLocked(!free);
  Cursor::SetVisible(free);
}

void QueltPointerMode::Set(bool free) {
  if (free != mode->free) Apply(free);
}

void QueltPointerMode::Release() { Instance() ? Set(true) : Apply(true); }

void QueltPointerMode::Capture() {
  if (!FreeCursor()) Instance() ? Set(false) : Apply(false);
}

bool QueltPointerMode::WorldPressed() {
  Mouse* mouse = Mouse::Current();
  if (!mouse || !mouse->WentDown() || Quelt::Editing::EditPointerOverUi::Chrome(mouse->position())) return false;
  EditTypingFocus::Release();
  return true;
}

void QueltPointerMode::OnFrame() {
  // The cursor itself is asked as well as the mode, as the two can differ. That is also why the
  // repairs below call Apply: Set would do nothing while the mode already says free.
  bool shown = IsCursorFree() && Cursor::Visible() && !Cursor::Locked();
  if (FreeCursor()) {
    if (!shown && !Turning()) Apply(true);
    return;
  }
  if (Quelt::UI::QueltLoadingCover::IsShowing || Quelt::UI::QueltPopup::IsOpen()) {
    if (!shown) Apply(true);
    return;
  }
  bool edits = EditMode::IsOn(), left = std::exchange(wasInEditMode_, edits) && !edits, held = IsHeld();
  if (edits) {
    if (!std::exchange(wasEditing_, true)) Set(true);
  } else if (std::exchange(wasEditing_, held) != held && (left || held)) {
    Set(held);
  }
  if (!IsListening) return;
  // Read before WorldPressed() runs, since a click into the world ends typing: the policy still
  // learns that somebody was typing when the click came.
  bool typing = EditTypingFocus::Active();
  Set(Quelt::Editing::PointerModePolicy::Next(
      IsCursorFree(), {.TogglePressed = Keyboard::WentDown(Key::Tab) || Keyboard::WentDown(Key::M),
                       .EscapePressed = Keyboard::WentDown(Key::Escape),
                       .WorldPressed = WorldPressed(),
                       .IsTyping = typing,
                       .IsEditing = edits,
                       .PointerHeld = held}));
  if (!typing && !edits && !held) Keyboard::Take(Key::Tab);  // it moves no focus as well
}
