/*
 * Widens a typed word by groups of like words from the localized text "toolbox.alike", and tests
 * folded names against the resulting list.
 */
#include "app/making/panels/AlikeWords.h"

#include <algorithm>

#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

namespace Quelt::Creator {

std::vector<std::string> AlikeWords::Of(std::string_view folded) {
  constexpr size_t Least = 3;  // letters: before, they begin half of all words
  std::vector<std::string> found{std::string(folded)};
  if (folded.size() < Least) return found;
  for (const std::string& group : Text::Split(Text::Folded(UI::QueltLoc::Get("toolbox.alike")), "; ")) {
    std::vector<std::string> words = Text::Split(group, ", ");
    // One word that begins with the typed text brings in its whole group: with "sofa, couch",
    // typing "cou" gives cou, sofa, couch.
    if (std::ranges::none_of(words, [&](const std::string& word) { return word.starts_with(folded); })) continue;
    found.insert(found.end(), words.begin(), words.end());
  }
  return found;
}

bool AlikeWords::Any(std::string_view foldedName, const std::vector<std::string>& words) {
  return std::ranges::any_of(words, [&](const std::string& word) { return foldedName.find(word) != foldedName.npos; });
}

}  // namespace Quelt::Creator
