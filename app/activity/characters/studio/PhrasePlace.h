#pragma once
#include "app/activity/characters/CharacterDef.h"

namespace Quelt::Creator {

// One way of saying a phrase, as a text: "greeting#2".
struct PhrasePlace {
  std::string phrase;
  size_t variant = 0;

  std::string Key() const { return phrase + "#" + std::to_string(variant); }
  static PhrasePlace Parse(const std::string& key);
  // "hello#0@7": stays right when its phrase is renamed, or wordings before it are removed. Now() says its key as it is
  // by then; empty if it was removed.
  std::string Held(CharacterDef& character) const;
  static std::string Now(const CharacterDef& character, const std::string& held);
  // None if it is gone.
  PhraseVariant* Find(CharacterDef& character) const;
  const PhraseVariant* Find(const CharacterDef& character) const { return Find(const_cast<CharacterDef&>(character)); }
};

}  // namespace Quelt::Creator
