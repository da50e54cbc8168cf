#include "app/people/avatars/OwnBodyFade.h"

#include "engine/render/Material.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

namespace {
constexpr float SeenThrough = 0.25f;  // one of four samples: a calm picture
}

void OwnBodyFade::At(Node& player, float distance) {
  constexpr float Near = 1.4f, Far = 1.5f, Seconds = 0.25f;  // from there, one's head takes a quarter of the height
  auto* fade = player.Get<OwnBodyFade>();
  if (!fade && distance >= Near) return;
  if (!fade) fade = &player.Add<OwnBodyFade>();
  fade->away_ = distance < (fade->away_ ? Far : Near);
  const float before = fade->seen_;
  const float goal = fade->away_ ? 0 : Clock::RealTime() < fade->thinUntil_ ? SeenThrough : 1;
  const float step = Clock::RealDelta() / Seconds;
  fade->seen_ = std::clamp(goal, before - step, before + step);
  constexpr int LooksEvery = 8;  // frames: who stands still and thin may have put on something else
  if (fade->seen_ == SeenThrough && before == SeenThrough && Clock::Frame() % LooksEvery != 0) return;
  if (fade->seen_ < 1) return fade->Fade(fade->seen_);
  if (before < 1) fade->Restore();
}

void OwnBodyFade::Undo(Node& player) {
  auto* fade = player.Get<OwnBodyFade>();
  if (!fade) return;
  fade->seen_ = 1;
  fade->thinUntil_ = 0;
  fade->away_ = false;
  fade->Restore();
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
  const auto* fade = player.Get<OwnBodyFade>();
  return fade && (fade->away_ || fade->seen_ < SeenThrough);
}

void OwnBodyFade::Fade(float seen) {
  static const uint32_t own = Layers::Mask({"LocalAvatarBody", "LocalAvatarHead"});
  std::erase_if(*faded_, [](const Faded& one) { return !one.renderer || one.renderer->materials != one.now; });
  for (Renderer* renderer : node().AllBelow<Renderer>()) {
    if (!(own >> renderer->node().layer & 1)) continue;
    auto found = std::ranges::find(*faded_, renderer, [](const Faded& one) { return one.renderer.Get(); });
    if (found == faded_->end()) {
      Faded& made = faded_->emplace_back(*renderer, renderer->materials);
      for (Own<Material>& material : renderer->materials) {
        if (!material) continue;
        if (!material->Has("_Fade")) made.hidden.emplace(*renderer);
        material = material->Copy();
        material->SetKeyword("_FADING", true);
        copies_.push_back(material);
      }
      made.now = renderer->materials;
      found = faded_->end() - 1;
    }
    for (const Own<Material>& material : found->now) {
      if (material) material->Set("_Fade", seen);
    }
  }
}

// Other effects, such as that of arriving, may have taken a copy for the body's own look and put it back later.
void OwnBodyFade::Restore() {
  for (const Own<Material>& copy : std::exchange(copies_, {})) copy->SetKeyword("_FADING", false);
  for (const Faded& one : std::exchange(*faded_, {})) {
    if (one.renderer && one.renderer->materials == one.now) one.renderer->materials = one.before;
  }
}
