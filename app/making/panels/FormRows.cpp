#include "app/making/panels/FormRows.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/making/panels/LanguageRow.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

void FormRows::Pick(std::string_view key, const std::vector<std::string>& texts, int chosen,
                    const Action<int>& picked) const {
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page_, key, width_), texts, chosen, picked);
}

void FormRows::Choose(std::string_view key, const Choices& choices, std::string_view chosen,
                      const Action<const std::string&>& picked) const {
  std::vector<std::string> values, texts;
  for (const auto& [value, text] : choices) {
    values.push_back(value);
    texts.push_back(text);
  }
  // A role, for instance, may be gone while its name still counts.
  Pick(key, texts, CreatorLists::PlaceIn(values, chosen, chosen.empty() ? 0 : -1),
       Action<int>([values, picked](int at) {
         picked(std::string(values[static_cast<size_t>(at)]));  // the page may be built anew meanwhile
       }));
}

void FormRows::Number(std::string_view key, float value, float least, float most, const Action<float>& changed,
                      std::string_view unitKey, std::string_view tipKey) const {
  Box& row = CreatorUI::LabelledRow(page_, key, width_, tipKey);
  const auto say = [](float number) { return UI::QueltNumbers::Say(number, "0.###"); };
  TextField& field = CreatorUI::Field(row, "", say(value), {}, 90, true, 36);
  const auto kept = std::make_shared<float>(value);
  field.ended.Listen(Action<const std::string&>(&field, [=, &field](const std::string& typed) {
    if (!field.altered()) return;
    float number = 0;
    const bool isNumber = UI::QueltNumbers::TryParse(typed, number);
    if (isNumber) *kept = std::clamp(number, least, most);
    field.SetQuietly(say(*kept));  // what counts, also where more was typed than there may be
    if (isNumber) changed(*kept);
  }));
  if (!unitKey.empty()) CreatorUI::Label(row, unitKey, TextRole::BodySmall, ColorRole::TextSecondary);
}

void FormRows::Count(std::string_view key, int value, int least, int most, const Action<int>& changed,
                     std::string_view unitKey, std::string_view tipKey) const {
  Number(key, static_cast<float>(value), static_cast<float>(least), static_cast<float>(most),
         Action<float>([changed](float number) { changed(Numbers::RoundToInt(number)); }), unitKey, tipKey);
}

void FormRows::Cell(Node& row, std::string_view key, const std::string& shown,
                    const Action<const std::string&>& typed) {
  Box& column = CreatorUI::Column(row, std::string(key), 4);
  Factory::Size(column, 10, -1, 1);
  CreatorUI::Label(column, key, TextRole::Caption, ColorRole::TextSecondary);
  CreatorUI::Field(column, "", shown, typed, -1, true, 36);
}

void FormRows::Cell(Node& row, std::string_view key, float value, const Action<float>& changed) {
  Cell(row, key, UI::QueltNumbers::Say(value, "0.##"), Action<const std::string&>([changed](const std::string& typed) {
         float number = 0;
         if (UI::QueltNumbers::TryParse(typed, number)) changed(number);
       }));
}

void FormRows::Languages(Node& page, std::string_view labelKey, const std::string& chosen,
                         const Action<const std::string&>& choose) {
  Box& row = CreatorUI::Row(page, "Languages", 6, 34);
  Factory::FillWidth(CreatorUI::Label(row, labelKey, TextRole::BodySmall, ColorRole::TextSecondary));
  LanguageRow::Add(row, chosen, choose);
}

}  // namespace Quelt::Creator
