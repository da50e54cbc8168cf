/*
 * Paints and slides a two-state switch over a toggle, makes a button rest after a click, and
 * colours a row under the pointer. The switch takes its state from the toggle: the change event
 * starts the slide, while OnFrame compares toggle and track with what was last painted and so
 * catches changes that raise no event. The listeners taken in OnEnable come off in OnDisable.
 * Timing runs on the real clock.
 */
#include "app/interface/widgets/QueltSwitch.h"

#include <cmath>

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/sound/QueltUISound.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

void QueltSwitch::Hook() {
  if (toggle) toggle->changed.Listen(this, &QueltSwitch::OnChanged);
}

void QueltSwitch::OnEnable() {
  QueltThemes::Changed().Listen(this, &QueltSwitch::Repaint);
  // Hooks the toggle again after OnDisable, and snaps to a state that may have changed while
  // nobody listened here.
  Refresh(true);
}

void QueltSwitch::OnDisable() {
  if (toggle) toggle->changed.Stop(this);
  QueltThemes::Changed().Stop(this, &QueltSwitch::Repaint);
}

void QueltSwitch::Refresh(bool instant) {
  if (!toggle) return;
  Hook();
  animating_ = !instant;
  if (instant) {
    shown_ = toggle->isOn();
    Place();
  }
  Repaint();
}

void QueltSwitch::OnChanged(bool) {
  animating_ = true;
  QueltUISound::Play(QueltUICue::Toggle);
  Repaint();
}

void QueltSwitch::Place() {
  if (knob) knob->box().SetAnchoredPosition({Lerp(offPosition, onPosition, Clamp01(shown_)), 0});
}

void QueltSwitch::Repaint() {
  const QueltTheme* theme = QueltPaper::ThemeAt(node());
  if (!theme || !toggle) return;
  const auto& palette = theme->palette;
  bool usable = paintedUsable_ = toggle->Usable(), hovered = paintedHovered_ = toggle->hovered(), on = toggle->isOn();
  if (track) {
    // Left on, the themed image could put its own colour over the one set next.
    if (auto* themed = track->node().Get<QueltThemedImage>()) themed->SetEnabled(false);
    track->SetColor(!usable ? palette.disabled : on ? palette.accent : palette.surfaceSunken);
    // Read back from the track because OnFrame compares with the same getter; a lasting difference
    // would repaint in each frame.
    painted_ = track->color();
    PaintEdge(on || !usable ? Color{0, 0, 0, 0} : hovered ? palette.textMuted : palette.borderStrong);
  }
  if (knob) knob->SetColor(!usable ? palette.textMuted : on ? palette.textPrimary : palette.textSecondary);
}

void QueltSwitch::PaintEdge(const Color& color) {
  // The outline needs the sprite's left border, so it is made once, at the first paint that finds
  // a sprite.
  if (!edge_ && track->sprite()) {
    edge_ = QueltUIFactory::Outline(track->node(), "Edge", ColorRole::None, track->sprite()->borders.left);
  }
  if (edge_) edge_->SetColor(color);
}

void QueltSwitch::OnFrame() {
  if (!toggle) return;
  if (toggle->Usable() != paintedUsable_ || toggle->hovered() != paintedHovered_ ||
      (track && track->color() != painted_))
    Repaint();  // or somebody else coloured it
  float target = toggle->isOn();
  if (!animating_) {
    if (shown_ == target) return;
    animating_ = true;  // set quietly
    Repaint();
  }
  // If Fast() is 0.2, a frame of 0.05 s moves shown_ by 0.25. Reduced motion makes the step 1, the
  // whole way at once.
  float step = QueltMotion::Reduced() ? 1 : Clock::RealDelta() / std::max(QueltMotion::Fast(), 0.02f);
  // The last step lands exactly on 0 or 1, which the equality tests with target rely on.
  shown_ = std::abs(target - shown_) <= step ? target : shown_ + std::copysign(step, target - shown_);
  Place();
  animating_ = shown_ != target;
}

// ---- press lock

void QueltPressLock::OnEnable() {
  if (!button_) button_ = Ref<Button>(node().Get<Button>());
  if (button_) button_->clicked.Listen(this, &QueltPressLock::Hear);
}

void QueltPressLock::OnDisable() {
  if (!button_) return;
  button_->clicked.Stop(this);
  button_->restsUntil = 0;
}

void QueltPressLock::Hear() {
  // With 0.7, a click at 10.0 rests the button until 10.7.
  if (cooldown > 0) button_->restsUntil = Clock::RealTime() + cooldown;
}

// ---- rows

void QueltRowPress::OnEnable() {
  node().SetLocalScale(One);
  Paint(false);
}
void QueltRowPress::OnDisable() {
  hovered_ = held_ = false;
  Paint(false);
}
bool QueltRowPress::Usable() const {
  auto* control = node().Get<Control>();
  return !control || control->Usable();
}
void QueltRowPress::OnPointerEnter(PointerEvent&) {
  if (!Usable()) return;
  hovered_ = true;
  Paint(true);
  QueltUISound::Play(QueltUICue::Hover);
}
void QueltRowPress::OnPointerExit(PointerEvent&) {
  // Leaving ends the press too, so a release elsewhere cannot leave the row in its pressed colour.
  hovered_ = held_ = false;
  Paint(true);
}
void QueltRowPress::OnPointerDown(PointerEvent&) {
  if (!Usable()) return;
  held_ = true;
  Paint(true);
}
void QueltRowPress::OnPointerUp(PointerEvent&) {
  held_ = false;
  Paint(true);
}

void QueltRowPress::Paint(bool animated) {
  auto color = [animated](Graphic* part, const Color& to) {
    if (!part) return;
    if (animated && part->node().shown()) {
      QueltMotion::ColorTo(part, to);
    } else {
      // A tween still running would overwrite the colour set here.
      Tween::StopAll(*part);
      part->SetColor(to);
    }
  };
  bool lit = held_ || hovered_;
  color(plate.Get(), held_ ? downPlate : hovered_ ? hoverPlate : restPlate);
  color(edge.Get(), lit ? hoverEdge : restEdge);
  color(glyph.Get(), lit ? hoverContent : restContent);
  color(label.Get(), lit ? hoverContent : restContent);
}

}  // namespace Quelt::UI
