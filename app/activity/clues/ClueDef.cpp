/*
 * Gives a clue its shown title, tells a picked picture link from the two fixed words, and makes
 * new clues whose title and id both come from the beginning of a text.
 */
#include "app/activity/clues/ClueDef.h"

#include "app/activity/clues/QueltClues.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr size_t LongestFresh = 48, ShortestFresh = 21;

// The beginning of a text, if possible whole words.
std::string Beginning(std::string_view words) {
  const std::u16string all = Text::ToUtf16(Text::Trim(words));
  if (all.size() <= LongestFresh) return Text::FromUtf16(all);
  size_t end = all.rfind(u' ', LongestFresh);
  // With the last space at 10, the cut falls at 48, inside a word, because 10 is below 21; a space
  // at 40 would end it there.
  if (end == std::u16string::npos || end < ShortestFresh) end = LongestFresh;
  std::string cut = Text::Cut(Text::FromUtf16(all), end);
  cut.erase(cut.find_last_not_of(",.;:") + 1);
  return cut + "...";
}

}  // namespace

std::string ClueDef::Title() const {
  const std::string words = title.Get();
  return words.empty() ? id : words;
}

bool ClueDef::HasChosenPicture() const {
  return !picture.empty() && picture != PictureSource && picture != PictureNone;
}

ClueDef ClueDef::Fresh(std::string_view words) {
  const std::string title = Beginning(words);
  ClueDef clue;
  clue.id = QueltClues::FreeId(title);
  clue.title.Set(title);
  return clue;
}

}  // namespace Quelt::Creator
