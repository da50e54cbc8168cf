/*
 * Draws a room with a wall and a floor pixel by pixel and lays it on plates of different sizes.
 * `Paint` looks for a picture with the wanted share of floor in `stages`, draws it on first use,
 * and shows it sliced, so that the corners keep their shape while the middle stretches. Heights
 * are shares of the picture, counted from its lower edge.
 */
#include "app/interface/panels/LitStage.h"

#include <map>

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "base/PerRun.h"
#include "engine/device/Texture.h"
#include "engine/files/Pixels.h"

namespace Quelt::Creator {

namespace {

constexpr int Size = 320, Corner = 32;  // pixels
constexpr float Skirting = 0.018f;      // of the height
constexpr Color Wall{0.925f, 0.882f, 0.816f, 1}, Oak{0.800f, 0.647f, 0.459f, 1}, Board{0.969f, 0.945f, 0.902f, 1};

// What the light of a window adds at a place: a slanted patch with soft edges.
float Daylight(float x, float y) {
  // Adding part of y slants the patch: its full light lies between 0.30 and 0.58, which is x from
  // 0.12 to 0.40 at y = 0.4, and further right lower down.
  const float across = x + 0.45f * y;  // the sun stands high at the left
  return SmoothStep(0.16f, 0.30f, across) * (1 - SmoothStep(0.58f, 0.76f, across));
}

Color ColourAt(float x, float y, float floor) {
  // Three planks share the floor. The outer 3% on both sides of each are darker and form the
  // joints, a little over one pixel wide for a floor of 0.2.
  const float plank = std::abs(std::fmod(y / floor * 3.0f, 1.0f) - 0.5f) > 0.47f ? 0.94f : 1;
  const Color ground = y < floor ? Oak : y < floor + Skirting ? Board : Wall;
  // The floor brightens from 0.92 at the front to 1.06 at the wall.
  const float near = y < floor ? (0.92f + 0.14f * y / floor) * plank : 1;
  const float light = near * (1.03f - 0.12f * x + 0.09f * Daylight(x, y));
  return {std::min(ground.r * light, 1.0f), std::min(ground.g * light, 1.0f), std::min(ground.b * light, 1.0f), 1};
}

// Spreads the rounding of soft light over neighbouring pixels: else the wall shows a stripe for each step of a colour.
float Grain(int x, int y) {
  const auto part = [](float of) { return of - std::floor(of); };
  // The result is at least 0 and below 1, and depends on the place alone, so a picture comes out
  // the same each time.
  return part(52.9829189f * part(0.06711056f * static_cast<float>(x) + 0.00583715f * static_cast<float>(y)));
}

// How much of a pixel lies within the round corners.
float Inside(float x, float y) {
  const auto beyond = [](float at) { return std::max({Corner - at, at - (Size - Corner), 0.0f}); };
  // Along the straight edges and in the middle the distance is 0, or too small to matter. The
  // added half pixel gives the arc a soft edge one pixel wide.
  return Clamp01(Corner + 0.5f - std::hypot(beyond(x), beyond(y)));
}

Own<Sprite> Draw(float floor) {
  Pixels picture(Size, Size);
  for (int y = 0; y < Size; ++y) {
    for (int x = 0; x < Size; ++x) {
      const float atX = static_cast<float>(x) + 0.5f, atY = static_cast<float>(y) + 0.5f;
      const Color colour = ColourAt(atX / Size, atY / Size, floor);
      uint8_t* pixel = picture.At(x, y);
      // The cast cuts off the fraction after the grain is added: 100.3 becomes 101 where the grain
      // is 0.7 or more, and 100 elsewhere. All three colours share one grain, so it doesn't tint
      // the wall.
      for (float part : {colour.r, colour.g, colour.b})
        *pixel++ = static_cast<uint8_t>(std::min(part * 255 + Grain(x, y), 255.0f));
      *pixel = static_cast<uint8_t>(std::lround(Inside(atX, atY) * 255));
    }
  }
  constexpr float Border = Corner;
  return ::Make<Sprite>(::Make<Texture>(std::move(picture)), Sprite::Borders{Border, Border, Border, Border});
}

PerRun<std::map<float, Own<Sprite>>> stages;  // by their floor

}  // namespace

void LitStage::Paint(Image& plate, float radius, float floor) {
  Own<Sprite>& stage = (*stages)[floor];
  if (!stage) stage = Draw(floor);
  // The picture brings its own colours, so the themed one is switched off and the tint set to
  // white.
  if (auto* themed = plate.node().Get<UI::QueltThemedImage>()) themed->SetEnabled(false);
  // Scales the corners of 32 pixels to the wanted radius: for 12 this is about 2.67. A radius
  // below 1 counts as 1, which avoids dividing by zero.
  plate.SetSprite(stage).SetMode(Image::Mode::Sliced).SetMultiplier(Corner / std::max(radius, 1.0f));
  plate.SetColor({1, 1, 1, 1});
}

// The corners aren't stretched with what lies between them.
float LitStage::FloorFor(float high, float plate, float radius) {
  // Undoes the stretching of the middle. For 60 on a plate of 200 with radius 12, this is 48 /
  // 176, about 0.27, which lands at pixel 102 of the picture; less the skirting board of nearly 6,
  // the floor is 96 / 320 = 0.3.
  const float between = Clamp01((high - radius) / std::max(plate - 2 * radius, 1.0f));
  // Whole pixels also keep the number of different floors small, and with it the number of
  // pictures in `stages`.
  return std::round(Corner + between * (Size - 2 * Corner) - Skirting * Size) / Size;
}

void LitStage::Under(Node& place, float floor) {
  Image& room = UI::QueltUIFactory::Panel(place, "Room", UI::ColorRole::SurfaceSunken, 0);
  room.pointerTarget = false;
  // The room takes no place in the layout, and as the first child it lies behind what is there
  // already.
  UI::QueltUIFactory::Size(room).SetIgnored(true);
  UI::QueltUIFactory::Stretch(room.box());
  room.node().SetIndex(0);
  Paint(room, 1, floor);
}

Image& LitStage::Sign(Node& parent, std::string_view icon, float size) {
  Image& plate = UI::QueltUIFactory::Panel(parent, "Plate", UI::ColorRole::SurfaceRaised, size / 3);
  plate.pointerTarget = false;
  UI::QueltUIFactory::Size(plate, size, size, 0, 0);
  Paint(plate, size * 0.3f);
  Image& picture = UI::QueltIconSprites::Make(plate, "Icon", icon, size * 0.47f, Ink);
  picture.pointerTarget = false;
  picture.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  return picture;
}

}  // namespace Quelt::Creator
