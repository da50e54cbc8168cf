/*
 * Enlarges the reference size of a canvas on windows above 1920x1080, by the square root of the
 * tighter side's ratio. QueltUiScale then divides it by the user's factor, which Unit repeats to
 * predict the result.
 */
#include "app/interface/screen/QueltFairSize.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::UI {

namespace {

Vector2 ReferenceFor(Vector2 pixels) {
  constexpr Vector2 Design{1920, 1080};
  // At 3840x2160 the ratio is 2 and its root 1.41: the reference becomes about 2715x1527, and a
  // unit takes 1.41 pixels at factor 1.
  const float room = std::sqrt(std::min(pixels.x / Design.x, pixels.y / Design.y));
  return Design * std::clamp(room, 1.0f, QueltFairSize::Largest);
}

}  // namespace

float QueltFairSize::Unit(Vector2 pixels) {
  const Vector2 reference = ReferenceFor(pixels) / QueltUiScale::Factor();
  return std::sqrt(pixels.x * pixels.y / (reference.x * reference.y));  // as Canvas::Scaling::Match has it
}

void QueltFairSize::OnResized() {
  auto* canvas = node().Get<Canvas>();
  if (!canvas || DeviceManager::IsHeadset() || DeviceManager::IsMobile()) return;
  QueltUiScale::SetBaseReference(*canvas, ReferenceFor(canvas->PixelSize()));
}

}  // namespace Quelt::UI
