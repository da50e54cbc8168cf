#include "app/interface/cards/QueltThumbFill.h"

namespace Quelt::UI {

void QueltThumbFill::OnEnable() {
  image_ = Ref<Image>(node().Get<Image>());
  node().Need<AspectFitter>().SetMode(AspectFitter::Cover);
  if (image_) image_->SetKeepsAspect(false);
  Fit();
}

void QueltThumbFill::OnLateFrame() {
  if (image_ && image_->sprite() != seen_) Fit();
}

void QueltThumbFill::Fit() {
  seen_ = image_ ? image_->sprite() : nullptr;
  Vector2 size = seen_ ? seen_->size() : Vector2{1, 1};
  node().Need<AspectFitter>().SetAspect(std::clamp(size.x / std::max(size.y, 1.0f), 0.2f, 5.0f));
}

}  // namespace Quelt::UI
