/*
 * Builds a raised card with a lit stage above a column of words, and hands back references to the
 * card and the stage. AddImage then works on the stage alone, so images can be added for as long
 * as the card's nodes live.
 */
#include "app/making/documents/PictureCard.h"

#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/ShelfCard.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

PictureCard PictureCard::Build(Node& place, std::string name, std::string_view title, std::string_view line) {
  constexpr float Corner = ShelfCard::Corner, Side = ShelfCard::Side, Least = 100;
  Box& card = CreatorUI::Card(place, std::move(name), ColorRole::SurfaceRaised, Corner, 0, 0);
  Image& picture = Factory::Panel(card, "Picture", ColorRole::SurfaceSunken, Corner);
  picture.pointerTarget = false;
  LitStage::Paint(picture, Corner);
  Factory::Size(picture, -1, Least, 1, 1);  // it takes what the words leave
  Box& words = CreatorUI::Column(card, "Words", 2, {Side, Side, 10, 10});
  const auto add = [&](std::string_view text, TextRole role, ColorRole colour) -> ::Label& {
    ::Label& label = CreatorUI::Words(words, text, role, colour);
    label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
    // With a least width of 0 a label can get narrower than its text, which the ellipsis needs.
    Factory::Size(label, -1, 22, 1).SetMinWidth(0);
    return label;
  };
  ::Label& named = add(title, TextRole::BodyStrong, ColorRole::TextPrimary);
  if (!line.empty()) {
    add(line, TextRole::Caption, ColorRole::TextMuted);
  } else {  // a long name has both lines
    named.SetWrap(true).SetAlign(AlignX::Left, AlignY::Top);
    // Two rows of 22 and the gap of 2 between them make 46, so the words are as high as with a
    // line below the name.
    Factory::Size(named, -1, 46, 1);
  }
  return {card, picture};
}

Image& PictureCard::AddImage(float margin) const {
  Image& image = Factory::Rect(picture, "Image").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  image.SetKeepsAspect(true).SetColor({1, 1, 1, 0});
  Factory::Stretch(image.box(), margin);
  return image;
}

}  // namespace Quelt::Creator
