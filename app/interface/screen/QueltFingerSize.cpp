/*
 * Turns millimetres under a finger into canvas units, from the share of the screen's height that 7
 * mm usually take. The component passes that distance to its canvas on enabling and at each
 * resize; off mobile devices it passes 0.
 */
#include "app/interface/screen/QueltFingerSize.h"

#include <algorithm>

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::UI {

namespace {
constexpr float Finger = 7;  // millimetres
}

void QueltFingerSize::On(Canvas& canvas) { canvas.node().Need<QueltFingerSize>(); }

float QueltFingerSize::Share() {
  constexpr float OnPhones = 0.1f, OnTablets = 0.0455f;  // of the height that their screens usually have
  return QueltPhoneSize::IsPhone() ? OnPhones : QueltPhoneSize::IsTablet() ? OnTablets : 0;
}

float QueltFingerSize::Millimetres(const Node& on, float count) {
  const Canvas* canvas = Canvas::Of(on);
  if (!canvas || canvas->Root().kind() == Canvas::Kind::World || !DeviceManager::IsMobile()) return 0;
  // Share covers 7 mm, hence the division by Finger. On a phone 1080 pixels high, at a canvas
  // scale of 1.5, 7 mm are 108 pixels or 72 units.
  return canvas->Root().PixelSize().y * Share() / canvas->Scale() * count / Finger;
}

float QueltFingerSize::Apart(const Node& on, float usual) { return std::max(usual, Millimetres(on, Finger)); }

void QueltFingerSize::OnResized() {
  if (auto* canvas = node().Get<Canvas>()) canvas->SetFinger(Apart(node(), 0), QueltPhoneSize::IsTablet());
}

}  // namespace Quelt::UI
