/*
 * Polls the keyboard each frame, firing an event for a shortcut key and moving the selection in
 * repeated steps for the number pad. Both inputs do nothing unless a session is editing and the
 * keys are free. The steps of one run gather in a group, which Settle closes and hands to the
 * session's history.
 */
#include "app/making/editing/EditShortcuts.h"

#include "app/interface/focus/ScreenBusy.h"
#include "app/making/editing/EditKeys.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"

namespace Quelt::Editing {

namespace {

EditShortcut Pressed() {
  using enum EditShortcut;
  if (Keyboard::Control() || Keyboard::Meta()) {
    if (Keyboard::WentDown("c", Key::C)) return Copy;
    if (Keyboard::WentDown("v", Key::V)) return Paste;
    if (Keyboard::WentDown("d", Key::D)) return Duplicate;
    if (Keyboard::WentDown("y", Key::Y)) return Redo;
    if (Keyboard::WentDown("z", Key::Z)) return Keyboard::Shift() ? Redo : Undo;
  } else if (Keyboard::WentDown("x", Key::X)) {
    return ToggleSpace;
  } else if (Keyboard::WentDown("f", Key::F)) {
    return Focus;
  }
  // Control or Meta with none of the letters above also ends up here, so Control+1 still gives
  // Select. The first match wins.
  constexpr std::pair<Key, EditShortcut> Others[] = {
      {Key::Digit1, Select}, {Key::Digit2, Move},     {Key::Digit3, Rotate}, {Key::Digit4, Scale},
      {Key::Digit5, All},    {Key::Escape, Deselect}, {Key::Delete, Delete}};
  const bool talks = (*ScreenBusy::With)();  // then a number is a reply
  for (const auto& [key, shortcut] : Others) {
    // The range needs Digit1 to Digit5 to stand in a row in Key. Escape and Delete aren't held
    // back by a talk.
    if (Keyboard::WentDown(key) && !(talks && key >= Key::Digit1 && key <= Key::Digit5)) return shortcut;
  }
  return None;
}

bool Listens(const Ref<EditSession>& session) { return session && session->IsEditing() && EditKeys::AreFree(); }

}  // namespace

std::optional<EditTool> EditShortcutInput::ToolFor(EditShortcut shortcut) {
  switch (shortcut) {
    case EditShortcut::Select: return EditTool::Select;
    case EditShortcut::Move: return EditTool::Move;
    case EditShortcut::Rotate: return EditTool::Rotate;
    case EditShortcut::Scale: return EditTool::Scale;
    case EditShortcut::All: return EditTool::All;
    default: return {};
  }
}

void EditShortcutInput::OnFrame() {
  if (!IsListening || !Listens(Session)) return;
  if (const EditShortcut shortcut = Pressed(); shortcut != EditShortcut::None) Fired(shortcut);
}

void EditNudgeInput::Settle() {
  // Clearing the flag first makes a second call harmless: a run is recorded once.
  if (std::exchange(running_, false) && Session) Session->Record(group_.Finish());
}

void EditNudgeInput::OnFrame() {
  // When typing or the end of editing interrupts a run, it closes here as if the keys were let go.
  // Past this line Session isn't null.
  if (!IsListening || !Listens(Session)) return Settle();
  const auto held = [](Key plus, Key minus) {
    return static_cast<float>(Keyboard::Held(plus)) - static_cast<float>(Keyboard::Held(minus));
  };
  // Opposite keys cancel out. The clamp keeps Pad5 and PadPlus together at 1 instead of 2.
  const EditNudgePolicy::Ask ask{
      {held(Key::Pad6, Key::Pad4), held(Key::Pad7, Key::Pad1), held(Key::Pad8, Key::Pad2)},
      std::clamp(held(Key::Pad5, Key::Pad0) + held(Key::PadPlus, Key::PadMinus), -1.0f, 1.0f)};
  if (!ask.Any()) return Settle();
  const double now = Clock::RealTime();
  if (running_ && now < nextAt_) return;
  // The exchange gives the old flag, so the first step waits longer than the rest: a key pressed
  // at 10 s steps at about 10, 10.35 and 10.43 s.
  nextAt_ = now + (std::exchange(running_, true) ? 1 / RepeatRate : RepeatAfter);
  const Camera* view = Pointer ? Pointer->View() : nullptr;
  const float metres = Pointer ? Pointer->Handles.PositionStep : 0, degrees = Pointer ? Pointer->Handles.AngleStep : 0;
  group_.Nudge(*Session, ask, metres, degrees, view ? view->node().forward() : Forward);
  Stepped();
}

}  // namespace Quelt::Editing
