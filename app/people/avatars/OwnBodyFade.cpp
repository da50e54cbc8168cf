#include "app/people/avatars/OwnBodyFade.h"

#include "app/people/avatars/QueltBlobShadow.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

void OwnBodyFade::At(Node& player, const Camera& view, float distance) {
  constexpr float Near = 1.4f, Far = 1.5f, Seconds = 0.4f,
                  Half = 0.5f;  // from there, one's head takes a quarter of the height
  auto* fade = player.Get<OwnBodyFade>();
  if (!fade && distance >= Near) return;
  if (!fade) fade = &player.Add<OwnBodyFade>();
  fade->away_ = distance < (fade->away_ ? Far : Near);
  const float before = fade->seen_;
  const float goal = fade->away_ ? 0 : Clock::RealTime() < fade->thinUntil_ ? Half : 1;
  const float step = Clock::RealDelta() / Seconds;
  fade->seen_ = std::clamp(goal, before - step, before + step);
  if (fade->seen_ == 1) return fade->glass_->reset();
  fade->Dress(view);
}

void OwnBodyFade::Undo(Node& player) {
  auto* fade = player.Get<OwnBodyFade>();
  if (!fade) return;
  fade->seen_ = 1;
  fade->thinUntil_ = 0;
  fade->away_ = false;
  fade->glass_->reset();
}

void OwnBodyFade::SeeThrough(Node& player) {
  constexpr double Stays = 0.8;  // seconds: it doesn't flicker while one sways
  player.Need<OwnBodyFade>().thinUntil_ = Clock::RealTime() + Stays;
}

bool OwnBodyFade::Thin(const Node& player) {
  const auto* fade = player.Get<OwnBodyFade>();
  return fade && fade->seen_ < 1;
}

bool OwnBodyFade::Fades(const Node& player) {
  constexpr float Hardly = 0.1f;
  const auto* fade = player.Get<OwnBodyFade>();
  return fade && (fade->away_ || fade->seen_ < Hardly);
}

void OwnBodyFade::Dress(const Camera& view) {
  static const uint32_t own = Layers::Mask({"LocalAvatarBody", "LocalAvatarHead"});
  constexpr int LooksEvery = 8;  // frames: one may have put on something else
  constexpr float Hips = 0.9f;   // metres
  constexpr float Veil = 0.15f;  // less of a body isn't seen as one, but as a grey spot on the wall
  const bool isNew = !*glass_;
  if (isNew) glass_->emplace();
  Glass& glass = **glass_;
  glass.view = &view;
  glass.seen = Clamp01((seen_ - Veil) / (1 - Veil));
  glass.middle = node().position() + Up * Hips;
  if (!isNew && Clock::Frame() % LooksEvery != 0) return;
  glass.Clear();
  for (Renderer* part : node().AllBelow<Renderer>()) {
    if (own >> part->node().layer & 1 || (away_ && part->node().Above<QueltBlobShadow>())) glass.Add(*part);
  }
}
