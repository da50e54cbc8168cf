/*
 * Builds a row of buttons to choose a language by its code. Named makes a row with a label and
 * hands it to Add, which creates the buttons without texts and then writes the codes on them in
 * capitals.
 */
#include "app/making/panels/LanguageRow.h"

#include "app/interface/panels/FieldName.h"
#include "base/Text.h"
#include "engine/interface/canvas/BelongsTo.h"

namespace Quelt::Creator {

LanguageRow::Codes LanguageRow::All() {
  Codes codes;
  for (const QueltLoc::LanguageOption& option : QueltLoc::Available) codes.emplace_back(option.code);
  return codes;
}

void LanguageRow::Named(Node& page, std::string_view labelKey, std::string_view chosen,
                        const Action<const std::string&>& choose, const Codes& codes) {
  Box& row = CreatorUI::Row(page, "Languages", 6, 34);
  row.node().Add<BelongsTo>().side = BelongsTo::Below;
  UI::QueltUIFactory::FillWidth(FieldName(row, labelKey));
  Add(row, chosen, choose, codes);
}

void LanguageRow::Add(Node& row, std::string_view chosen, const Action<const std::string&>& choose,
                      const Codes& codes) {
  constexpr float Height = 32, Margin = 3;
  // `tabs.front()` below needs at least one button.
  if (codes.empty()) return;
  // A code that isn't in the list gives the place after the last: with "de" and "en", "fr" gives
  // 2, which is no button's.
  const auto now = static_cast<int>(std::ranges::find(codes, chosen) - codes.begin());
  const std::vector<QueltButton*> tabs =
      CreatorUI::Choice(row, "Language", CreatorUI::Keys(codes.size()), now,
                        Action<int>([codes, choose](int picked) { choose(codes[static_cast<size_t>(picked)]); }));
  for (size_t i = 0; i < tabs.size(); ++i) {
    tabs[i]->node().name = "Lang_" + codes[i];
    tabs[i]->label->SetText(Text::Upper(codes[i]));
    tabs[i]->node().Get<RowLayout>()->SetPadding({12, 12, 0, 0});
    // 32 less a margin of 3 above and below leaves buttons 26 high.
    UI::QueltUIFactory::Size(*tabs[i], -1, Height - 2 * Margin);
  }
  UI::QueltUIFactory::Size(*tabs.front()->node().parent(), -1, Height, 0);
}

}  // namespace Quelt::Creator
