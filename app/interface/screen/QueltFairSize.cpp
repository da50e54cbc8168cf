#include "app/interface/screen/QueltFairSize.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::UI {

void QueltFairSize::OnResized() {
  constexpr Vector2 Design{1920, 1080};
  auto* canvas = node().Get<Canvas>();
  if (!canvas || DeviceManager::IsHeadset() || DeviceManager::IsMobile()) return;
  const Vector2 pixels = canvas->PixelSize();
  const float room = std::sqrt(std::min(pixels.x / Design.x, pixels.y / Design.y));
  QueltUiScale::SetBaseReference(*canvas, Design * std::clamp(room, 1.0f, Largest));
}

}  // namespace Quelt::UI
