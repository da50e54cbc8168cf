/*
 * Draws a glass of liquid from flat rounded images and recolours it on demand. Add builds the
 * images once, nested so that the liquid moves with the glass and the surface with the liquid, and
 * keeps the two that change. Show then alters just their colours and the liquid's height.
 */
#include "app/lab/studio/GlassPicture.h"

#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/LitStage.h"

namespace Quelt::Interactables {

using Factory = UI::QueltUIFactory;

namespace {

// With a height of 100 the glass is 56 wide and 74 high and stands 10 above the lower edge.
constexpr float Stands = 0.1f, Wide = 0.56f, High = 0.74f;  // shares of the picture's height
constexpr float Full = 0.68f;                               // of the glass
constexpr float Corner = 10, Wall = 4, SurfaceHeight = 6;

Image& Part(Node& parent, const char* name, const Own<Sprite>& shape, Color colour) {
  Image& image = Factory::Rect(parent, name).node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  image.SetSprite(shape).SetMode(Image::Mode::Sliced).SetColor(colour);
  return image;
}

}  // namespace

GlassPicture& GlassPicture::Add(Node& parent, float height) {
  Image& stage = Factory::Panel(parent, "Glass", UI::ColorRole::SurfaceSunken, 12);
  stage.pointerTarget = false;
  Creator::LitStage::Paint(stage);
  Factory::Size(stage, -1, height, 1);
  const Vector2 size = Vector2{Wide, High} * height;
  Image& shade = Part(stage.node(), "Shade", UI::QueltSprites::Rounded(12), {0.2f, 0.12f, 0.05f, 0.16f});
  shade.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0.5f}).SetSize({size.x * 1.3f, 10});
  shade.box().SetAnchoredPosition({size.x * 0.12f, Stands * height + 1});
  Image& glass = Part(stage.node(), "Walls", UI::QueltSprites::Rounded(static_cast<int>(Corner)), {1, 1, 1, 0.35f});
  glass.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize(size).SetAnchoredPosition({0, Stands * height});
  // The corner is rounded by 8 instead of 10, since the liquid lies inside the wall.
  Image& liquid = Part(glass.node(), "Liquid", UI::QueltSprites::Rounded(static_cast<int>(Corner - Wall / 2)), {});
  liquid.box().SetAnchors({0, 0}, {1, Full}).SetOffsetMin({Wall, Wall}).SetOffsetMax({-Wall, 0});
  Image& surface = Part(liquid.node(), "Surface", UI::QueltSprites::Rounded(3), {});
  // Anchored to the liquid's upper edge, so it follows when Show lowers the liquid to a heap.
  surface.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({0, SurfaceHeight}).SetAnchoredPosition({});
  Image& shine = Part(glass.node(), "Shine", UI::QueltSprites::Rounded(3), {1, 1, 1, 0.55f});
  shine.box().SetAnchors({0, 0.14f}, {0, 0.86f}).SetOffsetMin({Wall + 7, 0}).SetOffsetMax({Wall + 13, 0});
  return stage.node().Add<GlassPicture>([&](GlassPicture& made) {
    made.liquid_ = liquid;
    made.surface_ = surface;
  });
}

// The alpha of a liquid is squeezed into the range from 0.35 to 1: 0 becomes 0.35 and 0.5 becomes
// 0.675. A solid is opaque whatever alpha it is given, and reaches up to 0.2 of the glass instead
// of 0.68.
void GlassPicture::Show(Color colour, bool solid) {
  constexpr float Least = 0.35f, Heap = 0.2f;  // even water is seen
  colour.a = solid ? 1 : Least + (1 - Least) * colour.a;
  liquid_->SetColor(colour);
  liquid_->box().SetAnchors({0, 0}, {1, solid ? Heap : Full});
  surface_->SetColor(Lerp(colour, {1, 1, 1, 1}, 0.4f));
}

}  // namespace Quelt::Interactables
