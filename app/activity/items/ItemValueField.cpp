#include "app/activity/items/ItemValueField.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Text.h"

namespace Quelt::Creator {

void ItemValueField::Add(Node& row, const ItemProperty& property, const Json& value, Action<const Json&> changed) {
  constexpr size_t LongestText = 60;
  if (property.kind == ItemProperty::YesNo) {
    CreatorUI::Dropdown(row, {QueltLoc::Get("common.no"), QueltLoc::Get("common.yes")}, ItemProperty::AsYes(value),
                        Action<int>([changed](int chosen) { changed(Json(chosen == 1)); }), 120);
  } else if (property.IsNumber()) {
    const char* format = property.kind == ItemProperty::Money ? "0.00" : "0.##";
    const std::string shown = UI::QueltNumbers::Say(static_cast<double>(ItemProperty::AsNumber(value)), format);
    CreatorUI::Field(row, "", shown, Action<const std::string&>([changed](const std::string& typed) {
                       float number = 0;
                       if (UI::QueltNumbers::TryParse(typed, number))
                         changed(FromFloat(static_cast<float>(Numbers::Round(static_cast<double>(number), 2))));
                     }),
                     110, true);
  } else {
    CreatorUI::Field(row, "items.properties.value", AsText(value).value_or(""),
                     Action<const std::string&>(
                         [changed](const std::string& typed) { changed(Text::Cut(Text::Trim(typed), LongestText)); }),
                     180)
        .limit = LongestText;
  }
}

}  // namespace Quelt::Creator
