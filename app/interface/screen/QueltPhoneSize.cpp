/*
 * Enlarges windows and menus on mobile devices by giving their canvas a smaller reference size,
 * limited by the room that the card needs. The shape of the screen decides between phone and
 * tablet, and with it the growth and the least size of letters. Sizes pass through QueltUiScale,
 * so the user's factor comes on top of the growth.
 */
#include "app/interface/screen/QueltPhoneSize.h"

#include <algorithm>
#include <cmath>

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/HeadsetLetters.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

void QueltPhoneSize::On(Canvas& canvas, Vector2 card) {
  canvas.node().Add<QueltPhoneSize>([&](QueltPhoneSize& size) { size.card = card; });
  QueltFingerSize::On(canvas);
}

namespace {
constexpr float Tablet = 1.6f;  // its width for its height, at most

float Shape() {
  const Vector2 screen = Screen::Size();
  return screen.x / std::max(screen.y, 1.0f);
}
}  // namespace

float QueltPhoneSize::Growth() {
  // A screen of 2400x1080 has the shape 2.22, which over 1.6 is 1.39 and is cut to 1.3. One of 4:3
  // gives 0.83 and is raised to 1.15.
  return DeviceManager::IsMobile() ? std::clamp(Shape() / Tablet, OnTablets, Largest) : 1;
}

bool QueltPhoneSize::IsPhone() { return DeviceManager::IsMobile() && Shape() > Tablet; }
bool QueltPhoneSize::IsTablet() { return DeviceManager::IsMobile() && !IsPhone(); }

float QueltPhoneSize::Letters(float size, float growth) {
  constexpr float InUnits = 21;  // where the interface has the size that phones and headsets begin with
  static_assert(InUnits >= HeadsetLetters::Least);
  // The least size is divided by the growth because the plate multiplies it again: at 1.3 about
  // 16.2 units are enough to appear as 21.
  return IsPhone() || DeviceManager::IsHeadset() ? std::max(size, InUnits / growth) : size;
}

float QueltPhoneSize::ShareOfLetters(const Node& on) {
  constexpr float Enough = 1.1f;
  // On a plate drawn 1.3 times larger this gives 0.85, so its letters end up 1.1 times larger. Up
  // to 1.1 they grow in full.
  return IsPhone() ? std::min(Enough / OfPlates(on), 1.0f) : 1;
}

float QueltPhoneSize::OfPlates(const Node& on) {
  const Canvas* canvas = Canvas::Of(on);
  if (!canvas) return 1;
  const Node& root = canvas->Root().node();
  // The sticks' canvas doesn't follow the size of the interface: what lies there is so much smaller from the start.
  const bool follows = std::ranges::find(QueltUiScale::Untouched, root.name) == QueltUiScale::Untouched.end();
  float growth = follows ? 1 : 1 / QueltUiScale::Factor();
  // Scales multiply from the node up to the root, whose own scale is left out because it belongs
  // to the canvas.
  for (const Node* at = &on; at && at != &root; at = at->parent()) growth *= at->localScale().x;
  return std::max(growth, 1.0f);
}

Vector2 QueltPhoneSize::UnderThumbs(Vector2 screen) {
  constexpr Vector2 InDesign{374, 322};
  return InDesign * std::min(screen.x / Design.x, screen.y / Design.y);
}

// Uses the reference before the user's factor, so only the growth counts: a base width of 1477
// gives 1.3.
float QueltPhoneSize::Of(const Canvas& canvas) { return Design.x / QueltUiScale::BaseReference(&canvas).x; }

void QueltPhoneSize::SetCard(Vector2 size) {
  card = size;
  OnResized();
}

void QueltPhoneSize::OnResized() {
  constexpr float FromEdges = 32;  // on both sides of a card
  auto* canvas = node().Get<Canvas>();
  if (!canvas || canvas->kind() == Canvas::Kind::World || !DeviceManager::IsMobile()) return;
  const Vector2 pixels = canvas->PixelSize();
  // Pixels in a unit if nothing were enlarged, by the same square root that Canvas::Scaling::Match
  // uses, times the user's factor.
  const float scale = std::sqrt(pixels.x / Design.x * pixels.y / Design.y) * QueltUiScale::Factor();
  if (scale <= 0) return;
  float larger = Growth();
  if (card.x > 0) larger = std::min(larger, pixels.x / scale / (card.x + FromEdges));
  // On 2400x1080 at factor 1.3 the scale is 1.45 and the screen 743 units high. A card of 600
  // needs 632 with its edges, so the growth stops at 1.18 instead of 1.3.
  if (card.y > 0) larger = std::min(larger, pixels.y / scale / (card.y + FromEdges));
  // A card too large for the screen doesn't shrink the canvas: the reference never exceeds the
  // design.
  QueltUiScale::SetBaseReference(*canvas, Design / std::max(larger, 1.0f));
}

}  // namespace Quelt::UI
