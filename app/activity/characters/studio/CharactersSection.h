#pragma once
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/studio/CharacterStudio.h"
#include "app/making/documents/StudioSection.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// The characters in the library window.
class CharactersSection final : public StudioSection<CharactersSection, CharacterDef, CharacterStudio> {
 public:
  CharactersSection() : StudioSection("characters") {}
  // Asks for a name. Once the character is as its maker wants it, it stands in the space. None: they gave up.
  static Task<Ref<RuntimeMadeObject>> StartNew();
  std::string_view Icon() const override { return "person"; }

  static constexpr std::array<std::string_view, 2> Offered{CharacterBody::Platform, CharacterBody::Upload};

 private:
  Store& store() const override { return QueltCharacters::Library(); }
  Task<Made> Copy(CharacterDef character) override { return QueltCharacters::Duplicate(std::move(character)); }
  Box& Card(Node& place, const CharacterDef& character) const override;
  void Complete(LibraryBrowser::Setup& setup) override;
  void AskNew() override { Ask(false); }
  void Ask(bool here);
  Task<Ref<RuntimeMadeObject>> Make(CharacterDef character, bool here);
  void AddSource(Node& grid, std::string_view source);

  std::string source_;
  Task<Ref<RuntimeMadeObject>> making_;
  std::vector<std::pair<std::string, Ref<Node>>> sources_;  // of the sources one can begin with
};

}  // namespace Quelt::Creator
