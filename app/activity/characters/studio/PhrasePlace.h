#pragma once
#include "app/activity/characters/CharacterDef.h"
#include "app/activity/voices/VoicePlaces.h"

namespace Quelt::Creator {

// One way of saying a phrase, as a text: "greeting#2".
struct PhrasePlace {
  std::string phrase;
  size_t variant = 0;

  std::string Key() const { return phrase + "#" + std::to_string(variant); }
  static PhrasePlace Parse(const std::string& key);
  std::vector<VoicePlaces::Line> Near(CharacterDef& character) const;  // all wordings: its phrase may be renamed
  // None if it is gone.
  PhraseVariant* Voice(CharacterDef& character) const;
  const PhraseVariant* Voice(const CharacterDef& character) const {
    return Voice(const_cast<CharacterDef&>(character));
  }
};

}  // namespace Quelt::Creator
