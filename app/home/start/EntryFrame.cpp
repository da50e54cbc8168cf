/*
 * Builds the canvas that the screens before home stand on, and the parts their pages are put
 * together from. Build comes first and answers the column at the right; List can be laid in it,
 * Page adds a hidden page to the column or the list, and Foot pins a line to the bottom of a page.
 * ColumnWidth is read while the nodes are made, so that the picture and the column agree on where
 * they meet.
 */
#include "app/home/start/EntryFrame.h"

#include "app/interface/cover/QueltBackdrop.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/screen/QueltFairSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltBrand.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltLanguageMenu.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

constexpr float Margin = 32, ColumnMargin = 96, Radius = 20;
constexpr float HighestForm = 610;  // on a phone, all of it is seen at once

// Phones are low: there, two fields stand beside each other, and the picture gives way.
float ColumnWidth() { return QueltPhoneSize::IsPhone() ? 760 : 528; }

void AddPicture(Node& canvas) {
  Box& frame = Factory::Rect(canvas, "Picture");
  Factory::Stretch(frame);
  // The picture ends one ColumnMargin left of the column: with a width of 528 it stops 720 from
  // the right edge, and the column begins at 624. On phones these are 952 and 856.
  frame.SetOffsetMin({Margin, Margin}).SetOffsetMax({-(ColumnWidth() + ColumnMargin * 2), -Margin});
  frame.node().Add<Image>([](Image& image) {
    image.SetSprite(QueltSprites::Rounded(static_cast<int>(Radius))).SetMode(Image::Mode::Sliced);
    image.SetColor(QueltTheme::Hex("#26323D"));
    image.pointerTarget = false;
  });
  frame.node().Add<ShapeMask>();
  Box& picture = Factory::Rect(frame.node(), "Room");
  Factory::Stretch(picture);
  picture.node().Add<Group>();
  picture.node().Add<QueltBackdrop>([](QueltBackdrop& room) {
    room.side = 0.74f;
    room.whole = 0.215f;  // there somebody stands
  });
}

void AddHead(Node& column) {
  Box& head = Factory::Rect(column, "Head");
  head.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetOffsetMin({0, -86}).SetOffsetMax({0, -42});
  QueltBrand::Build(head.node()).SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({});
  QueltButton& language =
      Factory::Button(head.node(), "Language", "", ButtonVariant::Ghost, ControlSize::Medium, 0xE894);
  Box& place = *language.node().Get<Box>();
  place.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetAnchoredPosition({EntryFrame::LinkPadding, 0});
  language.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  language.node().Add<QueltLanguageMenu>([&](QueltLanguageMenu& menu) { menu.currentLabel = language.label; });
}

}  // namespace

Node& EntryFrame::Build(Scene& scene) {
  Node& eye = scene.Add("Camera");
  eye.tag = "MainCamera";
  eye.Add<Camera>([](Camera& camera) {
    camera.clear = Camera::Clear::Color;
    // This camera draws no layer: it only clears the screen to a colour, and the canvas lies over
    // that.
    camera.layers = 0;
  });
  Node& canvas = scene.Add("Canvas");
  canvas.Add<Canvas>([](Canvas& made) { made.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  canvas.Add<QueltFairSize>();
  QueltPhoneSize::On(*canvas.Get<Canvas>(), {0, HighestForm});
  canvas.Add<PointerTester>();
  Factory::Stretch(Factory::Panel(canvas, "Ground", ColorRole::Background, 0).box());
  AddPicture(canvas);
  Box& column = Factory::Rect(canvas, "Column");
  column.SetAnchors({1, 0}, {1, 1}).SetOffsetMin({-(ColumnWidth() + ColumnMargin), 0}).SetOffsetMax({-ColumnMargin, 0});
  AddHead(column.node());
  return column.node();
}

Node& EntryFrame::Page(Node& column, std::string name, std::string_view titleKey, std::string_view bodyKey,
                       TextRole title) {
  Box& page = Factory::Rect(column, std::move(name));
  Factory::Stretch(page);
  page.SetOffsetMin({0, 90}).SetOffsetMax({0, -100});
  page.node().Add<Group>();
  Factory::Column(page.node(), 16, {}, Align::MiddleLeft);
  Node& head = Factory::Rect(page.node(), "Title");
  Factory::Column(head, 6, {0, 0, 0, 16});
  Factory::FillWidth(head);
  Factory::Text(head, "Text", title, titleKey);
  // With an empty key there is no Body node at all. SteadyTop on the sign-in screen looks up
  // Title/Body by name, so pages that carry it need a body key.
  if (!bodyKey.empty()) {
    Label& body = Factory::Text(head, "Body", TextRole::Body, bodyKey);
    body.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  }
  page.node().SetActive(false);
  return page.node();
}

Node& EntryFrame::List(Node& column) {
  ScrollView& list = Factory::ScrollView(column, "Pages");
  // Wider than the column by 24 at each side. The padding below takes that back, so pages keep the
  // column's width, and what reaches a little over their edges is still inside the view.
  list.node().Get<Box>()->Fill().SetOffsetMin({-Overhang, 12}).SetOffsetMax({Overhang, -100});
  Node& content = list.content()->node();
  Factory::Column(content, 0, {Overhang, Overhang, 0, 0});
  return content;
}

QueltButton& EntryFrame::Foot(Node& page, std::string_view textKey, std::string_view linkKey) {
  Box& foot = Factory::Rect(page, "Foot");
  // Kept out of the page's column layout, so the anchors below hold it at the bottom. It takes no
  // room there: the page must leave FootHeight free itself.
  Factory::Size(foot.node()).SetIgnored(true);
  foot.SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({0, 0}).SetOffsetMax({0, 44});
  // 12 - 18 = -6: the link brings 18 of padding, so the words end up 12 apart.
  Factory::Row(foot.node(), 12 - LinkPadding, {}, Align::MiddleCenter);
  if (!textKey.empty()) {
    Label& text = Factory::Text(foot.node(), "Text", TextRole::Body, textKey, "", Align::MiddleLeft);
    text.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  }
  return Factory::AsLink(Factory::Button(foot.node(), "Link", linkKey, ButtonVariant::Link));
}

}  // namespace Quelt::UI
