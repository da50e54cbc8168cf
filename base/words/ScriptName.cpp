/*
 * Makes a name by lowering the case, splitting accents off their letters to drop them, and turning
 * each run of other characters into one underscore, with none left at the ends.
 */
#include "base/words/ScriptName.h"

#include "base/Text.h"

std::string ScriptName(std::string_view words) {
  std::string name;
  for (const char32_t character : Text::Characters(Text::Decomposed(Text::Lower(Text::Trim(words))))) {
    if (Text::IsMark(character)) continue;
    if (Text::IsLetter(character) || Text::IsDigit(character))
      Text::Add(name, character);
    else if (!name.ends_with('_'))
      name += '_';
  }
  return Text::Trim(name, "_");
}
