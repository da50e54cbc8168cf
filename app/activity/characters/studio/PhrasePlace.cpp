#include "app/activity/characters/studio/PhrasePlace.h"

#include "base/Numbers.h"

namespace Quelt::Creator {

PhrasePlace PhrasePlace::Parse(const std::string& key) {
  const size_t at = key.rfind('#');
  if (at == std::string::npos) return {key};
  return {key.substr(0, at), static_cast<size_t>(std::max(std::atoi(key.c_str() + at + 1), 0))};
}

PhraseVariant* PhrasePlace::Find(CharacterDef& character) const {
  const auto found = std::ranges::find(character.phrases, phrase, &CharacterPhrase::id);
  return found == character.phrases.end() || variant >= found->variants.size() ? nullptr : &found->variants[variant];
}

}  // namespace Quelt::Creator
