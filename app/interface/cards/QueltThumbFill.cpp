#include "app/interface/cards/QueltThumbFill.h"

namespace Quelt::UI {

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
  node().Need<AspectFitter>().SetAspect(std::clamp(size.x / std::max(size.y, 1.0f), 0.2f, 5.0f));
}

}  // namespace Quelt::UI
