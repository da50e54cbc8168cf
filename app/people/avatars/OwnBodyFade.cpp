#include "app/people/avatars/OwnBodyFade.h"

#include "app/interface/notices/BehindWindows.h"
#include "app/people/avatars/QueltBlobShadow.h"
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
  fade->seen_ = 1;
  fade->thinUntil_ = 0;
  fade->isNear_ = false;
  fade->glass_->reset();
}

void OwnBodyFade::Carry(Node& player, Node& thing) { player.Need<OwnBodyFade>().carried_ = thing; }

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
  return fade && (fade->IsAway() || fade->seen_ < Hardly);
}

bool OwnBodyFade::IsAway() const { return isNear_ || (view_ && Quelt::UI::BehindWindows::IsOpen()); }

void OwnBodyFade::OnLateFrame() {
  constexpr float Seconds = 0.4f, Through = 0.25f;  // from whole to gone; so much is left where one sees through it
  if (!view_) return;
  const float step = Clock::RealDelta() / Seconds;
  const float goal = IsAway() ? 0 : Clock::RealTime() < thinUntil_ ? Through : 1;
  seen_ = std::clamp(goal, seen_ - step, seen_ + step);
  if (seen_ == 1) return glass_->reset();
  Dress();
}

void OwnBodyFade::Dress() {
  static const uint32_t own = Layers::Mask({"LocalAvatarBody", "LocalAvatarHead"});
  constexpr int LooksEvery = 8;  // frames: one may have put on something else
  constexpr float Head = 1.6f;   // metres: the nearest to a view from above, so that signs right behind it show
  constexpr int OverPages = 6;   // of canvases: what hangs on boards is drawn first, or it would be missing behind it
  const bool isNew = !*glass_;
  if (isNew) glass_->emplace();
  Glass& glass = **glass_;
  glass.view = view_.Get();
  glass.seen = seen_;
  glass.order = OverPages;
  glass.middle = node().position() + Up * Head;
  if (!isNew && Clock::Frame() % LooksEvery != 0) return;
  glass.Clear();
  for (Renderer* part : node().AllBelow<Renderer>()) {
    if (own >> part->node().layer & 1 || (IsAway() && part->node().Above<QueltBlobShadow>())) glass.Add(*part);
  }
  if (!carried_) return;
  for (Renderer* part : carried_->AllBelow<Renderer>()) glass.Add(*part);
}
