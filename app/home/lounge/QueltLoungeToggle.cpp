/*
 * Switches a group of lights, sounds, particles and objects from a sign on the wall. A press leads
 * to Set, which changes particles and objects at once and starts the sounds. OnFrame then moves
 * level_ towards its goal, and Apply scales lights and sounds by it. The full levels must be read
 * in OnStart before the first Set, since Apply overwrites the values they come from.
 */
#include "app/home/lounge/QueltLoungeToggle.h"

#include "app/home/lounge/QueltLoungeProps.h"
#include "app/home/lounge/QueltLoungeUI.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/scene/Clock.h"

using Quelt::UI::ColorRole;
using Quelt::UI::QueltLoc;
using UI = QueltLoungeUI;

void QueltLoungeToggle::OnStart() {
  for (const Ref<Light>& light : lights) {
    // A flicker overwrites its lamp's intensity, so its own value is the one to keep. A missing
    // light still adds a 0, which keeps both lists in step.
    const auto* flicker = light ? light->node().Get<QueltLoungeFlicker>() : nullptr;
    lightLevels_.push_back(flicker ? flicker->intensity : light ? light->intensity : 0);
  }
  for (const Ref<SoundSource>& sound : sounds)
    soundLevels_.push_back(sound && sound->volume > 0 ? sound->volume : 0.5f);
  BuildPlaque();
  // Set returns early when nothing changes, so the state begins as the opposite.
  on_ = !startOn;
  Set(startOn, true);
  QueltLoc::Changed().Listen(this, &QueltLoungeToggle::Relabel);
}

void QueltLoungeToggle::BuildPlaque() {
  Node& plaque = UI::WorldCanvas(node(), "Plaque", {300, 120}, 110).node();
  UI::Panel(plaque, "Rim", {300, 120}, {}, UI::Brass);
  UI::Panel(plaque, "Face", {288, 108}, {}, UI::Of(ColorRole::Surface));
  title_ = UI::Text(plaque, "Title", QueltLoc::Get(labelKey), 30, UI::Of(ColorRole::TextSecondary), {270, 40}, {0, 30});
  Button& knob = UI::Pill(plaque, "Switch", "", {200, 52}, {0, -22}, {this, &QueltLoungeToggle::Press});
  state_ = Ref<Label>(knob.node().Child("Label")->Get<Label>());
  dot_ = UI::Panel(knob, "Dot", {18, 18}, {-72, 0}, UI::Of(ColorRole::Accent), UI::Disc());
}

void QueltLoungeToggle::Relabel() {
  if (title_) title_->SetText(QueltLoc::Get(labelKey));
  if (state_) state_->SetText(QueltLoc::Get(on_ ? "lounge.toggle.on" : "lounge.toggle.off"));
}

void QueltLoungeToggle::Set(bool on, bool instant) {
  if (on == std::exchange(on_, on)) return;
  for (const Ref<ParticleRenderer>& sparks : particles) {
    if (sparks) on ? sparks->Play() : sparks->Stop();
  }
  for (const Ref<Node>& object : objects) {
    if (object) object->SetActive(on);
  }
  // Sounds start here, so that the fade in can be heard, but stop in Apply once the fade out is
  // done.
  for (const Ref<SoundSource>& sound : sounds) {
    if (on && sound && !sound->playing()) sound->Play();
  }
  if (instant) {
    level_ = on ? 1 : 0;
    Apply();
  }
  Relabel();
  if (dot_) dot_->SetColor(UI::Of(on ? ColorRole::Accent : ColorRole::Border));
}

void QueltLoungeToggle::OnFrame() {
  const float goal = on_ ? 1 : 0;
  if (level_ == goal) return;
  const float step = Clock::Delta() / FadeSeconds;
  // A frame of 0.06 seconds moves the level by 0.1. The clamp stops it at the goal, and a press in
  // mid-fade turns it round from where it is.
  level_ += std::clamp(goal - level_, -step, step);
  Apply();
}

void QueltLoungeToggle::Apply() {
  const bool any = level_ > 0.001f;
  for (size_t i = 0; i < std::min(lights.size(), lightLevels_.size()); ++i) {
    Light* light = lights[i].Get();
    if (!light) continue;
    light->SetEnabled(any);
    auto* flicker = light->node().Get<QueltLoungeFlicker>();
    (flicker ? flicker->intensity : light->intensity) = level_ * lightLevels_[i];
  }
  for (size_t i = 0; i < std::min(sounds.size(), soundLevels_.size()); ++i) {
    SoundSource* sound = sounds[i].Get();
    if (!sound) continue;
    sound->volume = level_ * soundLevels_[i];
    if (!any && sound->playing()) sound->Stop();
  }
}
