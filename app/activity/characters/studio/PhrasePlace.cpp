#include "app/activity/characters/studio/PhrasePlace.h"

#include "base/Numbers.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

PhrasePlace PhrasePlace::Parse(const std::string& key) {
  const size_t at = key.rfind('#');
  if (at == std::string::npos) return {key};
  return {key.substr(0, at), static_cast<size_t>(std::max(std::atoi(key.c_str() + at + 1), 0))};
}

std::string PhrasePlace::Held(CharacterDef& character) const {
  static PerRun<int> marks;
  const PhraseVariant* wording = Find(character);
  if (!wording) return Key();
  // All of them: so one that is missing later was removed, while a character without any marks is as it was before.
  for (CharacterPhrase& one : character.phrases) {
    for (PhraseVariant& variant : one.variants) {
      if (!variant.mark) variant.mark = ++*marks;
    }
  }
  return Key() + "@" + std::to_string(wording->mark);
}

std::string PhrasePlace::Now(const CharacterDef& character, const std::string& held) {
  const size_t at = held.rfind('@');
  if (at == std::string::npos) return held;
  const int mark = Numbers::ParseInt(held.substr(at + 1)).value_or(0);
  bool marked = false;
  for (const CharacterPhrase& phrase : character.phrases) {
    const auto wording = std::ranges::find(phrase.variants, mark, &PhraseVariant::mark);
    if (wording != phrase.variants.end())
      return PhrasePlace{phrase.id, static_cast<size_t>(wording - phrase.variants.begin())}.Key();
    marked |= std::ranges::any_of(phrase.variants, &PhraseVariant::mark);
  }
  return marked ? "" : held.substr(0, at);
}

PhraseVariant* PhrasePlace::Find(CharacterDef& character) const {
  const auto found = std::ranges::find(character.phrases, phrase, &CharacterPhrase::id);
  return found == character.phrases.end() || variant >= found->variants.size() ? nullptr : &found->variants[variant];
}

}  // namespace Quelt::Creator
