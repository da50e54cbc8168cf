/*
 * Shows a message in the middle of a list that has nothing to show, with an optional sign, title,
 * line and button. `Build` makes it once and hides it; `Say` shows it with new words, and `Offer`
 * may then add the button. Empty names and keys hide the part they belong to.
 */
#include "app/interface/panels/NothingHere.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

NothingHere& NothingHere::Build(Node& list, const Action<>& press) {
  constexpr float Height = 240;
  Box& column = CreatorUI::EmptyState(list, "search_off", "", "", Height);
  CreatorUI::Loose(column);
  column.SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeDelta({-40, Height}).SetAnchoredPosition({});
  auto& made = column.node().Add<NothingHere>();
  // The parts are found by their order in `CreatorUI::EmptyState`: sign, title, line. A change of
  // that order there must be followed here.
  const auto parts = column.node().children();
  made.sign_ = parts[0]->Child("Icon")->Get<Image>();
  made.title_ = parts[1]->Get<Label>();
  made.line_ = parts[2]->Get<Label>();
  made.way_ = CreatorUI::Button(column, "common.retry", ButtonVariant::Secondary, "refresh", press, ControlSize::Small);
  made.way_->node().name = "WayOut";
  made.Hide();
  return made;
}

void NothingHere::Say(std::string_view icon, const KeyedWords& title, const KeyedWords& line) {
  node().SetActive(true);
  // The icon lies on a plate, and hiding the plate takes both away.
  sign_->node().parent()->SetActive(!icon.empty());
  if (!icon.empty()) UI::QueltIconSprites::Set(sign_.Get(), icon);
  for (const auto& [label, words] : {std::pair(title_, &title), std::pair(line_, &line)}) {
    label->node().SetActive(!words->key.empty());
    if (!words->key.empty()) UI::LocalizedText::Say(label.Get(), words->key, words->arguments);
  }
  // Takes away the button of the message before, so `Offer` has to be called after `Say`, not
  // before it.
  Offer({});
}

void NothingHere::Offer(std::string_view key, std::string_view icon) {
  way_->node().SetActive(!key.empty());
  // The words of a hidden button are left as they were, since the next offer replaces them.
  if (key.empty()) return;
  UI::LocalizedText::Say(way_->label.Get(), key);
  way_->iconImage->node().SetActive(!icon.empty());
  way_->ShowPicture(icon);
}

}  // namespace Quelt::Creator
