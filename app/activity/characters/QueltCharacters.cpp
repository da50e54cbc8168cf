/*
 * Holds the library of characters and tells it how to sum up a character and how to name a copy.
 * Library() makes the store at the first call and hands out the same one from then on. Boot()
 * joins the store to the notice of changes, reloads the characters in the scene that a change
 * concerns, and registers which library characters the scene uses.
 */
#include "app/activity/characters/QueltCharacters.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/documents/QueltLibraryUsage.h"

namespace Quelt::Creator {

namespace {

constexpr const char* ChangedNotice = "character.changed";
PerRun<Own<QueltCharacters::Store>> store;

// An id, or with a version behind an "@".
std::string UseOf(const std::string& kind, const std::string& reference) {
  // The search begins at the second letter, so an "@" at the very front counts as part of the id.
  // "hello@3" gives the id "hello" and the version "3"; "hello" alone gives an empty version.
  const size_t at = reference.find('@', 1);
  return QueltLibraryUsage::Item(kind, reference.substr(0, at),
                                 at == std::string::npos ? "" : std::string_view(reference).substr(at + 1));
}

QueltLibraryUsage::Uses UsesOfScene() {
  QueltLibraryUsage::Uses uses;
  for (const QueltCharacter* character : QueltCharacter::Present()) {
    const CharacterPlacement& placed = character->block();
    // A character without a library id uses nothing from the library.
    if (!placed.libraryId.empty())
      uses.push_back(QueltLibraryUsage::Item(CharacterDef::Kind, placed.libraryId, placed.version));
  }
  return uses;
}

}  // namespace

QueltCharacters::Store& QueltCharacters::Library() {
  if (!*store) store = Make<Store>(CharacterDef::Kind, &Header, &NameAsCopy);
  return **store;
}

LibraryHeader QueltCharacters::Header(const CharacterDef& character) {
  LibraryHeader header{.title = character.name, .sub = character.body.source};
  if (!character.thumb.empty()) header.thumb = character.thumb;
  for (const std::string& language : character.Languages()) header.tags.push_back("lang:" + language);
  std::vector<std::string> motions = character.animations.All();
  for (const CharacterPhrase& phrase : character.phrases) motions.push_back(phrase.gesture);
  // Several phrases may share a gesture, so each motion is named once.
  header.uses = QueltLibraryUsage::Animations(Distinct::Of(motions));
  if (!character.behaviour.dialogue.empty()) header.uses.push_back(UseOf("dialogues", character.behaviour.dialogue));
  return header;
}

void QueltCharacters::NameAsCopy(CharacterDef& character) {
  // The loop reads a copy of the name, because Set() changes the original while it runs. The copy
  // lives until the loop ends.
  for (const auto& [language, name] : LocText(character.name).ByLanguage)
    character.name.Set(language, UI::QueltLoc::GetIn(language, "characters.copyName", {name}));
}

Task<QueltCharacters::Store::Made> QueltCharacters::Duplicate(CharacterDef character) {
  NameAsCopy(character);
  // The copy must not carry the id and version of the character it was taken from.
  character.id.clear();
  character.version = 0;
  return Library().Create(std::move(character));
}

void QueltCharacters::Boot() {
  Library().Listen(ChangedNotice);
  Library().Changed.Listen(&Library(), [](const std::string& id) {
    for (QueltCharacter* character : QueltCharacter::Present()) {
      // Characters that are held to a certain version stay as they are.
      if (character->block().libraryId == id && character->block().FollowsLatest()) character->Reload();
    }
  });
  QueltLibraryUsage::RegisterScene(CharacterDef::Kind, &UsesOfScene);
}

}  // namespace Quelt::Creator
