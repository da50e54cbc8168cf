/*
 * Makes a row of small buttons for adding things, and restyles a finished button to stand below
 * such rows; Row comes first, since Way puts its buttons into the node it is given.
 */
#include "app/interface/panels/AddsMore.h"

namespace Quelt::Creator {

Box& AddsMore::Row(Node& parent, std::string name) {
  Box& row = CreatorUI::Row(parent, std::move(name), 6, 36);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  row.node().Add<AddsMore>();
  return row;
}

void AddsMore::Way(Node& row, const std::string& key, const Action<>& press) {
  UI::QueltUIFactory::Size(
      CreatorUI::Button(row, key, ButtonVariant::Ghost, "add", press, ControlSize::Small, key + ".tip"), 10);
}

void AddsMore::BeQuietRow(QueltButton& button) {
  button.node().Get<RowLayout>()->SetPadding({10, 10, 0, 0}).SetAlign(Align::MiddleLeft);
  auto& words = *button.label->node().Get<UI::QueltThemedText>();
  words.role = UI::TextRole::BodySmall;
  // The role's own size counts only with this off, so both are set before Apply.
  words.keepAuthoredSize = false;
  words.Apply();
  UI::QueltUIFactory::FillWidth(button);
  button.keepsGround = true;  // or it would look like a hint
  button.Restyle();
}

}  // namespace Quelt::Creator
