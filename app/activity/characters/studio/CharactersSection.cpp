/*
 * Shows characters as cards in the library and asks for the name and body of a new one. Ask opens
 * the dialog, and its last handler starts Make and keeps the task in making_. StartNew waits frame
 * by frame until the dialog is gone and then awaits that task, so an empty making_ means that
 * nobody confirmed. Make places the character in the space only if it was asked for from there.
 */
#include "app/activity/characters/studio/CharactersSection.h"

#include "app/activity/characters/PersonPictures.h"
#include "app/activity/characters/QueltCharactersPanel.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/PanelCards.h"
#include "app/making/documents/PictureCard.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// A role goes before the number of phrases, and that before the source of the body. Without a
// role, three phrases give the plural text for 3.
std::string Meta(const CharacterDef& character) {
  const std::string role = character.role.Get();
  if (!role.empty()) return role;
  if (character.phrases.empty()) return QueltLoc::Get("characters.source." + character.body.source);
  const size_t count = character.phrases.size();
  return QueltLoc::Plural("characters.meta.phrases", static_cast<int>(count), {count});
}

}  // namespace

Task<Ref<RuntimeMadeObject>> CharactersSection::StartNew() {
  // Owned, because its members are still read after many frames have passed.
  const Own<CharactersSection> section(&Current());
  // A task left from an earlier call would otherwise be taken for this one's answer.
  section->making_ = {};
  section->Ask(true);
  PersonPictures::Prepare();
  const Ref<CreatorModal> dialog = section->dialog_;
  while (dialog && section->dialog_ == dialog) co_await NextFrame();
  if (!section->making_) co_return nullptr;
  co_return co_await section->making_;
}

void CharactersSection::Complete(LibraryBrowser::Setup& setup) {
  setup.newIcon = "person_add";
  setup.cell = {236, 214};
}

Box& CharactersSection::Card(Node& place, const CharacterDef& character) const {
  const PictureCard made = PictureCard::Build(place, "Character_" + character.id, character.Name(), Meta(character));
  QueltCharactersPanel::FillPicture(made, character);
  return made.card;
}

// ---- a new one

void CharactersSection::AddSource(Node& grid, std::string_view source) {
  const std::string key = "characters.source." + std::string(source);
  // The handler outlives the view it was given, so it keeps the name as a string of its own.
  const Action<> pick(this, [this, picked = std::string(source)] {
    source_ = picked;
    for (const auto& [name, one] : sources_) {
      if (one) ShowChosen(*one, name == picked);
    }
  });
  Box& card = ChoiceCard(grid, "Source_" + std::string(source), key, source == source_, pick);
  sources_.emplace_back(source, card.node());
}

void CharactersSection::Ask(bool here) {
  source_ = CharacterBody::Platform;
  sources_.clear();
  TextField& name = StartDialog("QueltNewCharacter", 760);
  FieldName(*dialog_->body, "characters.new.startFrom");
  Box& grid = CreatorUI::Grid(*dialog_->body, "Sources", {344, 0}, 12);
  for (const std::string_view source : Offered) AddSource(grid, source);
  EndDialog(name, {this, [this, here](const std::string& named) {
                     CharacterDef character;
                     character.name.Set(Text::Cut(named, CharacterStudio::LongestName));
                     character.body.source = source_;
                     // Kept as a member, since StartNew only looks for it once the dialog is gone.
                     making_ = Make(std::move(character), here);
                   }});
}

Task<Ref<RuntimeMadeObject>> CharactersSection::Make(CharacterDef character, bool here) {
  const auto made = co_await Create(std::move(character));
  if (!made || !here) co_return nullptr;
  while (studio()) co_await NextFrame();
  // Read again by id: the studio was open meanwhile, and what it changed should be what is placed.
  const auto now = store().FindMine(made->id);
  if (!now || !EditMode::IsOn()) co_return nullptr;  // it was deleted, or its maker has left the space
  QueltLibrary::Close();
  co_return co_await QueltCharactersPanel::Place(*now);
}

}  // namespace Quelt::Creator
