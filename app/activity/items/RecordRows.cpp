/*
 * Builds labelled rows of a page and hands what is picked or typed to a callback. The rows store
 * nothing: the caller passes in the present value and keeps the new one.
 */
#include "app/activity/items/RecordRows.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/making/panels/LanguageRow.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

void RecordRows::Pick(std::string_view key, const std::vector<std::string>& texts, int chosen,
                      const Action<int>& picked) const {
  Box& row = CreatorUI::LabelledRow(page_, key, width_, std::string(key) + ".tip");
  Factory::FillWidth(CreatorUI::Dropdown(row, texts, chosen, picked));
}

Box& RecordRows::Count(std::string_view key, int value, int least, int most, const Action<int>& changed,
                       std::string_view tipKey) const {
  Box& row =
      CreatorUI::LabelledRow(page_, key, width_, tipKey.empty() ? std::string(key) + ".tip" : std::string(tipKey));
  CreatorUI::Field(row, "", std::to_string(value), Action<const std::string&>([=](const std::string& typed) {
                     float number = 0;
                     // Text that is no number never reaches the callback. Rounding comes before
                     // the limits: with 1 to 10 allowed, "12.4" becomes 12 and then 10. The least
                     // must not be above the most, as std::clamp requires.
                     if (UI::QueltNumbers::TryParse(typed, number))
                       changed(std::clamp(Numbers::RoundToInt(number), least, most));
                   }),
                   90, true, 36);
  return row;
}

void RecordRows::Languages(Node& page, std::string_view labelKey, const std::string& chosen,
                           const Action<const std::string&>& choose) {
  Box& row = CreatorUI::Row(page, "Languages", 6, 34);
  Factory::FillWidth(CreatorUI::Label(row, labelKey, TextRole::BodySmall, ColorRole::TextSecondary));
  LanguageRow::Add(row, chosen, choose);
}

}  // namespace Quelt::Creator
