#pragma once
#include "app/activity/characters/CharacterDef.h"
#include "app/making/documents/QueltLibraryStore.h"

namespace Quelt::Creator {

// The characters that people keep in their library. When one is saved, it changes in all rooms where it stands.
class QueltCharacters {
 public:
  using Store = QueltLibraryStore<CharacterDef>;
  static Store& Library();
  static LibraryHeader Header(const CharacterDef& character);
  static void NameAsCopy(CharacterDef& character);
  static Task<Store::Made> Duplicate(CharacterDef character);
  static void Boot();
};

}  // namespace Quelt::Creator
