/*
 * Keeps the store of dialogues for a run and supplies what is particular to dialogues: the header
 * that describes one, and the renaming of a copy. Library makes the store at first use, and the
 * other calls reach it through there. Find searches the user's own dialogues before it turns to
 * Resolve. Blank only builds a value, while Duplicate hands its copy to the store.
 */
#include "app/activity/lines/DialogueLibrary.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/making/documents/QueltLibraryUsage.h"
#include "base/PerRun.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {
PerRun<Own<DialogueLibrary::Store>> store;
}  // namespace

DialogueLibrary::Store& DialogueLibrary::Library() {
  if (!*store) *store = Make<Store>(DialogueDef::Kind, &Header, &NameAsCopy);
  return **store;
}

Task<DialogueLibrary::Typed> DialogueLibrary::Find(std::string nameOrId) {
  const std::string key = Text::Trim(nameOrId);
  if (key.empty()) co_return nullptr;
  // The user's own list has to be read first, or a name in it would be missed.
  if (!MineRead()) co_await LoadMine();
  // An id goes before names, so a title that equals another dialogue's id can't hide that one.
  if (Typed mine = FindMine(key)) co_return mine;
  // The first match in this order wins, be it by script name or title. An untitled dialogue is
  // found by the localized word that Name gives it.
  for (const DialogueDef& dialogue : Mine()) {
    if (Text::EqualIgnoringCase(dialogue.scenarioName, key) || Text::EqualIgnoringCase(dialogue.Name(), key))
      co_return FindMine(dialogue.id);
  }
  co_return co_await Resolve(key);
}

Task<DialogueLibrary::Store::Made> DialogueLibrary::Duplicate(DialogueDef dialogue) {
  // The parameter is a copy, so the caller's dialogue keeps its id and version.
  dialogue.id.clear();
  dialogue.version = 0;
  NameAsCopy(dialogue);
  return Library().Create(std::move(dialogue));
}

DialogueDef DialogueLibrary::Blank(std::string_view title, std::string_view language) {
  DialogueDef dialogue;
  dialogue.mainLanguage = language;
  dialogue.languages = {dialogue.mainLanguage};
  dialogue.title.Set(language, title);
  DialogueSpeaker character{.id = "s1"};
  character.name.Set(language, QueltLoc::Get("dialogues.speaker.defaultSlot"));
  dialogue.speakers = {std::move(character), {.id = "you", .kind = DialogueSpeaker::Player}};
  // Both steps are made before references to them are taken, as a vector that grows may move its
  // elements.
  dialogue.nodes.resize(2);
  DialogueNode &line = dialogue.nodes[0], &end = dialogue.nodes[1];
  line.id = "n1";
  line.speaker = "s1";
  end.id = "n2";
  end.type = DialogueNode::End;
  end.outcome = QueltLoc::Get("dialogues.end.defaultOutcome");
  end.tone = DialogueNode::Success;
  dialogue.start = line.id;
  dialogue.links = {{line.id, "", end.id}};
  dialogue.layout[line.id] = {160, 80};
  dialogue.layout[end.id] = {480, 80};
  return dialogue;
}

LibraryHeader DialogueLibrary::Header(const DialogueDef& dialogue) {
  LibraryHeader header{.title = dialogue.title, .sub = dialogue.settings.display};
  for (const std::string& language : dialogue.languages) header.tags.push_back("lang:" + language);
  for (const DialogueSpeaker& speaker : dialogue.speakers) {
    if (speaker.kind == DialogueSpeaker::Character && !speaker.defaultCharacter.empty())
      header.uses.push_back(QueltLibraryUsage::Item("characters", speaker.defaultCharacter));
  }
  // Motions are gathered from the steps, then their variants, then their animation actions. Empty
  // and repeated names are passed on as they are.
  std::vector<std::string> motions;
  for (const DialogueNode& node : dialogue.nodes) motions.push_back(node.gesture);
  for (const DialogueNode& node : dialogue.nodes) {
    for (const DialogueLine& variant : node.variants) motions.push_back(variant.gesture);
  }
  for (const DialogueNode& node : dialogue.nodes) {
    for (const DialogueAction& action : node.actions) {
      if (action.kind == DialogueAction::Animation) motions.push_back(action.anim);
    }
  }
  std::ranges::move(QueltLibraryUsage::Animations(motions), std::back_inserter(header.uses));
  for (const DialogueNode& node : dialogue.nodes) {
    if (!node.condition || node.condition->kind != DialogueCondition::Outcome) continue;
    // An empty id means this same dialogue, so neither that nor its own id counts as a use of
    // another.
    const std::string& other = node.condition->dialogue;
    if (!other.empty() && other != dialogue.id)
      header.uses.push_back(QueltLibraryUsage::Item(DialogueDef::Kind, other));
  }
  return header;
}

void DialogueLibrary::NameAsCopy(DialogueDef& dialogue) {
  // Walks a temporary copy of the titles, because Set writes to the original during the loop.
  for (const auto& [language, title] : LocText(dialogue.title).ByLanguage)
    dialogue.title.Set(language, QueltLoc::GetIn(language, "dialogues.copyName", {title}));
}

void DialogueLibrary::Boot() { Library().Listen(); }

}  // namespace Quelt::Creator
