/*
 * Estimates how long words take to read from their count of letters: 100 letters give 5 seconds,
 * and a node adds up its labels.
 */
#include "app/interface/notices/ReadingTime.h"

#include "base/Text.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

double ReadingTime(std::string_view words) {
  constexpr double LettersInSecond = 20;
  return static_cast<double>(Text::Length(words)) / LettersInSecond;
}

double ReadingTime(const Node& card) {
  double seconds = 0;
  for (const Label* words : card.AllBelow<Label>()) seconds += ReadingTime(words->text());
  return seconds;
}

}  // namespace Quelt::UI
