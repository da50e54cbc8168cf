/*
 * Builds a dropdown, a number field or a text field, depending on the kind of the property, and
 * passes what is entered to `changed` as Json.
 */
#include "app/activity/items/ItemValueField.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FormRows.h"
#include "base/Text.h"

namespace Quelt::Creator {

void ItemValueField::Add(Node& row, const ItemProperty& property, const Json& value, Action<const Json&> changed) {
  constexpr size_t LongestText = 60;
  if (property.kind == ItemProperty::YesNo) {
    // No stands first and Yes second, so the truth value doubles as the chosen index, and index 1
    // turns back into true.
    CreatorUI::Dropdown(row, {QueltLoc::Get("common.no"), QueltLoc::Get("common.yes")}, ItemProperty::AsYes(value),
                        Action<int>([changed](int chosen) { changed(Json(chosen == 1)); }), 120);
  } else if (property.IsNumber()) {
    const auto say = [format = property.kind == ItemProperty::Money ? "0.00" : "0.##"](double number) {
      return UI::QueltNumbers::Say(number, format);
    };
    const double now = ItemProperty::AsNumber(value);
    // `kept` is shared, so copies of this handler agree on the last good number. An entry that
    // isn't a number puts that one back in the field and leaves `changed` uncalled; 3.14159 is
    // kept as 3.14.
    const auto take = [=, kept = std::make_shared<double>(now)](std::optional<float> typed, std::string& shown) {
      if (typed) *kept = Numbers::Round(static_cast<double>(*typed), 2);
      shown = say(*kept);
      if (typed) changed(FromFloat(static_cast<float>(*kept)));
    };
    FormRows::NumberField(row, say(now), FormRows::TakeNumber(take), 110);
  } else {
    // A value without a text form starts as an empty field. Blanks are trimmed before the cut, so
    // they don't use up the 60.
    CreatorUI::Field(row, "items.properties.value", AsText(value).value_or(""),
                     Action<const std::string&>(
                         [changed](const std::string& typed) { changed(Text::Cut(Text::Trim(typed), LongestText)); }),
                     180)
        .limit = LongestText;
  }
}

}  // namespace Quelt::Creator
