/*
 * Builds the plates that panels and windows are filled with: rows, cards for a choice, and titled
 * groups. Each function adds its plate to the parent and returns the box, which the caller then
 * fills.
 */
#include "app/interface/panels/PanelCards.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/panels/CardGround.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

Box& ListRow(Node& parent, std::string name, float height, const Action<>& press) {
  Image& row = Factory::Panel(parent, std::move(name), ColorRole::SurfaceSunken, 10);
  // A row without a height of its own gets 8 above and below its content instead of 3.
  const float above = height < 0 ? 8 : 3;
  Factory::Row(row, 10, {14, 14, above, above});
  Factory::Size(row, -1, height, 1);
  // Without an action the row gets no press handling at all.
  if (press) UI::QueltCardFeel::Press(row.node(), row).clicked.Listen(press);
  return row.box();
}

Box& ChoiceCard(Node& parent, std::string name, std::string_view key, bool chosen, const Action<>& press) {
  Box& card = CreatorUI::Card(parent, std::move(name), ColorRole::SurfaceSunken, 12, 14, 4);
  CreatorUI::Label(card, key, TextRole::BodyStrong);
  CreatorUI::Hint(card, std::string(key) + ".hint");
  if (chosen) ShowChosen(card);
  UI::QueltCardFeel::Press(card.node(), *card.node().Get<Image>()).clicked.Listen(press);
  return card;
}

Box& SettingsGroup(Node& parent, std::string name, std::string_view titleKey) {
  // Windows have room between their groups; the long pages of studios have a line there.
  const bool goesOn = parent.Get<ColumnLayout>() && std::ranges::any_of(parent.children(), &Node::active);
  // The line needs a column that already shows something, so the first group never begins with
  // one.
  if (goesOn && GroundOf(parent) != ColorRole::Surface) Factory::Divider(parent);
  Box& group = CreatorUI::Card(parent, std::move(name), ColorRole::Transparent, 14, 0, 10);
  CreatorUI::Overline(group, titleKey);
  return group;
}

}  // namespace Quelt::Creator
