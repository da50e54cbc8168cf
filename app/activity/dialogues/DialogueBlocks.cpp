// The blocks that start and stop dialogues, and those that hear of them.
#include "app/activity/dialogues/DialogueBlocks.h"

#include <set>

#include "app/activity/characters/CharacterBlocks.h"
#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/dialogues/DialogueOwnRuns.h"
#include "app/activity/dialogues/DialogueTalk.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/flow/PersonLists.h"
#include "app/activity/flow/PersonValues.h"
#include "app/backend/session/PersonMemory.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/UseWords.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Options = DropdownList::Options;
using Shared = CreatorFlowBlocks;
using UI::QueltLoc;

namespace {

// The star matches each ending, and default leaves the mode of the options as it is.
constexpr const char *AnyOutcome = "*", *UsualMode = "default";
constexpr const char* Had = "dialogue";    // with its points
constexpr const char* GroupTalk = "talk";  // that a script waits for
// Lists that depend on the dialogues in the library. The list of modes doesn't, so it is left out.
constexpr const char* Lists[] = {"creator.dialogues", "creator.dialogue_outcomes", "creator.dialogue_replies",
                                 "creator.dialogue_events"};

void ListsChanged() {
  for (const char* list : Lists) DynamicDropdownRegistry::Changed(list);
}

QueltDialogues::Dialogue Known(const std::string& id) { return QueltDialogues::Library().FindHere(id); }

// ---- what one can choose

Options Dialogues() {
  std::vector<std::pair<std::string, std::string>> named;
  // The name is taken once per dialogue and kept beside the id, since the sort needs names and the
  // list gives ids.
  for (const DialogueDef& dialogue : QueltDialogues::Here()) named.emplace_back(dialogue.Name(), dialogue.id);
  std::ranges::stable_sort(named, [](const auto& a, const auto& b) { return Text::Order(a.first, b.first) < 0; });
  Options ids;
  for (auto& [name, id] : named) ids.push_back(std::move(id));
  for (const QueltCharacter* character : QueltCharacter::Present()) {
    // A reference may carry more after an @: d1@x gives d1. Without one, find returns npos and
    // substr keeps the whole.
    const std::string reference = DialogueTalk::DialogueOf(*character), id = reference.substr(0, reference.find('@'));
    // Dialogues that characters hold but Here doesn't give come after the sorted ones, each once.
    if (!id.empty() && std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
  }
  return ids;
}
std::string SayDialogue(const std::string& id, const std::string&) {
  if (id.empty()) return id;
  return QueltDialogues::Library().NameOf(id);
}

void AddOnce(Options& all, const std::string& one) {
  if (!one.empty() && std::ranges::find(all, one) == all.end()) all.push_back(one);
}

Options OutcomesOf(const std::string& id) {
  // Without a dialogue the star stands alone. With ends won, lost and won again the list is star,
  // won, lost, then Left; a dialogue that isn't found still gets star and Left.
  Options outcomes{AnyOutcome};
  if (id.empty()) return outcomes;
  if (const auto dialogue = Known(id)) {
    for (const DialogueNode& node : dialogue->nodes) {
      if (node.type == DialogueNode::End) AddOnce(outcomes, node.outcome);
    }
  }
  AddOnce(outcomes, DialogueRun::Left);
  return outcomes;
}
std::string SayOutcome(const std::string& outcome, const std::string&) {
  return outcome == AnyOutcome          ? QueltLoc::Get("flow.dialogues.anyOutcome")
         : outcome == DialogueRun::Left ? QueltLoc::Get("flow.dialogues.left")
                                        : outcome;
}

Options RepliesOf(const std::string& id) {
  Options replies;
  const auto dialogue = Known(id);
  if (!dialogue) return replies;
  for (const DialogueNode& node : dialogue->nodes) {
    if (node.type != DialogueNode::Choice) continue;
    // A reply is looked up within its node, so the value holds both ids, as in n3/r1. ReplyTrigger
    // builds the same form to compare.
    for (const DialogueReply& reply : node.replies) replies.push_back(node.id + "/" + reply.id);
  }
  return replies;
}
std::string SayReply(const std::string& value, const std::string& id) {
  const size_t slash = value.find('/');
  // Without a slash or a dialogue there is nothing to look up, and the value is shown as it
  // stands.
  if (slash == std::string::npos || id.empty()) return value;
  const auto dialogue = Known(id);
  if (!dialogue) return QueltDialogues::Library().NameOf(id);  // why there are no words yet
  const DialogueNode* node = dialogue->Node(value.substr(0, slash));
  const DialogueReply* reply = node ? node->Reply(value.substr(slash + 1)) : nullptr;
  if (!reply) return QueltLoc::Get("library.name.deleted");
  const std::string words = reply->text.Get();
  // Up to 32 letters stay whole; 40 become the first 30 and three dots.
  return "\"" + (Text::Length(words) > 32 ? Text::Cut(words, 30) + "..." : words) + "\"";
}

Options EventsOf(const std::string& id) {
  // Several nodes may fire the same event; the list names it once, as the trigger compares names
  // and not nodes.
  Options names;
  const auto dialogue = Known(id);
  if (!dialogue) return names;
  for (const DialogueNode& node : dialogue->nodes) {
    for (const DialogueAction& action : node.actions) {
      if (action.kind == DialogueAction::Event) AddOnce(names, action.name);
    }
  }
  return names;
}

Options Modes() {
  Options modes{UsualMode};
  modes.insert(modes.end(), DialogueModes::All.begin(), DialogueModes::All.end());
  return modes;
}
std::string SayMode(const std::string& mode, const std::string&) {
  return QueltLoc::Get(mode == UsualMode ? "flow.dialogues.mode.default" : "dialogues.mode." + mode);
}

void RegisterLists() {
  DynamicDropdownRegistry::Register("creator.dialogues", {.options = &Dialogues, .say = &SayDialogue});
  // options serves the field while no dialogue is chosen, optionsFor once one is. Without a
  // dialogue the endings still offer the star, whereas replies and events have nothing to offer.
  DynamicDropdownRegistry::Register(
      "creator.dialogue_outcomes",
      {.options = [] { return OutcomesOf(""); }, .optionsFor = &OutcomesOf, .say = &SayOutcome});
  DynamicDropdownRegistry::Register(
      "creator.dialogue_replies", {.options = [] { return Options(); }, .optionsFor = &RepliesOf, .sayFor = &SayReply});
  DynamicDropdownRegistry::Register("creator.dialogue_events",
                                    {.options = [] { return Options(); }, .optionsFor = &EventsOf});
  DynamicDropdownRegistry::Register("creator.dialogue_modes", {.options = &Modes, .say = &SayMode});
  QueltDialogues::Library().MineChanged.Listen(Action<>(&ListsChanged));
}

// ---- what blocks do

std::vector<int32_t> PeopleOf(const Choice& audience, const ScriptRun& run) {
  std::vector<int32_t> people;
  // A null player becomes 0, the number that StopDialogue uses for the one person offline.
  for (const RoomPlayer* player : Shared::PlayersOf(audience, run)) people.push_back(player ? player->person : 0);
  return people;
}

QueltCharacter* CharacterIn(const Choice& character, std::string_view block) {
  // An empty field means no character and isn't passed on to Of.
  return character.empty() ? nullptr : CharacterFlowBlocks::Of(character, block);
}

// Waits for a group's talk. It is found anew by its id in each frame, since the run may be dropped
// between two frames; a talk that is gone counts as over.
Task<> UntilOver(std::string group, Cancel cancel) {
  const auto goesOn = [&] {
    const SharedRun* talk = SharedRuns::Find(group);
    return talk && !talk->State().HasEnded();
  };
  while (goesOn()) co_await NextFrame(cancel);
}

Task<> StartDialogue(ScriptRun run, Choice dialogue, Choice character, Choice audience, Choice mode,
                     std::optional<Choice> wait) {
  // Taken before the first co_await, because another script may be entering by the time this one
  // goes on.
  const Own<RunningScript> script(ScriptEngine::Entering());
  const Ref<QueltCharacter> with(character.empty() ? nullptr : QueltCharacter::Get(character));
  // A dialogue for the person who set it off here waits until their screen is free; with other
  // audiences this step is skipped.
  if (ScriptAuthority::ParseAudience(audience) == Audience::TriggeringPlayer && run.TriggeredHere())
    co_await ScreenBusy::UntilFree(run.Token);
  DialogueOptions options{.with = with, .key = Secure::HexId().substr(0, 10)};
  // A copy, since options is moved into Start and the key is needed at the end.
  const std::string key = options.key;
  if (Net::Online()) options.people = PeopleOf(audience, run);
  const Audience whom = ScriptAuthority::ParseAudience(audience);
  if (whom.IsGroup()) options.whom = whom.Write();
  // False where a personal run starts it for the one who triggered it; another audience, or a run
  // that isn't personal, gives true.
  options.late = whom != Audience::TriggeringPlayer || !run.IsPersonal();
  if (mode != UsualMode) options.mode = mode;
  const Own<DialogueHandle> handle = co_await QueltDialogues::Start(dialogue, std::move(options)).Until(run.Token);
  if (!handle) {
    Shared::Missing("Start dialogue", "it could not start (no dialogue, or its character is busy).");
    co_return;
  }
  if (!WaitChosen(wait)) co_return;
  // A group's talk is waited for by its run id under GroupTalk, which RegisterDialogueBlocks ties
  // to UntilOver.
  if (handle->shared) co_return co_await LastingScripts::Until(script, run.Token, GroupTalk, handle->shared->RunId);
  // The destructor forgets the run on each way out of the wait, also when the token cancels it. It
  // refers to key, which is declared earlier and so outlives it.
  struct Forgotten {
    const std::string& key;
    ~Forgotten() { DialogueOwnRuns::Forget(key); }
  } const forgotten{key};
  while (!handle->Over()) co_await NextFrame(run.Token);
}

void StopDialogue(ScriptRun run, Choice dialogue, Choice audience) {
  if (dialogue.empty()) return;
  const std::vector<int32_t> people = Net::Online() ? PeopleOf(audience, run) : std::vector<int32_t>{0};
  // The same dialogue may run as someone's own and as a group's, so both kinds are stopped.
  DialogueOwnRuns::Stop(dialogue, people);
  SharedRuns::Stop(dialogue, people);
}

void SetDialogue(ScriptRun, Choice character, Choice dialogue) {
  if (const QueltCharacter* found = CharacterIn(character, "Set the dialogue")) DialogueTalk::Set(*found, dialogue);
}

void AllowUse(ScriptRun run, Choice target, std::optional<Choice> action, Choice audience) {
  const Node* thing = run.Target(target, "Can be used");
  const auto* element = thing ? thing->Get<RuntimeMadeObject>() : nullptr;
  // The list is kept by objectApiID, so a thing without one can't be entered.
  if (!element || element->objectApiID.empty())
    return Shared::Missing("Can be used", "no such placed object in this scene.");
  // The list holds those who may not use the thing, hence the negation: switching use on sets
  // false.
  PersonLists::Set(PersonLists::MayNotUse, element->objectApiID, !Shared::IsOn(action),
                   Shared::PlayersOrAll(audience, run));
}

void OfferTalk(ScriptRun run, Choice character, std::optional<Choice> action, Choice audience) {
  // Here the list names those who get the offer, so the value isn't turned round as in AllowUse.
  if (const QueltCharacter* found = CharacterIn(character, "Offers to talk"))
    PersonLists::Set(PersonLists::OfferedTalks, found->Id(), Shared::IsOn(action), Shared::PlayersOrAll(audience, run));
}

// ---- what scripts hear

// What a group hears and picks is told on every device: the script runs once, and is about its people.
class DialogueTrigger : public FeatureTrigger {
 protected:
  explicit DialogueTrigger(BlockParameters& inputs) : dialogue_(inputs.GetDropdown("dialogue")) {}
  // A shared talk fires for the room with a run about its people; a person's own takes the plain
  // Fire.
  void Tell(bool shared, const std::string& what) {
    if (shared)
      FireForRoom(what, ScriptRun::About(SharedRuns::PeopleOf(dialogue_)));
    else
      Fire();
  }
  const std::string dialogue_;
};

class EndsTrigger final : public DialogueTrigger {
 public:
  explicit EndsTrigger(BlockParameters& inputs)
      : DialogueTrigger(inputs), outcome_(Text::Trim(inputs.GetDropdown("outcome"))) {}

 private:
  void Hook() override { Hear(*QueltDialogues::Ended, &EndsTrigger::OnEnded); }
  void OnEnded(const std::string& dialogue, const std::string& outcome, bool shared) {
    // An empty field counts like the star. Otherwise case and outer blanks don't matter: won
    // matches Won with a blank behind it.
    const bool any = outcome_.empty() || outcome_ == AnyOutcome;
    if (dialogue == dialogue_ && (any || Text::EqualIgnoringCase(outcome_, Text::Trim(outcome)))) Tell(shared, outcome);
  }
  const std::string outcome_;
};

class ReplyTrigger final : public DialogueTrigger {
 public:
  explicit ReplyTrigger(BlockParameters& inputs) : DialogueTrigger(inputs), reply_(inputs.GetDropdown("reply")) {}

 private:
  void Hook() override { Hear(*QueltDialogues::ReplyPicked, &ReplyTrigger::OnPicked); }
  void OnPicked(const std::string& dialogue, const std::string& choice, const std::string& reply, bool shared) {
    if (dialogue == dialogue_ && choice + "/" + reply == reply_) Tell(shared, reply_);
  }
  const std::string reply_;
};

class DialogueEventTrigger final : public DialogueTrigger {
 public:
  explicit DialogueEventTrigger(BlockParameters& inputs) : DialogueTrigger(inputs), name_(inputs.GetDropdown("name")) {}

 private:
  void Hook() override { Hear(*QueltDialogues::EventFired, &DialogueEventTrigger::OnFired); }
  void OnFired(DialogueRun& run, const std::string& name) {
    // Previews are kept out here. The event hands over the run and no word on sharing, so this
    // fires plainly and not through Tell.
    if (!run.options.preview && run.Def->id == dialogue_ && Text::EqualIgnoringCase(name, name_)) Fire();
  }
  const std::string name_;
};

class TalkedToTrigger final : public FeatureTrigger {
 public:
  explicit TalkedToTrigger(BlockParameters& inputs) : character_(inputs.GetDropdown("character")) {}

 private:
  void Hook() override { Hear(*DialogueTalk::TalkedTo, &TalkedToTrigger::OnTalked); }
  void OnTalked(QueltCharacter& character) {
    if (character.Id() == character_) Fire();
  }
  const std::string character_;
};

// Every device remembers how the talks of groups ended, since other talks may depend on it. But only those who took
// part have had them.
PerPerson<std::set<std::string>> hadByOthers;  // the last time, without this person

void NoteHad(const std::string& dialogue, const std::string&, bool inGroup) {
  // A group's talk without this person ends in the note alone, and no points are shown for them.
  if (inGroup && !std::ranges::count(SharedRuns::PeopleOf(dialogue), Net::Me())) {
    hadByOthers->insert(dialogue);
    return;
  }
  // Having had it oneself takes back an earlier note, so that PointsOf reads this device's memory
  // again.
  hadByOthers->erase(dialogue);
  PersonValues::Show(Had, dialogue, DialogueMemory::Points(dialogue));
}

// None: they haven't had it. This device may know nothing of talks that were had at another one.
std::optional<float> PointsOf(const RoomPlayer* who, const std::string& dialogue) {
  // Own memory answers when the question is about this person, they took part the last time and an
  // outcome is remembered. Otherwise the values kept per person do, which may give none.
  if (PersonValues::IsOther(who) || hadByOthers->contains(dialogue) || !DialogueMemory::LastOutcome(dialogue))
    return PersonValues::Of(who, Had, dialogue);
  return DialogueMemory::Points(dialogue);
}

}  // namespace

void RegisterDialogueBlocks() {
  RegisterLists();
  LastingScripts::Register(GroupTalk, &UntilOver);
  // Entering a room gives DialogueMemory its name; leaving does nothing here.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    const JoinedRoom* room = in ? Multiplayer::Client().room() : nullptr;
    if (room) DialogueMemory::Enter(room->name);
  }));
  using Blocks = BlockCommandRegistry;
  // The names stand in the order of the function's parameters after run.
  Blocks::Register("dialogues_start", {"dialogue", "character", "audience", "mode", "wait"}, &StartDialogue);
  UseWords::Add("dialogues_start", "use.talk");
  Blocks::Register("dialogues_stop", {"dialogue", "audience"}, &StopDialogue);
  Blocks::Register("characters_set_dialogue", {"character", "dialogue"}, &SetDialogue);
  Blocks::Register("objects_set_usable", {"target", "action", "audience"}, &AllowUse);
  Blocks::Register("characters_offer_talk", {"character", "action", "audience"}, &OfferTalk);
  Blocks::Register<EndsTrigger>("trigger_dialogue_ends");
  Blocks::Register<ReplyTrigger>("trigger_dialogue_reply");
  Blocks::Register<DialogueEventTrigger>("trigger_dialogue_event");
  Blocks::Register<TalkedToTrigger>("trigger_character_talked_to");
  QueltDialogues::Ended->Listen(Action<const std::string&, const std::string&, bool>(&NoteHad));
  // Points and finished differ on 0: a dialogue had with 0 points reports 0 and true, one never
  // had 0 and false.
  ValueReporters::Register(
      "reporter_dialogue_points",
      [](const RoomPlayer* who, const std::string& dialogue) { return PointsOf(who, dialogue).value_or(0); },
      "creator.dialogues");
  BoolReporters::Register(
      "reporter_dialogue_finished",
      [](const RoomPlayer* who, const std::string& dialogue) { return PointsOf(who, dialogue).has_value(); },
      "creator.dialogues");
}

}  // namespace Quelt::Creator
