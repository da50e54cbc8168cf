/*
 * Puts labelled controls on a form's page and passes on what people pick or type. Lists and
 * buttons know their choices by place, so Choose and Buttons look up the place of the present
 * value, and PickFrom turns a picked place back into its value. Numbers go through NumberField,
 * whose `take` decides what counts and what the field then shows; Number limits them, and Count
 * rounds what Number gives. The handlers hold copies of what they need, so they don't depend on
 * the FormRows that made them.
 */
#include "app/making/panels/FormRows.h"

#include <ranges>

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// For controls that know their choices by place.
Action<int> PickFrom(const FormRows::Choices& choices, const Action<const std::string&>& picked) {
  // The choices are copied, as Word and WordButtons build theirs as locals. `at` isn't checked:
  // the control has to list its texts in the same order.
  return Action<int>([choices, picked](int at) {
    picked(std::string(choices[static_cast<size_t>(at)].first));  // the page may be built anew meanwhile
  });
}

}  // namespace

void FormRows::Pick(std::string_view key, const std::vector<std::string>& texts, int chosen,
                    const Action<int>& picked) const {
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page_, key, width_), texts, chosen, picked, listWidth_);
}

// An empty value that isn't among the choices shows the first one, at place 0. Any other unknown
// value gets -1, so that no choice passes for it.
void FormRows::Choose(std::string_view key, const Choices& choices, std::string_view chosen,
                      const Action<const std::string&>& picked) const {
  const auto texts = std::views::values(choices);
  // A role, for instance, may be gone while its name still counts.
  const int place = CreatorLists::PlaceIn(std::views::keys(choices), chosen, chosen.empty() ? 0 : -1);
  Pick(key, std::vector<std::string>(texts.begin(), texts.end()), place, PickFrom(choices, picked));
}

void FormRows::Buttons(Node& page, std::string_view key, const Choices& keys, std::string_view chosen,
                       const Action<const std::string&>& picked) {
  constexpr size_t MostInARow = 3, MostLetters = 30;  // in the narrow panel beside the room
  const auto words = std::views::values(keys);
  const CreatorUI::Keys texts(words.begin(), words.end());
  FieldName(page, key);
  const int place = CreatorLists::PlaceIn(std::views::keys(keys), chosen);
  const Action<int> pick = PickFrom(keys, picked);
  // "gates.hinge" gives "Hinge"; a key without a dot is used whole. Something has to follow the
  // last dot, since `front()` needs a letter.
  std::string name(key.substr(key.rfind('.') + 1));
  name.front() = static_cast<char>(std::toupper(name.front()));
  // Counted in the words that people read, so the layout can differ by language. Three texts with
  // 27 letters together stay in a row; a fourth text, or 31 letters, makes it a grid.
  size_t letters = 0;
  for (const std::string_view text : texts) letters += Text::Length(QueltLoc::Get(text));
  if (texts.size() > MostInARow || letters > MostLetters)
    CreatorUI::ChoiceGrid(page, std::move(name), texts, place, 2, pick);
  else
    CreatorUI::Choice(page, std::move(name), texts, place, pick);
}

void FormRows::Number(std::string_view key, float value, float least, float most, const Action<float>& changed,
                      std::string_view unitKey, std::string_view tipKey) const {
  Box& row = CreatorUI::LabelledRow(page_, key, width_, tipKey);
  const auto say = [](float number) { return UI::QueltNumbers::Say(number, "0.###"); };
  // `kept` is the number that counted last, shared by the copies of this handler. From 0 to 10,
  // typing 25 keeps and reports 10; typing "abc" after that shows 10 again and reports nothing.
  // `least` must not be above `most`, or std::clamp is undefined.
  const auto take = [=, kept = std::make_shared<float>(value)](std::optional<float> typed, std::string& shown) {
    if (typed) *kept = std::clamp(*typed, least, most);
    shown = say(*kept);
    if (typed) changed(*kept);
  };
  NumberField(row, say(value), TakeNumber(take), 90, "", 36);
  if (!unitKey.empty()) CreatorUI::Label(row, unitKey, TextRole::BodySmall, ColorRole::TextSecondary);
}

TextField& FormRows::NumberField(Node& row, const std::string& shown, const TakeNumber& take, float width,
                                 std::string_view placeholderKey, float height) {
  TextField& field = CreatorUI::Field(row, placeholderKey, shown, {}, width, true, height);
  field.ended.Listen(
      Action<const std::string&>(&field, [take, here = Ref<TextField>(&field)](const std::string& typed) {
        // Leaving a field that nobody altered must not report its text, which may be shorter than
        // the real value, as a new number.
        if (!here->altered()) return;
        float number = 0;
        const bool isNumber = UI::QueltNumbers::TryParse(Text::Replace(typed, "+", ""), number);
        // Starts as what was typed, so a `take` that writes nothing leaves that text standing.
        std::string counts = typed;
        take(isNumber ? std::optional(number) : std::nullopt, counts);
        if (here) here->SetQuietly(counts);  // unless the page was built anew meanwhile
      }));
  return field;
}

// The limits are applied before rounding. As they are whole numbers, the result still lies between
// them: 9.7 with a most of 10 becomes 10.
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

// Has no limits, unlike Number: `changed` gets any number that can be read, and has to bring it
// into range itself where that matters.
void FormRows::Cell(Node& row, std::string_view key, float value, const Action<float>& changed) {
  Cell(row, key, UI::QueltNumbers::Say(value, "0.##"), Action<const std::string&>([changed](const std::string& typed) {
         float number = 0;
         if (UI::QueltNumbers::TryParse(typed, number)) changed(number);
       }));
}

}  // namespace Quelt::Creator
