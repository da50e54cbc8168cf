/*
 * Loads a picture once and shows the part of it that fills the box without distortion, worked out
 * again in OnResized when the picture arrives, the component is enabled or the box changes.
 */
#include "app/interface/cover/QueltBackdrop.h"

#include "app/interface/kit/QueltMotion.h"
#include "engine/bundles/Resources.h"
#include "engine/device/Texture.h"

namespace Quelt::UI {

void QueltBackdrop::Prepare() {
  if (!std::exchange(*asked_, true)) Bring().Forget();
}

Task<> QueltBackdrop::Bring() {
  Own<Texture> picture = co_await Resources::Load<Texture>(path);
  // The component may have ended while the picture was being read.
  if (Ended() || !picture) co_return;
  auto& image = node().Need<TextureImage>();
  image.pointerTarget = false;
  image.SetTexture(picture);
  OnResized();
  Group* group = node().Get<Group>();
  if (group && ActiveAndEnabled()) QueltMotion::FadeIn(group, QueltMotion::Slow());
}

void QueltBackdrop::OnResized() {
  auto* image = node().Get<TextureImage>();
  auto* box = node().Get<Box>();
  if (!image || !image->texture() || !box || box->height() <= 0) return;
  Vector2 size{static_cast<float>(image->texture()->width()), static_cast<float>(image->texture()->height())};
  float wider = (size.x / size.y) / (box->width() / box->height());
  // A 2:1 picture in a square box gives wider 2, across 0.5 and upwards 1; with side 0.5, left is
  // 0.25.
  float across = std::min(1.0f, 1 / wider), upwards = std::min(1.0f, wider);
  float left = (1 - across) * side;
  // With whole 0.2, a left of 0.1 becomes 0.2 if across is 0.8 or less, so that strip is not cut
  // in two.
  if (left < whole) left = 1 - across < whole ? 0 : whole;
  image->SetPart({left, (1 - upwards) / 2, across, upwards});
}

}  // namespace Quelt::UI
