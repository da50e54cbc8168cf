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
    const auto say = [format = property.kind == ItemProperty::Money ? "0.00" : "0.##"](double number) {
      return UI::QueltNumbers::Say(number, format);
    };
    const auto kept = std::make_shared<double>(ItemProperty::AsNumber(value));
    TextField& field = CreatorUI::Field(row, "", say(*kept), {}, 110, true);
    field.ended.Listen(Action<const std::string&>(&field, [=, &field](const std::string& typed) {
      if (!field.altered()) return;
      float number = 0;
      const bool isNumber = UI::QueltNumbers::TryParse(typed, number);
      if (isNumber) *kept = Numbers::Round(static_cast<double>(number), 2);
      field.SetQuietly(say(*kept));  // what counts
      if (isNumber) changed(FromFloat(static_cast<float>(*kept)));
    }));
  } else {
    CreatorUI::Field(row, "items.properties.value", AsText(value).value_or(""),
                     Action<const std::string&>(
                         [changed](const std::string& typed) { changed(Text::Cut(Text::Trim(typed), LongestText)); }),
                     180)
        .limit = LongestText;
  }
}

}  // namespace Quelt::Creator
