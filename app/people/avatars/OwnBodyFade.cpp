#include "app/people/avatars/OwnBodyFade.h"

#include "app/interface/notices/BehindWindows.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

void OwnBodyFade::At(Node& player, Camera& view, float distance) {
  constexpr float Near = 1.4f, Far = 1.5f;
  auto& fade = player.Need<OwnBodyFade>();
  fade.view_ = view;
  fade.isNear_ = distance < (fade.isNear_ ? Far : Near);
}

void OwnBodyFade::Undo(Node& player) {
  auto* fade = player.Get<OwnBodyFade>();
  if (!fade) return;
  fade->seen_ = fade->top_ = 1;
  fade->legs_ = 0;
  fade->thinUntil_ = fade->allThinUntil_ = 0;
  fade->isNear_ = false;
  fade->glass_->reset();
}

void OwnBodyFade::SeeThrough(Node& player, Part part) {
  constexpr double Stays = 0.8;  // seconds: it doesn't flicker while one sways
  auto& fade = player.Need<OwnBodyFade>();
  fade.thinUntil_ = Clock::RealTime() + Stays;
  if (part == Part::All) fade.allThinUntil_ = fade.thinUntil_;
}

bool OwnBodyFade::Thin(const Node& player) {
  const auto* fade = player.Get<OwnBodyFade>();
  return fade && (fade->seen_ < 1 || fade->top_ < 1);
}

bool OwnBodyFade::Fades(const Node& player) {
  constexpr float Hardly = 0.1f;
  const auto* fade = player.Get<OwnBodyFade>();
  return fade && (fade->IsAway() || fade->seen_ < Hardly);
}

bool OwnBodyFade::IsAway() const { return isNear_ || (view_ && Quelt::UI::BehindWindows::IsOpen()); }

void OwnBodyFade::OnLateFrame() {
  constexpr float Seconds = 0.4f, Hair = 0.2f;
  if (!view_) return;
  const float step = Clock::RealDelta() / Seconds;
  const auto towards = [step](float now, float goal) { return std::clamp(goal, now - step, now + step); };
  seen_ = towards(seen_, IsAway() ? 0 : 1);
  top_ = towards(top_, Clock::RealTime() < thinUntil_ ? Hair : 1);
  legs_ = towards(legs_, Clock::RealTime() < allThinUntil_ ? 1 : 0);
  if (seen_ == 1 && top_ == 1) return glass_->reset();
  Dress();
}

void OwnBodyFade::Dress() {
  static const uint32_t own = Layers::Mask({"LocalAvatarBody", "LocalAvatarHead"});
  constexpr int LooksEvery = 8;                // frames: one may have put on something else
  constexpr float Hips = 0.9f, Ankles = 0.1f;  // metres
  constexpr float Veil = 0.15f;                // less of a body isn't seen as one, but as a grey spot on the wall
  const bool isNew = !*glass_;
  if (isNew) glass_->emplace();
  Glass& glass = **glass_;
  glass.view = view_.Get();
  glass.seen = Clamp01((seen_ - Veil) / (1 - Veil));
  glass.middle = node().position() + Up * Hips;
  if (const Node* head = QueltHumanoid::HeadTop(node().Get<Animator>())) {
    const float feet = node().position().y;
    glass.top = {top_, feet - legs_ * Ankles, std::lerp(head->position().y, feet + Ankles, legs_)};
  }
  if (!isNew && Clock::Frame() % LooksEvery != 0) return;
  glass.Clear();
  for (Renderer* part : node().AllBelow<Renderer>()) {
    if (own >> part->node().layer & 1 || (IsAway() && part->node().Above<QueltBlobShadow>())) glass.Add(*part);
  }
}
