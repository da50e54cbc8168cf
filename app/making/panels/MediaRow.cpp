/*
 * Builds one card in a list of pictures and films: a small view, a numbered label and a button
 * that runs `remove`. Only a picture is shown from its link; a film gets an icon, and its link
 * isn't used here.
 */
#include "app/making/panels/MediaRow.h"

#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

void MediaRow::Add(Node& list, const std::string& link, bool film, int number, std::string_view removeTip,
                   const Action<>& remove) {
  Box& card = CreatorUI::Card(list, "Picture", ColorRole::SurfaceSunken, 10, 8);
  Box& row = CreatorUI::Row(card, "Row", 8);
  Image& thumb = Factory::Panel(row, "Thumb", ColorRole::Surface, 8);
  Factory::Size(thumb, 44, 32, 0, 0);
  if (film) {
    Image& icon = CreatorUI::Icon(thumb, "movie", 18);
    icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  } else {
    CreatorPicture::Show(thumb, link, {.icon = 18, .longest = 160});
  }
  Label& words = CreatorUI::Label(row, film ? "screens.films.item" : "screens.pictures.item", TextRole::BodySmall,
                                  ColorRole::TextPrimary, {number});
  words.SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
  // The label takes the width that is left. Its least width of 0 lets it get narrower than its
  // words, which then end in an ellipsis and leave room for the button.
  Factory::Size(words, -1, -1, 1).SetMinWidth(0);
  CreatorUI::IconButton(row, "Remove", "delete", removeTip, remove, ControlSize::Small);
}

}  // namespace Quelt::Creator
