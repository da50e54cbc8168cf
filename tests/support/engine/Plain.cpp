/*
 * Builds interface controls out of nodes, images, labels and layouts, coloured by one Look. Panel,
 * Outline and Words make the visible parts; the Add methods put them together and add the control
 * itself last, when the parts it has to be given exist. The Look is held by reference, so it has
 * to outlive the Plain. What is returned belongs to the node tree of the given parent.
 */
#include "tests/support/engine/Plain.h"

#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Scene.h"

// The colours follow the order of the fields in Look: ground, surface, border, text, muted,
// accent, onAccent.
const Plain::Look Plain::Dark{Color::Hex(0x16191D), Color::Hex(0x252A31), Color::Hex(0x454C57), Color::Hex(0xF1F3F5),
                              Color::Hex(0x98A1AE), Color::Hex(0x5B9DFF), Color::Hex(0x0B1626)};
const Plain::Look Plain::Light{Color::Hex(0xF5F6F8), Color::Hex(0xFFFFFF), Color::Hex(0xC6CCD4), Color::Hex(0x1B2129),
                               Color::Hex(0x6A7380), Color::Hex(0x1F66D6), Color::Hex(0xFFFFFF)};

Canvas& Plain::AddCanvas(std::string name) {
  Node& node = Scenes::Active().Add(std::move(name));
  node.Add<PointerTester>();
  return node.Add<Canvas>();
}

Image& Plain::Panel(Node& parent, std::string name, const Color& color, float radius) const {
  Node& node = parent.AddChild(std::move(name));
  // The smallest picture with whole corners and 2 pixels between them to stretch: radius 8 gives a
  // side of 18. The borders keep the corners from being stretched with the middle.
  float side = 2 * radius + 2;
  return node.Add<Image>([&](Image& image) {
    image.SetColor(color);
    image.SetSprite(Make<Sprite>(ShapeOf{ShapeOf::Filled, radius}, Vector2{side, side},
                                 Sprite::Borders{radius, radius, radius, radius}));
    image.SetMode(Image::Mode::Sliced);
  });
}

Image& Plain::Outline(Node& parent, float radius) const {
  Image& image = Panel(parent, "Outline", look_.border, radius);
  float side = 2 * radius + 2;
  image.SetSprite(Make<Sprite>(ShapeOf{ShapeOf::Outline, radius, 1}, Vector2{side, side},
                               Sprite::Borders{radius, radius, radius, radius}));
  image.pointerTarget = false;
  image.box().Fill();
  // Without this, a layout on the parent would give the outline a place in the row instead of
  // letting it fill the box.
  image.node().Add<LayoutSize>().SetIgnored(true);
  return image;
}

// Labels are no pointer targets, so a click on the words goes to the control behind them.
Label& Plain::Words(Node& parent, std::string name, std::string_view text, float size) const {
  return parent.AddChild(std::move(name)).Add<Label>([&](Label& label) {
    label.SetText(text).SetSize(size).SetAlign(AlignX::Left, AlignY::Middle).SetWrap(false).SetColor(look_.text);
    label.pointerTarget = false;
  });
}

Button& Plain::AddButton(Node& parent, std::string name, std::string_view text) const {
  Image& back = Panel(parent, std::move(name), look_.accent, 8);
  // An Image converts to the node that carries it: layout and button go onto the panel itself, and
  // the words below it.
  Node& node = back;
  node.Add<RowLayout>().SetPadding({18, 18, 0, 0}).SetAlign(Align::MiddleCenter);
  node.Add<LayoutSize>().SetMinHeight(40);
  Words(node, "Label", text).SetBold(true).SetColor(look_.onAccent);
  return node.Add<Button>([&](Button& button) { button.target = back; });
}

Toggle& Plain::AddToggle(Node& parent, std::string name, std::string_view text) const {
  Node& node = parent.AddChild(std::move(name));
  node.Add<Image>().SetColor({0, 0, 0, 0});  // the whole row takes the click
  node.Add<RowLayout>().SetSpacing(10).SetAlign(Align::MiddleLeft);
  node.Add<LayoutSize>().SetMinHeight(32);
  Image& square = Panel(node, "Square", look_.surface, 5);
  // The square holds no content that would give it a size in the row, so it asks for one.
  square.node().Add<LayoutSize>().SetMinWidth(22).SetMinHeight(22);
  Outline(square, 5);
  Image& mark = Panel(square, "Mark", look_.accent, 3);
  // 4 free on each side: in a square of 22 the mark is 14 wide.
  mark.box().Fill(4);
  Words(node, "Label", text);
  return node.Add<Toggle>([&](Toggle& toggle) {
    toggle.target = square;
    toggle.SetMark(&mark);
  });
}

Slider& Plain::AddSlider(Node& parent, std::string name, float value) const {
  Node& node = parent.AddChild(std::move(name));
  node.Add<Image>().SetColor({0, 0, 0, 0});
  node.Add<LayoutSize>().SetMinHeight(28).SetFlexibleWidth(1);
  // Anchored at half the height: a strip 6 high that ends 10 before either side of the slider.
  auto bar = [](Box& box) { box.SetAnchors({0, 0.5f}, {1, 0.5f}).SetOffsetMin({10, -3}).SetOffsetMax({-10, 3}); };
  bar(Panel(node, "Track", look_.border, 3).box());
  Node& area = node.AddChild("Fill Area");
  // The same shape as the track, so a full fill covers it exactly.
  bar(area.Add<Box>());
  Image& fill = Panel(area, "Fill", look_.accent, 3);
  fill.box().Fill();
  Node& way = node.AddChild("Handle Slide Area");
  // The inset of 10 is half the handle's width: at either end the handle's middle stops there and
  // its edge meets the edge of the slider.
  way.Add<Box>().Fill(10, 0, 10, 0);
  Image& handle = Panel(way, "Handle", look_.text, 10);
  handle.box().SetAnchors({0, 0.5f}).SetSize({20, 20});
  return node.Add<Slider>([&](Slider& slider) {
    slider.target = handle;
    slider.tints.disabled = {0.6f, 0.6f, 0.6f, 1};
    slider.SetFill(&fill.box());
    slider.SetHandle(&handle.box());
    // Comes after fill and handle are set, so the slider has its parts when it gets the value.
    slider.SetQuietly(value);
  });
}

Scrollbar& Plain::AddScrollbar(Node& parent) const {
  Node& node = parent.AddChild("Scrollbar");
  node.Add<Image>().SetColor({0, 0, 0, 0});
  // Anchored to the right edge over the full height. With the pivot on the right too, the 10 of
  // width reach inwards.
  node.Need<Box>().SetShape({.anchorMin = {1, 0}, .anchorMax = {1, 1}, .pivot = {1, 1}, .sizeDelta = {10, 0}});
  Node& area = node.AddChild("Sliding Area");
  area.Add<Box>().Fill(2);
  Image& handle = Panel(area, "Handle", look_.border, 3);
  handle.box().Fill();
  return node.Add<Scrollbar>([&](Scrollbar& bar) {
    // The high end is at the top, which suits a list whose content hangs from its top.
    bar.SetAlong(Along::BottomToTop);
    bar.target = handle;
    bar.SetHandle(&handle.box());
  });
}

ScrollView& Plain::AddList(Node& parent, std::string name) const {
  Image& back = Panel(parent, std::move(name), look_.surface, 8);
  Node& node = back;
  Node& window = node.AddChild("Viewport");
  window.Add<Box>().Fill();
  window.Add<ClipBox>();
  window.Add<Image>().SetColor({0, 0, 0, 0});  // empty places can be dragged too
  Node& content = window.AddChild("Content");
  // As wide as the window and fixed at its top edge. With the pivot up there, more height grows
  // downwards and the first rows stay in place.
  content.Add<Box>().SetShape({.anchorMin = {0, 1}, .anchorMax = {1, 1}, .pivot = {0.5f, 1}, .sizeDelta = {0, 0}});
  content.Add<ColumnLayout>().SetExpand(true, false);
  // The height follows from what the column needs; rows that are added make the content longer
  // without further calls.
  content.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  Scrollbar& bar = AddScrollbar(node);
  return node.Add<ScrollView>([&](ScrollView& view) {
    view.SetViewport(&window.Need<Box>());
    view.SetContent(&content.Need<Box>());
    view.SetVerticalBar(&bar);
  });
}

TextField& Plain::AddField(Node& parent, std::string name, std::string_view placeholder) const {
  Image& back = Panel(parent, std::move(name), look_.surface, 8);
  Node& node = back;
  node.Add<LayoutSize>().SetMinHeight(40).SetFlexibleWidth(1);
  Outline(node, 8);
  Node& area = node.AddChild("Text Area");
  area.Add<Box>().Fill(12, 6, 12, 6);
  area.Add<ClipBox>().SetPadding({-2, -4, -2, -4});
  Label& hint = Words(area, "Placeholder", placeholder);
  hint.SetColor(look_.muted);
  hint.box().Fill();
  Label& text = Words(area, "Text", "");
  text.box().Fill();
  // The field shows what is typed in the empty label and the placeholder in the other; both lie in
  // the clipped area, so long text doesn't run over the frame.
  return node.Add<TextField>([&](TextField& field) {
    field.target = back;
    field.caretColor = look_.accent;
    field.selectionColor = look_.accent.WithAlpha(0.35f);
    field.SetParts(area.Get<Box>(), &text, &hint);
  });
}

DropDown& Plain::AddDropDown(Node& parent, std::string name, const std::vector<std::string>& options) const {
  Image& back = Panel(parent, std::move(name), look_.surface, 8);
  Node& node = back;
  node.Add<LayoutSize>().SetMinHeight(40).SetFlexibleWidth(1);
  Outline(node, 8);
  Label& caption = Words(node, "Label", "");
  // Keeps 36 free at the right for the arrow, which takes 34: 24 of its own and 10 to the edge.
  caption.box().Fill(12, 0, 36, 0);
  Label& arrow = Words(node, "Arrow", "\uE5CF", 22);
  // The sign is from the icon font, so the font has to be set along with it.
  arrow.SetFont(Font::Icons()).SetAlign(AlignX::Center, AlignY::Middle).SetColor(look_.muted);
  arrow.box().SetShape({.anchorMin = {1, 0.5f},
                        .anchorMax = {1, 0.5f},
                        .pivot = {1, 0.5f},
                        .position = {-10, 0},
                        .sizeDelta = {24, 24}});

  Image& sheet = Panel(node, "Template", look_.surface, 8);
  Node& pattern = sheet;
  // The sheet is only a pattern for the list of options, so it is switched off before the
  // drop-down gets it.
  pattern.SetActive(false);
  // Hangs from the bottom edge of the field, 4 below it, as wide as the field and 180 high.
  sheet.box().SetShape(
      {.anchorMin = {0, 0}, .anchorMax = {1, 0}, .pivot = {0.5f, 1}, .position = {0, -4}, .sizeDelta = {0, 180}});
  Outline(pattern, 8);
  Node& window = pattern.AddChild("Viewport");
  window.Add<Box>().Fill(4);
  window.Add<ClipBox>();
  Node& content = window.AddChild("Content");
  // As high as its single item, 36.
  content.Add<Box>().SetShape({.anchorMin = {0, 1}, .anchorMax = {1, 1}, .pivot = {0.5f, 1}, .sizeDelta = {0, 36}});
  Node& item = content.AddChild("Item");
  item.Add<Box>().SetShape({.anchorMin = {0, 0.5f}, .anchorMax = {1, 0.5f}, .sizeDelta = {0, 36}});
  Image& chosen = Panel(item, "Item Background", look_.accent.WithAlpha(0.25f), 6);
  chosen.box().Fill(2);
  Label& itemText = Words(item, "Item Label", "");
  itemText.box().Fill(10, 0, 10, 0);
  // The tinted background serves as the toggle's mark, so it shows which option is chosen.
  item.Add<Toggle>([&](Toggle& toggle) { toggle.SetMark(&chosen); });
  Scrollbar& bar = AddScrollbar(pattern);
  pattern.Add<ScrollView>([&](ScrollView& view) {
    view.SetViewport(&window.Need<Box>());
    view.SetContent(&content.Need<Box>());
    view.SetVerticalBar(&bar, ScrollView::Bars::WhenNeeded);
  });
  return node.Add<DropDown>([&](DropDown& drop) {
    drop.target = back;
    drop.caption = caption;
    drop.pattern = pattern;
    drop.itemText = itemText;
    drop.SetOptions(options);
    // The options have to be there before the first of them can be chosen.
    drop.SetQuietly(0);
  });
}
