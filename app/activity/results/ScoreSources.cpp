/*
 * Connects what happens in dialogues, drop spots, hunts, controls, clues, documents and zones with
 * scoring. Boot registers the rows of a table with ScoreEvents and attaches a Hear function to
 * each source's event; these functions put together a ScoreHappened and raise it under the id of a
 * row. The same rows supply the targets and details a maker can choose from, and two of them a
 * check that works out an event's value anew from what this device knows. A second table ties
 * badges to such events. Ids and details are plain strings, so both sides have to spell them
 * alike.
 */
#include "app/activity/results/ScoreSources.h"

#include "app/activity/clues/QueltClues.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRun.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/studio/DocChoices.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Underway.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Choice = ScoreEventDef::Choice;
using Choices = std::vector<Choice>;
using People = ScoreEvents::People;
using UI::QueltLoc;

namespace {

void SortByName(Choices& choices) {
  std::ranges::sort(choices,
                    [](const Choice& one, const Choice& other) { return Text::Order(one.label, other.label) < 0; });
}

template <class Thing>
std::string NameOf(const Thing& thing) {
  // Decided while compiling: a type with Title(), as hunts have, uses it, and the others must have
  // Name().
  if constexpr (requires { thing.Title(); })
    return thing.Title();
  else
    return thing.Name();
}

// Those of the space, by name.
template <class Thing>
Choices Present() {
  Choices choices;
  for (const Thing* thing : Thing::Present()) choices.push_back({thing->Id(), NameOf(*thing)});
  SortByName(choices);
  return choices;
}

// ---- dialogues

Choices Dialogues() {
  Choices choices;
  for (const DialogueDef& dialogue : QueltDialogues::Here()) choices.push_back({dialogue.id, dialogue.title.Get()});
  return choices;
}

std::string Shortened(const std::string& words) {
  // The three dots are added to what is kept: a text of 40 stays whole, one of 41 becomes its
  // first 38 and the dots.
  constexpr size_t Most = 40, Kept = 38;
  return Text::Length(words) > Most ? std::string(Text::Cut(words, Kept)) + "..." : words;
}

// Each id is the node and the reply with a slash between, the same form that HearReply raises and
// CheckReply takes apart. Only choice nodes are listed, and an unknown dialogue gives an empty
// list.
Choices Replies(const std::string& id) {
  Choices choices;
  const auto dialogue = QueltDialogues::Library().FindHere(id);
  if (!dialogue) return choices;
  for (const DialogueNode& node : dialogue->nodes) {
    if (node.type != DialogueNode::Choice) continue;
    for (const DialogueReply& reply : node.replies)
      choices.push_back({node.id + "/" + reply.id, Shortened(reply.text.Get())});
  }
  return choices;
}

Choices Endings(const std::string& id) {
  Choices choices;
  if (const auto dialogue = QueltDialogues::Library().FindHere(id)) {
    for (const DialogueNode& node : dialogue->nodes) {
      const Choice ending{node.outcome, node.outcome};
      // Several end nodes may share an outcome, which is listed once. The outcome is both id and
      // label, as HearDialogueEnd raises it as the detail.
      if (node.type == DialogueNode::End && !node.outcome.empty() && !std::ranges::count(choices, ending))
        choices.push_back(ending);
    }
  }
  // Leaving is possible in any dialogue, so this entry is there even if the dialogue isn't found.
  choices.push_back({DialogueRun::Left, QueltLoc::Get("flow.dialogues.left")});
  return choices;
}

void SetWorth(ScoreHappened& happened, const DialogueDef& dialogue, const DialogueNode& node,
              const DialogueReply& reply) {
  // Points for the score and the measure for the skill are kept apart. With replies worth 1, 3 and
  // 5 and the one for 3 chosen, earned is 3 and possible 5; value is 3 only if the dialogue gives
  // points and the reply isn't marked percent, otherwise 0. As possible starts at 0, it never
  // falls below that, even if all replies cost points.
  happened.value = dialogue.settings.points && !reply.percent ? reply.points : 0;
  happened.skill = reply.skill;
  happened.earned = reply.points;
  happened.possible = 0;
  for (const DialogueReply& one : node.replies) happened.possible = std::max(happened.possible, one.points);
}

void HearReply(const DialogueDef& dialogue, const DialogueNode& node, const DialogueReply& reply,
               const People& people) {
  ScoreHappened happened{.id = "dialogue.choice",
                         .target = dialogue.id,
                         .detail = node.id + "/" + reply.id,
                         .why = {"score.why.reply", {dialogue.title.Get()}}};
  SetWorth(happened, dialogue, node, reply);
  ScoreEvents::Raise(std::move(happened), people);
}

PerRun<Underway<DialogueLibrary::Typed>> reading;

// Has three answers: true or false once the dialogue is known, and nullopt while it is still being
// read. The read is kept under the dialogue's id, so asking again picks up the same one.
std::optional<bool> CheckReply(const RoomPlayer&, ScoreHappened& happened) {
  DialogueLibrary::Typed dialogue = DialogueLibrary::Library().Known(happened.target);
  if (!dialogue) {
    const auto read = reading->Get(happened.target, [&] { return DialogueLibrary::Resolve(happened.target); });
    if (!read) return std::nullopt;
    dialogue = *read;
  }
  // "n1/r2" is split into node "n1" and reply "r2" at the first slash. A missing dialogue, node,
  // slash or reply leaves a null pointer, and the answer is false.
  const size_t slash = happened.detail.find('/');
  const DialogueNode* node = dialogue ? dialogue->Node(happened.detail.substr(0, slash)) : nullptr;
  const DialogueReply* reply =
      node && slash != std::string::npos ? node->Reply(happened.detail.substr(slash + 1)) : nullptr;
  // Replaces the numbers the event came with by those worked out from the dialogue itself, in the
  // same way as HearReply does.
  if (reply) SetWorth(happened, *dialogue, *node, *reply);
  return reply != nullptr;
}

void HearDialogueEnd(const DialogueDef& dialogue, const std::string& outcome, const People& people) {
  ScoreEvents::Raise({.id = "dialogue.end",
                      .target = dialogue.id,
                      .detail = outcome,
                      .why = {"score.why.dialogueEnd", {dialogue.title.Get(), outcome}}},
                     people);
}

// The device that drives a dialogue speaks for all who take part.
bool TalkTogether(const RoomPlayer* by, const ScoreHappened& happened) {
  if (!by || !happened.id.starts_with("dialogue.")) return false;
  // Looks for a shared run of this very dialogue that is driven by this person and includes each
  // of the actors. One actor who isn't in the run is enough to refuse, and entries that can't be
  // read as a state are passed over.
  return std::ranges::any_of(Net::RoomInfoStartingWith(SharedRun::Prefix), [&](const auto& entry) {
    const auto state = Record::Read<SharedState>(entry.second, Record::Blocks);
    return state && state->dialogue == happened.target && state->runner == by->person &&
           std::ranges::all_of(happened.actors, [&](int actor) { return state->Has(actor); });
  });
}

// ---- things in the space

void TellPut(const QueltDropSpot& spot, const ItemUnit& unit, RoomPlayer* by, bool right) {
  // The item may have no definition here; the event is raised all the same, with an empty name in
  // its reason.
  const auto item = unit.Def();
  ScoreEvents::Raise(
      {.id = right ? "spot.right" : "spot.wrong",
       .target = spot.Id(),
       .why = {right ? "score.why.spotRight" : "score.why.spotWrong", {item ? item->Name() : "", spot.Name()}}},
      {by});
}

void HearRefused(QueltDropSpot& spot, const ItemUnit& unit, RoomPlayer* by) { TellPut(spot, unit, by, false); }

void HearSpot(QueltDropSpot& spot, const SpotEntry& entry, RoomPlayer* by, bool completes) {
  // Told before the completion. A wrong last thing has then already been raised as spot.wrong,
  // which is the slip of the SpotClean badge, when spot.complete follows.
  TellPut(spot, entry.unit, by, entry.right);
  if (!completes) return;
  ScoreEvents::Raise({.id = "spot.complete",
                      .target = spot.Id(),
                      .value = spot.Total(),
                      .why = {"score.why.spotComplete", {spot.Name()}}},
                     {by});
}

// Only into a spot of one's own does one put things by oneself. Its total can't be more than the things that are known
// here are worth.
std::optional<bool> CheckSpot(const RoomPlayer&, ScoreHappened& happened) {
  const QueltDropSpot* spot = QueltDropSpot::Find(happened.target);
  if (!spot || !spot->block().IsPersonal()) return false;
  // HearSpot names no skill, so one that comes with the event is dropped.
  happened.skill.clear();
  const DropSpotBlock& block = spot->block();
  // A spot that adds up no property has no total to give.
  if (block.total.empty()) happened.value = 0;
  bool known = false;
  // Both start at 0, so the range includes an empty spot: things worth 2 and 5 give 0 to 5, not 2
  // to 5. Negative worths widen it downwards.
  float least = 0, most = 0;
  for (const QueltItem* item : QueltItem::Present()) {
    const auto value = item->Value(block.total);
    if (!value) continue;
    known = true;
    least = std::min(least, ItemProperty::AsNumber(*value));
    most = std::max(most, ItemProperty::AsNumber(*value));
  }
  constexpr int Many = 100;  // where as many fit as come
  // The larger of what fits and what is asked for. With things worth -1, 2 and 5, room for 4 and a
  // goal of 3, there are 4 places and the total is kept between -4 and 20, so 50 becomes 20.
  // Without a limit, 100 places are assumed.
  const auto places = static_cast<float>(std::max(block.holds > 0 ? block.holds : Many, block.goal));
  if (known) happened.value = std::clamp(happened.value, least * places, most * places);
  return true;
}

void HearFind(QueltHunt& hunt, RoomPlayer* by) {
  ScoreEvents::Raise({.id = "hunt.found", .target = hunt.Id(), .why = {"score.why.huntFound", {hunt.Title()}}}, {by});
}

void HearHuntDone(QueltHunt& hunt, const std::string& who) {
  // The event also tells of others who are done; only this player's own finish is raised here.
  if (who == "me")
    ScoreEvents::Raise({.id = "hunt.done", .target = hunt.Id(), .why = {"score.why.huntDone", {hunt.Title()}}});
}

void HearZone(QueltZone& zone) {
  ScoreEvents::Raise({.id = "zone.entered", .target = zone.Id(), .why = {"score.why.zone", {zone.Name()}}});
}

// The unnamed argument is part of the event's signature, which Hear needs in full.
void HearControl(QueltControl& control, const ItemUnit*) {
  ScoreEvents::Raise(
      {.id = "control.used", .target = control.Id(), .why = {"score.why.controlUsed", {control.Name()}}});
}

void HearCode(QueltControl& control, bool right, float) {
  ScoreEvents::Raise({.id = right ? "code.right" : "code.wrong",
                      .target = control.Id(),
                      .why = {right ? "score.why.codeRight" : "score.why.codeWrong", {control.Name()}}});
}

Choices Clues() {
  Choices choices;
  for (const SceneClue& clue : QueltClues::All()) choices.push_back({clue.def.id, clue.def.title.Get()});
  return choices;
}

Choices Documents() {
  Choices choices;
  for (const NamedRecord& document : DocChoices::All()) choices.push_back({document.id, document.name});
  return choices;
}

void HearRead(const std::string& document) {
  ScoreEvents::Raise(
      {.id = "doc.read", .target = document, .why = {"score.why.docRead", {QueltDocs::NameOf(document)}}});
}

Choices ClueCategories() {
  // This entry stands for all categories, and is the only one as long as there are no kit
  // settings.
  Choices choices{{"", QueltLoc::Get("score.badges.allCategories")}};
  const KitSettings* kit = KitSettings::Now();
  for (const ClueCategory& category : kit ? kit->categories : std::vector<ClueCategory>())
    choices.push_back({category.id, category.name.Get()});
  return choices;
}

// All who share a notebook hear of it, and it counts for whoever found it.
void HearClue(const std::string& id) {
  const auto clue = QueltClues::Find(id);
  // The mark is set only if the notebook has the clue and the entry was made by an account other
  // than AccountOf(nullptr). A clue that can't be found still raises the event, with its id in
  // place of a title.
  const NoteClue* note = QueltKit::Book().Clue(id);
  ScoreEvents::Raise({.id = "clue.found",
                      .target = id,
                      .why = {"score.why.clue", {clue ? clue->def.title.Get() : id}},
                      .forBadges = note && note->by != Net::AccountOf(nullptr)});
}

bool HasAllClues(const BadgeDef& badge, const RoomPlayer* player) {
  const std::vector<SceneClue> all = QueltClues::All();
  // A badge without a target takes in the clues of all categories.
  const auto fits = [&](const SceneClue& clue) { return badge.target.empty() || clue.def.category == badge.target; };
  // The first test is needed because all_of is true for an empty list: a category without clues
  // would otherwise give its badge to everyone.
  return std::ranges::any_of(all, fits) && std::ranges::all_of(all, [&](const SceneClue& clue) {
           return !fits(clue) || QueltKit::Has(player, clue.def.id);
         });
}

// Others may stand in dialogues and documents that this device hasn't read yet.
Task<> GiveForClues(BadgeDef badge, Ref<RoomPlayer> player) {
  // The badge is held by value and the player by a Ref, since the caller's references need not
  // last until the loading is done.
  co_await QueltClues::Load();
  // Asked again, as loading can bring up clues the player doesn't have, and the player may have
  // left in the meantime.
  if (player && HasAllClues(badge, player.Get())) QueltScore::GiveBadge(badge.id, {player.Get()});
}

// Always answers false, because the decision isn't ready yet: GiveForClues gives the badge itself
// once all clues are loaded. The first look saves that loading for a player who already lacks a
// known clue.
bool LookForClues(const BadgeDef& badge, const ScoreHappened&, RoomPlayer* player) {
  if (player && HasAllClues(badge, player)) GiveForClues(badge, Ref<RoomPlayer>(*player)).Forget();
  return false;
}

// As the panel lists them.
const std::vector<ScoreEventDef>& Rows() {
  // Built once, on the first call, and kept until the program ends, so the reference handed out
  // stays valid. An id has to match the one raised by a Hear function; the compiler can't notice
  // if they differ.
  static const std::vector<ScoreEventDef> rows{
      {.id = "dialogue.choice",
       .targets = &Dialogues,
       .details = &Replies,
       .detailKey = "score.detail.reply",
       .valueKey = "score.value.replyPoints",
       .check = &CheckReply,
       .triggers = {"trigger_dialogue_reply", "trigger_dialogue_ends"}},
      {.id = "dialogue.end", .targets = &Dialogues, .details = &Endings, .detailKey = "score.detail.ending"},
      {.id = "spot.right", .targets = &Present<QueltDropSpot>},
      {.id = "spot.wrong", .targets = &Present<QueltDropSpot>},
      {.id = "spot.complete",
       .targets = &Present<QueltDropSpot>,
       .valueKey = "score.value.spotTotal",
       .check = &CheckSpot},
      {.id = "hunt.found", .targets = &Present<QueltHunt>},
      {.id = "hunt.done", .targets = &Present<QueltHunt>},
      {.id = "control.used", .targets = &Present<QueltControl>},
      {.id = "code.right", .targets = &Present<QueltControl>},
      {.id = "code.wrong", .targets = &Present<QueltControl>},
      {.id = "clue.found", .targets = &Clues},
      {.id = "doc.read", .targets = &Documents},
      {.id = "zone.entered", .targets = &Present<QueltZone>},
  };
  return rows;
}

// The first condition rests on an event and a slip, the second on a function that looks at the
// player's clues whenever one is found.
const std::vector<BadgeCondition>& Badges() {
  static const std::vector<BadgeCondition> rows{
      {.when = BadgeDef::SpotClean,
       .event = "spot.complete",
       .slip = "spot.wrong",
       .targetKey = "score.badges.spot",
       .targets = &Present<QueltDropSpot>},
      {.when = BadgeDef::AllClues,
       .event = "clue.found",
       .targetKey = "score.badges.category",
       .targets = &ClueCategories,
       .holds = &LookForClues},
  };
  return rows;
}

// The arguments are deduced from the event and the function alike, so a function whose parameters
// differ from the event's doesn't compile.
template <class... Args>
void Hear(PerRun<Event<Args...>>& event, void (*row)(Args...)) {
  event->Listen(Action<Args...>(row));
}

}  // namespace

void ScoreSources::Boot() {
  AddQuizzes();
  *ScoreEvents::Conditions = Badges();
  // The assignment above replaces the whole list of conditions, so whatever adds one has to run
  // after it.
  AddTasks();
  // Rows are registered before the listeners are attached, so that no event can be raised before
  // its row is known.
  for (const ScoreEventDef& row : Rows()) ScoreEvents::Register(row);
  Hear(DialogueRun::Decided, &HearReply);
  Hear(DialogueRun::Over, &HearDialogueEnd);
  Hear(QueltDropSpot::Settled, &HearSpot);
  Hear(QueltDropSpot::Refused, &HearRefused);
  Hear(QueltHunt::Settled, &HearFind);
  Hear(QueltHunt::Done, &HearHuntDone);
  Hear(QueltControl::Used, &HearControl);
  Hear(QueltControl::CodeEntered, &HearCode);
  Hear(QueltKit::ClueAdded, &HearClue);
  Hear(QueltDocs::Finished, &HearRead);
  Hear(QueltZonePresence::LocalEntered, &HearZone);
  ScoreEvents::Together->Add(&TalkTogether);
}

}  // namespace Quelt::Creator
