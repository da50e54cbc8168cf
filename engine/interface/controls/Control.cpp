/*
 * Pointer, selection and group events set flags, and Refresh turns these into one state, which
 * OnState shows by tint and dimming. Enabled controls stand in one shared list, and each knows its
 * slot there. Buttons and toggles add what a click does; both can pass over the second click of a
 * double click, a button only when opens is set.
 */
#include "engine/interface/controls/Control.h"

#include "base/PerRun.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {
PerRun<std::vector<Control*>> awake;
}

std::span<Control* const> Control::All() { return *awake; }

void Control::OnEnable() {
  slot_ = awake->size();
  awake->push_back(this);
  groupAllows_ = Group::Of(node()).interactable;
  Refresh(true);
}

void Control::OnDisable() {
  // The last control takes the freed slot, so removal needs no search, but the order of All
  // changes. If this is the last one, it just replaces itself.
  Control* last = awake->back();
  (*awake)[*slot_] = last;
  last->slot_ = *slot_;
  awake->pop_back();
  hovered_ = held_ = selected_ = false;
  if (EventSystem::Selected() == &node()) EventSystem::Current()->Select(nullptr);
}

void Control::SetInteractable(bool interactable) {
  if (interactable == interactable_) return;
  interactable_ = interactable;
  Refresh();
  // Told here as well, because Refresh tells nobody while the control is off or its state stays
  // the same.
  restated();
}

void Control::OnGroupChanged() {
  bool allows = Group::Of(node()).interactable;
  if (allows == *groupAllows_) return;
  groupAllows_ = allows;
  Refresh();
}

void Control::Refresh(bool atOnce) {
  if (!ActiveAndEnabled()) return;
  // The first that fits wins. A held control that the pointer has left is no longer Pressed, but
  // is again if the pointer returns before it is let go.
  State now = !Usable()             ? State::Disabled
              : *held_ && *hovered_ ? State::Pressed
              : *hovered_           ? State::Hovered
              : *selected_          ? State::Selected
                                    : State::Normal;
  if (now == *state_ && !atOnce) return;
  state_ = now;
  OnState(now, atOnce);
  restated();
}

void Control::OnPointerEnter(PointerEvent& event) {
  hovered_ = true;
  Refresh();
}

void Control::OnPointerExit(PointerEvent& event) {
  hovered_ = false;
  Refresh();
}

void Control::OnPointerDown(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  if (takesSelection && Usable() && EventSystem::Current()) EventSystem::Current()->Select(&node());
  if (!takesSelection && EventSystem::Selected() == &node())
    EventSystem::Current()->Select(nullptr);  // the keys no longer lead
  held_ = true;
  Refresh();
}

void Control::OnPointerUp(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  held_ = false;
  Refresh();
}

void Control::OnSelect() {
  selected_ = true;
  Refresh();
}

void Control::OnDeselect() {
  selected_ = false;
  Refresh();
}

void Control::OnState(State state, bool atOnce) {
  if (fades) fades->SetAlpha(state == State::Disabled ? 0.5f : 1);
  if (!tinted || !target) return;
  // The state's value is the index, so this order must be that of State.
  const Color colors[] = {tints.normal, tints.hovered, tints.pressed, tints.selected, tints.disabled};
  const Color& to = colors[static_cast<int>(state)];
  // Otherwise two fades would set the tint by turns.
  if (*fading_) (*fading_)->Stop();
  if (atOnce || tints.fade <= 0) {
    target->SetTint(to);
  } else if (!(target->tint() == to)) {
    fading_ = Run(Fade(to));
  }
}

Routine Control::Fade(Color to) {
  Color from = target->tint();
  for (float passed = 0; passed < tints.fade && target; passed += Clock::RealDelta()) {
    target->SetTint(Lerp(from, to, passed / tints.fade));
    co_await NextFrame();
  }
  // The loop ends without a step at the full time, so the exact colour is set here.
  if (target) target->SetTint(to);
}

// Many people double click on everything.
static bool IsSecond(const PointerEvent& event) { return event.clicks > 0 && event.clicks % 2 == 0; }

// ---- buttons

void Button::Press() {
  if (Usable() && Clock::RealTime() >= restsUntil) clicked();
}

void Button::OnPointerClick(PointerEvent& event) {
  // With opens set, clicks 2 and 4 of a quick series do nothing, while 1 and 3 press.
  if (event.button == PointerEvent::Left && !(opens && IsSecond(event))) Press();
}

// ---- toggles

void Toggle::OnEnable() {
  Control::OnEnable();
  ShowMark();
}

void Toggle::ShowMark() {
  if (mark_) mark_->SetTint({1, 1, 1, isOn_ ? 1.0f : 0.0f});
}

void Toggle::SetMark(Graphic* mark) {
  mark_ = mark;
  ShowMark();
}

void Toggle::SetQuietly(bool on) {
  isOn_ = on;
  ShowMark();
}

void Toggle::SetOn(bool on) {
  if (on == isOn_) return;
  SetQuietly(on);
  changed(on);
}

void Toggle::OnPointerClick(PointerEvent& event) {
  // A double click flips it once, instead of there and back.
  if (event.button == PointerEvent::Left && Usable() && !IsSecond(event)) SetOn(!isOn_);
}

void Toggle::OnSubmit() {
  if (Usable()) SetOn(!isOn_);
}
