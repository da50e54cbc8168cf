#pragma once
#include "app/activity/characters/CharacterDef.h"

namespace Quelt::Creator {

// One way of saying a phrase, as a text: "greeting#2".
struct PhrasePlace {
  std::string phrase;
  size_t variant = 0;

  std::string Key() const { return phrase + "#" + std::to_string(variant); }
  static PhrasePlace Parse(const std::string& key);
  // None if it is gone.
  PhraseVariant* Find(CharacterDef& character) const;
  const PhraseVariant* Find(const CharacterDef& character) const { return Find(const_cast<CharacterDef&>(character)); }
};

}  // namespace Quelt::Creator
