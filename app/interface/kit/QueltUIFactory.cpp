/*
 * Builds the nodes that widgets are made of and sets up their layouts. Panel, Outline, Divider,
 * Text and Icon start from Rect and add what they draw. Except for Icon, they also add a themed
 * component that keeps to its role. Column, Row and Size work on a node that is already there and
 * reuse a layout component it has, so calling them again adjusts it.
 */
#include "app/interface/kit/QueltUIFactory.h"

#include "app/interface/kit/LineBetween.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/canvas/BelongsTo.h"
#include "engine/interface/graphics/RunningText.h"

namespace Quelt::UI {

Box& QueltUIFactory::Rect(Node& parent, std::string name) {
  return parent.AddChild(std::move(name)).Add<Box>([](Box& box) { box.SetAnchoredPosition({0, 0}); });
}

Image& QueltUIFactory::Panel(Node& parent, std::string name, ColorRole role, float radius) {
  Node& node = Rect(parent, std::move(name));
  Image& image = node.Add<Image>();
  image.SetSprite(QueltSprites::Rounded(Numbers::RoundToInt(radius))).SetMode(Image::Mode::Sliced);
  // The role is handed over while adding, and Apply isn't called here: the first colouring comes
  // from the component's OnEnable.
  node.Add<QueltThemedImage>([&](QueltThemedImage& themed) { themed.role = role; });
  return image;
}

Image& QueltUIFactory::Outline(Node& parent, std::string name, ColorRole role, float radius, int thickness) {
  Box& box = Rect(parent, std::move(name));
  Stretch(box);
  Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  constexpr float Largest = 64;  // of the drawn shapes; beyond that they are enlarged
  // Radius 128 with thickness 2 gives 2: the sprite is drawn with 64 and 1 and shown at a
  // multiplier of 0.5. Up to a radius of 64 nothing is enlarged.
  const float larger = std::max(radius / Largest, 1.0f);
  const float thick = static_cast<float>(thickness) / larger;
  // A thin line on a large radius may round to 0, as 1 does at radius 500; RoundedOutline raises
  // it to 1.
  image.SetSprite(QueltSprites::RoundedOutline(Numbers::RoundToInt(radius / larger), Numbers::RoundToInt(thick)))
      .SetMode(Image::Mode::Sliced)
      .SetFillsCenter(false)
      .SetMultiplier(1 / larger);
  // Added after the sprite is set: with the Border role, RepairOutline would give an image without
  // one an outline of its own choice.
  box.node().Add<QueltThemedImage>([&](QueltThemedImage& themed) { themed.role = role; });
  return image;
}

// Spans the whole parent, inset by the padding on each side. The upper offsets are negative
// because they count inward from the far corner.
void QueltUIFactory::Stretch(Box& box, float padding) {
  box.SetAnchors({0, 0}, {1, 1})
      .SetPivot({0.5f, 0.5f})
      .SetOffsetMin({padding, padding})
      .SetOffsetMax({-padding, -padding});
}

Image& QueltUIFactory::Divider(Node& parent, std::string name, bool vertical) {
  Node& node = Rect(parent, std::move(name));
  Image& image = node.Add<Image>([](Image& made) { made.pointerTarget = false; });
  node.Add<QueltThemedImage>([](QueltThemedImage& themed) { themed.role = ColorRole::Border; });
  // A plain line, whatever its parent looks like.
  image.SetSprite(QueltSprites::Rounded(0)).SetMode(Image::Mode::Sliced);
  vertical ? Size(node, 1, -1, -1, 1) : Size(node, -1, 1, 1, -1);
  if (vertical)
    node.Add<LineBetween>();
  else
    node.Add<BelongsTo>().side = BelongsTo::Line;
  return image;
}

Label& QueltUIFactory::Text(Node& parent, std::string name, TextRole role, std::string_view key,
                            std::string_view literal, Align align) {
  Node& node = Rect(parent, std::move(name));
  Label& label = node.Add<Label>([](Label& made) { made.pointerTarget = false; });
  label.SetAlign(Across(align), Down(align)).SetText(literal);
  if (role == TextRole::Body || role == TextRole::BodySmall) label.SetLineSpacing(25);  // running text needs air
  // Captions run too, but keep their line spacing. BodyStrong and Label get neither.
  if (role == TextRole::Body || role == TextRole::BodySmall || role == TextRole::Caption) node.Add<RunningText>();
  node.Add<QueltThemedText>([&](QueltThemedText& themed) { themed.role = role; });
  // Comes after the literal, which stays as the text when there is no key.
  if (!key.empty()) LocalizedText::Say(&label, key);
  return label;
}

Label& QueltUIFactory::Icon(Node& parent, std::string name, char32_t glyph, float size, ColorRole role) {
  Node& node = Rect(parent, std::move(name));
  Label& label = node.Add<Label>([](Label& made) { made.pointerTarget = false; });
  std::string text;
  ::Text::Add(text, glyph);
  const QueltTheme* theme = QueltPaper::ThemeAt(parent);
  if (theme && theme->typography.icons) label.SetFont(*theme->typography.icons);
  // Coloured once, with no themed component: after a change of theme the caller has to colour it
  // again.
  if (theme) label.SetColor(theme->Resolve(role));
  label.SetText(text).SetSize(size).SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
  return label;
}

void QueltUIFactory::DragCatcher(Node& viewport) {
  // A clear image gives the pointer something to hit between the items. A graphic that is already
  // there is left as it is.
  if (!viewport.Get<Graphic>()) viewport.Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
}

ColumnLayout& QueltUIFactory::Column(Node& target, float spacing, const Padding& padding, Align align) {
  ColumnLayout& layout = target.Need<ColumnLayout>();
  layout.SetSpacing(spacing).SetPadding(padding).SetAlign(align).SetControl(true, true).SetExpand(true, false);
  return layout;
}

RowLayout& QueltUIFactory::Row(Node& target, float spacing, const Padding& padding, Align align) {
  // Removed at once, so that two layouts don't arrange the same children even for a moment.
  if (auto* column = target.Get<ColumnLayout>()) DestroyNow(*column);  // such as that of a card
  RowLayout& layout = target.Need<RowLayout>();
  layout.SetSpacing(spacing).SetPadding(padding).SetAlign(align).SetControl(true, true).SetExpand(false, false);
  return layout;
}

// A negative number leaves that value as it was, while 0 is set like any other. Size(node, 1, -1,
// -1, 1) fixes the width at 1 and lets the height grow.
LayoutSize& QueltUIFactory::Size(Node& target, float width, float height, float flexibleWidth, float flexibleHeight) {
  LayoutSize& size = target.Need<LayoutSize>();
  if (width >= 0) size.SetMinWidth(width).SetPreferredWidth(width);
  if (height >= 0) size.SetMinHeight(height).SetPreferredHeight(height);
  if (flexibleWidth >= 0) size.SetFlexibleWidth(flexibleWidth);
  if (flexibleHeight >= 0) size.SetFlexibleHeight(flexibleHeight);
  return size;
}

float QueltUIFactory::FontSizeFor(const QueltTheme* theme, ControlSize size) {
  // The same as the default body size, so a missing theme still gives readable text.
  if (!theme) return 16;
  const auto& typography = theme->typography;
  return size == ControlSize::Large   ? typography.subheading
         : size == ControlSize::Small ? typography.bodySmall
                                      : typography.body;
}

}  // namespace Quelt::UI
