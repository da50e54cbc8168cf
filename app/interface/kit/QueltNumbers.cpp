/*
 * Reads numbers typed with a comma or a point, and writes them with the marks of a language. Boot
 * listens for loaded scenes and gives the decimal fields below each scene's top a check that turns
 * either mark into a point while typing. Fields made after the load need a call to
 * AcceptBothSeparators of their own. TryParse is more lenient than that check, as it also takes
 * spaces and marks between thousands.
 */
#include "app/interface/kit/QueltNumbers.h"

#include <cmath>

#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

namespace Quelt::UI {

void QueltNumbers::Boot() { Scenes::loaded().Listen(Action<Scene&, SceneMode>(&QueltNumbers::OnSceneLoaded)); }

void QueltNumbers::OnSceneLoaded(Scene& scene, SceneMode) { AcceptBothSeparatorsUnder(scene.top()); }

// On failure value is 0, not what it held before.
bool QueltNumbers::TryParse(std::string_view text, float& value) {
  value = 0;
  std::string number = Text::Trim(text);
  for (std::string_view space : {"\u00A0", "\u202F", " "}) number = Text::Replace(number, space, "");
  size_t comma = number.rfind(','), point = number.rfind('.');
  if (comma != std::string::npos && point != std::string::npos) {
    // Both "1.234,5" and "1,234.5" become 1234.5. A lone mark is read as the fraction, so "1,234"
    // is 1.234.
    number = Text::Replace(number, point < comma ? "." : ",", "");  // the last of the two parts the fraction
  }
  auto read = Numbers::ParseFloat(Text::Replace(number, ",", "."));
  if (!read) return false;
  value = *read;
  return true;
}

float QueltNumbers::Parse(std::string_view text, float fallback) {
  float value;
  return TryParse(text, value) ? value : fallback;
}

Numbers::Marks QueltNumbers::Shown() { return ShownIn(QueltLoc::Language()); }
Numbers::Marks QueltNumbers::ShownIn(std::string_view language) {
  return language == "fr" ? Numbers::French : Numbers::Marks();
}

std::string QueltNumbers::Bytes(double count) {
  // Written this way round to catch NaN as well as negative counts.
  if (!(count > 0)) count = 0;
  struct Unit {
    double size;
    const char *format, *key;
  };
  // From large to small, so the first unit that fits wins: 1572864 is shown as 1.5 with "unit.mb".
  // The last size of 0 takes whatever is left, and the max below keeps it from dividing by zero.
  for (const Unit& unit :
       {Unit{1073741824, "0.##", "unit.gb"}, {1048576, "0.#", "unit.mb"}, {1024, "0", "unit.kb"}, {0, "0", "unit.b"}}) {
    if (count < unit.size) continue;
    return Numbers::Format(count / std::max(unit.size, 1.0), unit.format, {Shown().point, ""}) + "\u00A0" +
           QueltLoc::Get(unit.key);
  }
  return "";
}

std::string QueltNumbers::Percent(float share) {
  return QueltLoc::Get("unit.percent", {Numbers::RoundToInt(share * 100)});
}

bool QueltNumbers::IsDecimal(const TextField* input) {
  return input && input->content() == TextField::Content::Decimal;
}

void QueltNumbers::AcceptBothSeparators(TextField* input) {
  // A check that is already set stays, so calling this twice does no harm.
  if (!IsDecimal(input) || input->check) return;
  input->check = {input, [input](const std::string& text, size_t position, char32_t& typed) {
                    // The kind of content is asked again at each letter: a field that is no longer
                    // decimal lets the letter through and loses the check.
                    if (IsDecimal(input))
                      typed = ValidateDecimal(text, position, typed);
                    else
                      Release(input);
                  }};
}

void QueltNumbers::AcceptBothSeparatorsUnder(Node& root) {
  for (TextField* field : root.AllBelow<TextField>()) AcceptBothSeparators(field);
}

void QueltNumbers::Release(TextField* input) {
  if (input) input->check = nullptr;
}

// A minus passes only at the very front and only once. After one mark of either kind a second is
// refused, so marks between thousands can't be typed.
char32_t QueltNumbers::ValidateDecimal(std::string_view text, size_t position, char32_t typed) {
  if (typed >= '0' && typed <= '9') return typed;
  if (typed == '-') return position == 0 && !text.starts_with('-') ? typed : 0;
  if (typed == ',' || typed == '.') return text.find_first_of(".,") == std::string_view::npos ? '.' : 0;
  return 0;
}

}  // namespace Quelt::UI
