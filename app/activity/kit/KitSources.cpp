// Notices when the player here meets something that gives a clue.
#include "app/activity/cards/InfoCard.h"
#include "app/activity/characters/QueltCharacterSpeech.h"
#include "app/activity/dialogues/DialogueRun.h"
#include "app/activity/documents/DocPages.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/RevealRules.h"
#include "app/activity/hands/ItemLookCloser.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/roles/RoleRows.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// Exactly this distance still counts as heard: HearPhrase turns away what is farther.
constexpr float Hearing = 15;  // metres within which one hears a character

void FoundCard(QueltInfo& card, const char* how) {
  if (card.block().clue) QueltKit::Found(card.Clue(), QueltLoc::Get(how, {card.PlainName()}));
}

// An item gives its clue on one occasion alone, the one named in clueWhen. If that is ClueOnLook,
// picking the item up comes through here with ClueOnTake and gives nothing.
void FoundItem(const ItemDef& item, const char* when, const char* how) {
  if (!item.clue || item.clueWhen != when) return;
  QueltKit::Found({.def = *item.clue,
                   .kind = SceneClue::Item,
                   .where = QueltLoc::Get("kit.source.item", {item.Name()}),
                   .picture = item.icon},
                  QueltLoc::Get(how, {item.Name()}));
}

// The unit's own definition goes first, and the item in the room is asked only when the unit has
// none. The item may be null; with neither at hand, nothing is found.
void HearTaken(QueltItem* item, const ItemUnit& unit, bool) {
  std::shared_ptr<const ItemDef> def = unit.Def();
  if (!def && item) def = item->Def();
  if (def) FoundItem(*def, ItemDef::ClueOnTake, "kit.source.pickedUp");
}

void HearLook(const ItemDef& item) { FoundItem(item, ItemDef::ClueOnLook, "kit.source.lookedAt"); }

// Somebody may speak in a film, or beside it: its notice doesn't lie over the picture.
Task<> FindAfterFilm(Ref<QueltCharacter> speaker, SceneClue clue) {
  while (speaker && Quiet::Now() && !(*UI::ScreenPlaces::WindowOpen)()) co_await NextFrame();
  // Asked again after the wait: a character that went away during the film gives no clue. The clue
  // is held by value, because the phrase it was made from needn't last beyond the first wait.
  if (speaker) QueltKit::Found(clue);
}

void HearPhrase(QueltCharacter& character, const CharacterPhrase& phrase) {
  // What is said while the loading cover shows gives no clue, and isn't made up for afterwards.
  if (!phrase.clue || *UI::QueltLoadingCover::IsShowing) return;
  const PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  // Without a player there is no distance to measure, and the phrase counts as heard.
  if (player && (player->node().position() - character.node().position()).Length() > Hearing) return;
  FindAfterFilm(Ref<QueltCharacter>(character), {.def = *phrase.clue,
                                                 .kind = SceneClue::Phrase,
                                                 .where = character.Name(),
                                                 .picture = character.Def() ? character.Def()->thumb : ""})
      .Forget();
}

void HearLine(const DialogueDef& dialogue, const DialogueNode& node) {
  if (!node.clue) return;
  // A line whose speaker isn't found names the dialogue as its source instead.
  const DialogueSpeaker* speaker = dialogue.Speaker(node.speaker);
  QueltKit::Found({.def = *node.clue, .kind = SceneClue::Line, .where = speaker ? speaker->Name() : dialogue.Name()});
}

void HearReply(const DialogueDef& dialogue, const DialogueReply& reply) {
  if (!reply.clue) return;
  QueltKit::Found(
      {.def = *reply.clue, .kind = SceneClue::Reply, .where = QueltLoc::Get("kit.source.reply", {dialogue.Name()})});
}

void HearWords(const DocView& document, const DocClue& clue) {
  // A sheet is known by its sheet id and any other document by its whole reference; the clue's
  // identity is built on this together with the block.
  const std::string id = DocRef::IsSheet(document.reference) ? DocRef::SheetId(document.reference) : document.reference;
  QueltKit::Found({.def = QueltClues::OfDocument(id, clue.block, document.title, clue.words),
                   .kind = SceneClue::Doc,
                   .where = QueltLoc::Get("kit.source.doc", {document.title})});
}

// Documents that can be read from then on.
std::vector<RevealRules::Choice> RulesOfClues() {
  // Lists every clue of the scene as a condition for showing a document. The word before the colon
  // matches the id of the kind that ListenToSources puts into RevealRules::Kinds: a clue "x"
  // becomes "clue:x".
  std::vector<RevealRules::Choice> rules;
  for (const SceneClue& clue : QueltClues::All(QueltClues::Editing))
    rules.push_back({"clue:" + clue.def.id, QueltLoc::Get("docs.reveal.clue", {clue.def.Title()})});
  return rules;
}

// ---- the card's button

void KeepCard(QueltInfo& card) {
  // A card can have several pictures; the note takes the first, or none if there are none.
  const InfoBlock& block = card.block();
  QueltKit::Pin({.kind = NotePin::Info,
                 .reference = KitParts::SubjectOf(card.element()),
                 .title = card.Title(),
                 .text = block.text.Get(),
                 .picture = block.pictures.empty() ? "" : block.pictures.front()});
}

// Offers KeepCard to the cards while there is a notebook to keep them in. It is taken back only if
// it is still the one set, so a handler that somebody else put there stays.
void Lend() {
  if (QueltKit::HasTool(KitSettings::Notebook))
    InfoCard::Keep = Action<QueltInfo&>(&KeepCard);
  else if (*InfoCard::Keep == Action<QueltInfo&>(&KeepCard))
    InfoCard::Keep = Action<QueltInfo&>();
}

// A card can close, or open, with its clue.
void RefreshCards() {
  // Cards without a clue are passed over, as finding one can't change them.
  if (!InfoCard::IsOpen()) return;
  for (const QueltInfo* card : QueltInfo::Present()) {
    if (card->block().clue) InfoCard::Changed(*card);
  }
}

// ---- with which clues a role begins

void BuildStart(Node& section, QueltPlayerSetupPanel& panel) {
  CreatorUI::Label(section, "kit.role.clues", TextRole::BodyStrong);
  const std::vector<SceneClue> clues = QueltClues::All(QueltClues::Editing);
  if (clues.empty()) {
    CreatorUI::Hint(section, "kit.role.clues.none");
    return;
  }
  CreatorUI::Hint(section, "kit.role.clues.hint");
  // The chips work on pairs of id and title. The function at the end hands out the role's own list
  // by reference, so a choice lands in the role itself.
  RoleRows::Things found;
  for (const SceneClue& clue : clues) found.push_back({clue.def.id, clue.def.Title()});
  RoleRows::Chips(section, panel, found, [](RoleDef& role) -> std::vector<std::string>& { return role.does.clues; });
}

}  // namespace

// Ties the places where clues turn up to the functions above, which bring them all to
// QueltKit::Found. Meant to run once: each further call would add the listeners again.
void KitParts::ListenToSources() {
  QueltInfo::Looked->Listen(Action<QueltInfo&>([](QueltInfo& card) { FoundCard(card, "kit.source.looked"); }));
  QueltInfo::FilmWatched->Listen(Action<QueltInfo&>([](QueltInfo& card) { FoundCard(card, "kit.source.watched"); }));
  QueltItemRoom::Taken->Listen(Action<QueltItem*, const ItemUnit&, bool>(&HearTaken));
  ItemLookCloser::Shown->Listen(Action<const ItemDef&>(&HearLook));
  QueltCharacterSpeech::Said->Listen(Action<QueltCharacter&, const CharacterPhrase&>(&HearPhrase));
  DialogueRun::LineHeard->Listen(Action<const DialogueDef&, const DialogueNode&>(&HearLine));
  DialogueRun::ReplyChosen->Listen(Action<const DialogueDef&, const DialogueReply&>(&HearReply));
  QueltDocs::ClueRead->Listen(Action<const DocView&, const DocClue&>(&HearWords));
  QueltKit::ToolsChanged->Listen(Action<>(&Lend));
  QueltKit::Changed->Listen(Action<>(&RefreshCards));
  // The listener hears of later changes only, so the state at the start is set by hand.
  Lend();
  QueltPlayerSetupPanel::AddRoleRow(QueltPlayerSetupPanel::Tab::Does, &BuildStart);
  RevealRules::Kinds->Put(
      {.id = "clue", .all = &RulesOfClues, .met = [](std::string_view clue) { return QueltKit::Has(nullptr, clue); }});
}

}  // namespace Quelt::Creator
