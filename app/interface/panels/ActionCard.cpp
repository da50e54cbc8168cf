#include "app/interface/panels/ActionCard.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/panels/LitStage.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

Box& ActionCard(Node& parent, const ActionCardLook& look) {
  Image& card = Factory::Panel(parent, look.name, ColorRole::SurfaceSunken, 12);
  Factory::Row(card, 12, {14, 12, 10, 10});
  Factory::Size(card, -1, -1, 1).SetMinHeight(68);
  LitStage::Sign(card.node(), look.icon, 44);
  Box& words = CreatorUI::Column(card.node(), "Words", 0);
  Factory::Size(words, 0, -1, 1);
  Box& top = CreatorUI::Row(words, "Top", 8, 28);
  Label& title = CreatorUI::Words(top, look.title, TextRole::BodyStrong);
  title.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(title, 0, 28, 1);
  if (!look.line.empty())
    CreatorUI::Words(words, look.line, TextRole::Caption, ColorRole::TextSecondary).SetWrap(true).SetMaxLines(3);
  UI::QueltCardFeel::Press(card.node(), card).clicked.Listen(look.press);
  return top;
}

}  // namespace Quelt::Creator
