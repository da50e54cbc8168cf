#include "app/interface/notices/ReadingTime.h"

#include "base/Text.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

double ReadingTime(const Node& card) {
  constexpr double LettersInSecond = 20;
  size_t letters = 0;
  for (const Label* words : card.AllBelow<Label>()) letters += Text::Length(words->text());
  return static_cast<double>(letters) / LettersInSecond;
}

}  // namespace Quelt::UI
