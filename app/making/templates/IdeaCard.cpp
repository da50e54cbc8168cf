/*
 * Builds a pressable card with an icon and a title in its top row and a caption of at most two
 * lines below, and returns that row so that the caller can put more beside the title.
 */
#include "app/making/templates/IdeaCard.h"

#include "app/interface/cards/QueltCardFeel.h"

namespace Quelt::Creator {

Box& IdeaCard(Node& parent, const IdeaCardLook& look) {
  Box& card = CreatorUI::Card(parent, look.name, ColorRole::SurfaceRaised, 14, 14, 6);
  Box& top = CreatorUI::Row(card, "Top", 8, 34);
  CreatorUI::Icon(top, look.icon, 22, ColorRole::TextSecondary);
  Label& title = CreatorUI::Words(top, look.title, TextRole::BodyStrong);
  title.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  UI::QueltUIFactory::Size(title, 0, 28, 1);
  CreatorUI::Words(card, look.line, TextRole::Caption, ColorRole::TextSecondary).SetWrap(true).SetMaxLines(2);
  Image& face = *card.node().Get<Image>();
  UI::QueltCardFeel::Press(card, face).clicked.Listen(look.press);
  return top;
}

}  // namespace Quelt::Creator
