#include "app/interface/screen/QueltFingerSize.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::UI {

void QueltFingerSize::On(Canvas& canvas) { canvas.node().Need<QueltFingerSize>(); }

void QueltFingerSize::OnResized() {
  constexpr float OnPhones = 0.1f, OnTablets = 0.045f;  // of the height that their screens usually have
  auto* canvas = node().Get<Canvas>();
  if (!canvas || canvas->kind() == Canvas::Kind::World || !DeviceManager::IsMobile()) return;
  canvas->SetFinger(canvas->PixelSize().y * (QueltPhoneSize::IsPhone() ? OnPhones : OnTablets) / canvas->Scale());
}

}  // namespace Quelt::UI
