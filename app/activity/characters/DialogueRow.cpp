/*
 * Builds the row in which a character gets its dialogue, and makes new dialogues from it. The
 * choice goes out through `picked`, and opening one goes through the shared `edit` action, which
 * has to be set before a button uses it. Making one runs as a task of its own, so the row may be
 * gone when it ends.
 */
#include "app/activity/characters/DialogueRow.h"

#include "app/activity/lines/DialogueLibrary.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/CreatorLists.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

namespace {

// It goes by the character's name until its author changes that.
Task<> MakeNew(std::string character, std::string name, Action<const std::string&> picked) {
  static PerRun<bool> making;  // one dialogue, however often it is pressed meanwhile
  if (std::exchange(*making, true)) co_return;
  DialogueDef blank = DialogueLibrary::Blank(name, UI::QueltLoc::Language());
  blank.speakers[0].name.Set(UI::QueltLoc::Language(), name);
  blank.speakers[0].defaultCharacter = character;
  const auto made = co_await DialogueLibrary::Library().Create(std::move(blank));
  // Freed before the result is looked at, so that a failed try can be repeated.
  making = false;
  if (!made.document) co_return UI::QueltToasts::ShowKey("dialogues.createFailed", UI::ToastKind::Error);
  // The character gets the new dialogue first, and then the editor opens on it.
  picked(made.document->id);
  (*DialogueRow::edit)(made.document->id);
}

}  // namespace

void DialogueRow::Build(Node& parent, float labelWidth, const CharacterDef& character, const std::string& chosen,
                        const Action<const std::string&>& picked) {
  // "d1@3" becomes "d1". Without an "@" find returns npos, and substr then keeps the whole text.
  const std::string now = chosen.substr(0, chosen.find('@'));
  const auto dialogues = [now] {
    std::vector<CreatorLists::Option> all{{"", UI::QueltLoc::Get("characters.talking.none")}};
    for (const DialogueDef& dialogue : DialogueLibrary::Here()) all.push_back({dialogue.id, dialogue.Name()});
    // A dialogue that isn't in the author's list would otherwise have no entry to show as chosen.
    // An empty id is found already, as the entry for none.
    if (!std::ranges::count(all, now, &CreatorLists::Option::id))
      all.push_back({now, DialogueLibrary::Library().NameOf(now)});
    return all;
  };
  Box& row = CreatorUI::LabelledRow(parent, "characters.talking.dialogue", labelWidth);
  UI::QueltUIFactory::FillWidth(CreatorLists::Dropdown(row, dialogues, now, picked).node());
  // Holds copies of id and name, since `character` is a reference that may have ended when the
  // button is pressed.
  const Action<> make([id = character.id, name = character.Name(), picked] { MakeNew(id, name, picked).Forget(); });
  if (!now.empty())
    CreatorUI::IconButton(row, "EditDialogue", "edit", "characters.talking.edit.tip",
                          Action<>([now] { (*DialogueRow::edit)(now); }), ControlSize::Small);
  if (!now.empty()) {
    CreatorUI::IconButton(row, "NewDialogue", "add", "dialogues.new.tip", make, ControlSize::Small);
    return;
  }
  CreatorUI::Button(BelowField(row), "dialogues.new", ButtonVariant::Secondary, "add", make, ControlSize::Small,
                    "dialogues.new.tip")
      .node()
      .name = "NewDialogue";
}

}  // namespace Quelt::Creator
