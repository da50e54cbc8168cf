#pragma once
#include "app/activity/characters/QueltCharacters.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/QueltLibrary.h"

namespace Quelt::Creator {

class CharacterStudio;

// The characters in the library window. One that is opened gets a window of its own.
class CharactersSection final : public ILibrarySection {
 public:
  static CharactersSection& Current();
  ~CharactersSection() override;
  static void StartNew();  // opens the library, and asks for a name
  void Open(CharacterDef character);
  CharacterStudio* studio() const { return studio_.Get(); }  // none while only the list is shown

  // Both say why they can't.
  static Task<QueltCharacters::Store::Typed> Duplicate(CharacterDef character);
  static Task<bool> Erase(std::string id);

  std::string_view Id() const override { return CharacterDef::Kind; }
  std::string_view TitleKey() const override { return "characters.library.title"; }
  std::string_view Icon() const override { return "person"; }
  int Count() const override;
  void Build(Node& page) override;
  void Opened() override;
  void Leaving() override;
  static void Boot();

  static constexpr std::array<std::string_view, 2> Offered{CharacterBody::Platform, CharacterBody::Upload};

 private:
  void Renew();
  static Box& Card(Node& place, const std::string& id);
  void AskName();
  void AddSource(Node& grid, std::string_view source);
  Task<> Create(std::string name);

  Own<CharacterStudio> studio_;
  Own<LibraryBrowser> browser_;
  Own<CreatorModal> dialog_;
  std::string source_;
  std::vector<std::pair<std::string, Ref<Node>>> edges_;  // of the sources one can begin with
  std::string user_ = LibrarySort::Who();
};

}  // namespace Quelt::Creator
