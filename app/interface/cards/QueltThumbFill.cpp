/*
 * Hands the proportions of an image's sprite to an AspectFitter that covers the frame, again
 * whenever the image reports a new picture. Show loads a picture and adds an image that does this.
 */
#include "app/interface/cards/QueltThumbFill.h"

#include "engine/bundles/Resources.h"
#include "engine/device/Texture.h"

namespace Quelt::UI {

Task<> QueltThumbFill::Show(Ref<Node> frame, std::string path) {
  const Own<Texture> found = co_await Resources::Load<Texture>(std::move(path));
  // The frame may have gone while the picture was loading.
  if (!found || !frame) co_return;
  Image& shown = frame->AddChild("Shown").Add<Image>();
  shown.SetSprite(Make<Sprite>(found));
  shown.pointerTarget = false;
  shown.node().SetIndex(0);
  shown.node().Add<QueltThumbFill>();
}

void QueltThumbFill::OnEnable() {
  node().Need<AspectFitter>().SetMode(AspectFitter::Cover);
  if (auto* image = node().Get<Image>()) {
    image->SetKeepsAspect(false);
    image->pictured.Listen(this, &QueltThumbFill::Fit);
  }
  Fit();
}

void QueltThumbFill::Fit() {
  auto* image = node().Get<Image>();
  Vector2 size = image && image->sprite() ? image->sprite()->size() : Vector2{1, 1};
  // 1600 by 900 gives about 1.78. Without a sprite it is 1, and a strip of 1000 by 10 is held at
  // 5, so that it isn't blown up without end.
  node().Need<AspectFitter>().SetAspect(std::clamp(size.x / std::max(size.y, 1.0f), 0.2f, 5.0f));
}

}  // namespace Quelt::UI
