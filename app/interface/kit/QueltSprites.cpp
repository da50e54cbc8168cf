/*
 * Makes the basic widget shapes on demand and keeps them for reuse. Each public shape method
 * limits its sizes, builds a name from them and hands both to Kept, which looks the name up in the
 * cache. The name is therefore the identity of a shape: whatever changes the drawing must also
 * change the name, or two shapes would share one sprite.
 */
#include "app/interface/kit/QueltSprites.h"

#include <algorithm>
#include <map>

#include "base/PerRun.h"

namespace Quelt::UI {

namespace {

PerRun<std::map<std::string, Own<Sprite>>> cache;

// Makes the sprite if the slot is empty or its sprite has ended. The reference stays valid as the
// cache grows, because a std::map does not move its entries.
const Own<Sprite>& Kept(const std::string& name, const ShapeOf& shape, Vector2 size, const Sprite::Borders& borders) {
  Own<Sprite>& sprite = (*cache)[name];
  if (!sprite || sprite->Ended()) {
    sprite = Make<Sprite>(shape, size, borders);
    sprite->name = name;
  }
  return sprite;
}

std::string Numbered(std::string name, std::initializer_list<int> numbers) {
  // Compares addresses to find the first number, so the loop must go by reference. {12, 1} gives
  // "12_1" after the name.
  for (const int& number : numbers) name += (&number == numbers.begin() ? "" : "_") + std::to_string(number);
  return name;
}

// Shadow and ShadowName both limit their numbers here, so name and drawing agree: (100, 0, 60, 80)
// becomes 64, 1, 48, 64.
struct Spread {
  int radius, side, top, bottom;
  Spread(int radius, int side, int top, int bottom)
      : radius(std::clamp(radius, 0, 64)),
        side(std::clamp(side, 1, 48)),
        top(std::clamp(top, 1, 48)),
        bottom(std::clamp(bottom, 1, 64)) {}
};

}  // namespace

std::string QueltSprites::RoundedName(int radius) { return Numbered("QueltRounded", {std::clamp(radius, 0, 64)}); }
std::string QueltSprites::OutlineName(int radius, int thickness) {
  // The radius is limited first, since std::clamp needs an upper bound for the thickness that is
  // at least 1.
  radius = std::clamp(radius, 1, 64);
  return Numbered("QueltRoundedOutline", {radius, std::clamp(thickness, 1, radius)});
}
std::string QueltSprites::CircleName(int diameter) { return Numbered("QueltCircle", {diameter}); }
std::string QueltSprites::SoftCircleName(int diameter) { return Numbered("QueltSoftCircle", {diameter}); }
std::string QueltSprites::ShadowName(int radius, int side, int top, int bottom) {
  Spread spread(radius, side, top, bottom);
  return Numbered("QueltShadow", {spread.radius, spread.side, spread.top, spread.bottom});
}

const Own<Sprite>& QueltSprites::Rounded(int radius) {
  // Two units stay between the corners to be stretched: radius 10 gives a size of 22 with borders
  // of 10. Radius 0 still gets a size of 4.
  auto r = static_cast<float>(std::clamp(radius, 0, 64)), size = std::max(2 * r + 2, 4.0f);
  return Kept(RoundedName(radius), {ShapeOf::Filled, r}, {size, size}, {r, r, r, r});
}

const Own<Sprite>& QueltSprites::RoundedOutline(int radius, int thickness) {
  radius = std::clamp(radius, 1, 64);
  auto r = static_cast<float>(radius), size = std::max(2 * r + 2, 4.0f);
  ShapeOf shape{ShapeOf::Outline, r, static_cast<float>(std::clamp(thickness, 1, radius))};
  return Kept(OutlineName(radius, thickness), shape, {size, size}, {r, r, r, r});
}

const Own<Sprite>& QueltSprites::Circle(int diameter) {
  // The name keeps the diameter asked for, while the drawing is at least 4 wide. There are no
  // borders, as a circle has no straight part to stretch.
  auto size = static_cast<float>(std::max(diameter, 4));
  return Kept(CircleName(diameter), {ShapeOf::Filled, size / 2}, {size, size}, {});
}

const Own<Sprite>& QueltSprites::SoftCircle(int diameter) {
  auto size = static_cast<float>(std::max(diameter, 1));
  return Kept(SoftCircleName(diameter), {ShapeOf::Glow, size / 2}, {size, size}, {});
}

const Own<Sprite>& QueltSprites::Shadow(int radius, int side, int top, int bottom) {
  Spread spread(radius, side, top, bottom);
  auto r = static_cast<float>(spread.radius), core = std::max(r, 1.0f);
  auto beside = static_cast<float>(spread.side), above = static_cast<float>(spread.top),
       below = static_cast<float>(spread.bottom);
  // Radius 10 with 12 beside, 8 above and 16 below gives 46 by 46. The borders take 44 each way,
  // which again leaves two units to stretch.
  Vector2 size{2 * (core + beside) + 2, 2 * core + 2 + above + below};
  return Kept(ShadowName(radius, side, top, bottom), {ShapeOf::Shadow, r, 1, beside, above, below}, size,
              {beside + r, below + r, beside + r, above + r});
}

}  // namespace Quelt::UI
