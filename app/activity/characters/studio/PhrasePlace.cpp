/*
 * Turns a text such as "greeting#2" back into a phrase and the index of a wording, and finds that
 * wording in a character.
 */
#include "app/activity/characters/studio/PhrasePlace.h"

#include "base/Numbers.h"

namespace Quelt::Creator {

// Splits at the last #, so "a#b#1" gives "a#b" and 1. Without a #, or with a negative or
// unreadable number, the index is 0.
PhrasePlace PhrasePlace::Parse(const std::string& key) {
  const size_t at = key.rfind('#');
  if (at == std::string::npos) return {key};
  return {key.substr(0, at), static_cast<size_t>(std::max(std::atoi(key.c_str() + at + 1), 0))};
}

std::vector<VoicePlaces::Line> PhrasePlace::Near(CharacterDef& character) const {
  std::vector<VoicePlaces::Line> lines;
  for (CharacterPhrase& one : character.phrases) {
    for (size_t i = 0; i < one.variants.size(); ++i)
      lines.push_back({PhrasePlace{one.id, i}.Key(), &one.variants[i].mark});
  }
  return lines;
}

PhraseVariant* PhrasePlace::Voice(CharacterDef& character) const {
  const auto found = std::ranges::find(character.phrases, phrase, &CharacterPhrase::id);
  return found == character.phrases.end() || variant >= found->variants.size() ? nullptr : &found->variants[variant];
}

}  // namespace Quelt::Creator
