/*
 * Gives characters a prompt to talk, and turns its use into a dialogue. Events only bring the next
 * scan forward; the scan itself runs on a frame and adds, refreshes or removes the prompts. A used
 * prompt leads to Talk, which resumes a paused run, leaves the rest to a script, or awaits Begin
 * for a run of one's own or a shared one. What a character has to say is looked up in the room
 * first, then in its definition.
 */
#include "app/activity/dialogues/DialogueTalk.h"

#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/activity/flow/PersonLists.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "base/AlongGround.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Phase = DialogueRun::Phase;

namespace {

constexpr double ScanEvery = 2, QuietAfterTalk = 2, WordsStay = 0.6;  // seconds
constexpr float SpeechReaches = 6, LeastRange = 1, LeastRadius = 2;   // metres

bool IsPausedWith(const DialogueRun* run, const QueltCharacter& character) {
  return run && run->State() == Phase::Paused && run->Anchor() == &character;
}

}  // namespace

// ---- which dialogue

std::string DialogueTalk::DialogueOf(const QueltCharacter& character) {
  // The definition comes first: without one there is no dialogue, whatever the room says.
  if (!character.Def()) return "";
  // The room's entry has three readings: "-" means none, empty means the definition's own
  // dialogue, and any other text is the dialogue itself.
  const std::string_view here = Net::RoomInfo(RoomKey + character.Id());
  return here == None ? "" : here.empty() ? character.Def()->behaviour.dialogue : std::string(here);
}

void DialogueTalk::Set(const QueltCharacter& character, const std::string& dialogue) {
  // Empty is sent as None, since an empty wish means going back to the library's dialogue, which
  // is what Restore sends.
  Net::Request("talk.attach", Attach{character.Id(), dialogue.empty() ? None : dialogue});
}
void DialogueTalk::Restore(const QueltCharacter& character) { Net::Request("talk.attach", Attach{character.Id(), ""}); }

void DialogueTalk::HearAttach(RoomPlayer*, const Attach& wish) {
  // Ids of characters that aren't there get no entry in the room.
  if (!QueltCharacter::Get(wish.character)) return;
  Net::SetRoomInfo(RoomKey + wish.character, wish.dialogue.empty() ? RoomValue() : RoomValue(wish.dialogue));
}

bool DialogueTalk::IsOfferedToMe(const QueltCharacter& character) {
  return PersonLists::Has(PersonLists::OfferedTalks, character.Id());
}

// ---- the prompts

void DialogueTalk::Boot() {
  Net::OnRequest("talk.attach", &HearAttach,
                 [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"characters_set_dialogue"}); });
  Scenes::Kept().Add("QueltDialogueTalk").Add<DialogueTalk>();
}

void DialogueTalk::OnCreate() {
  instance_ = this;
  // What is listened to here can change who gets a prompt or what it says. The regular scan
  // catches the rest.
  QueltCharacter::PresentChanged->Listen(this, &DialogueTalk::ScanSoon);
  QueltDialogues::Started->Listen(this, &DialogueTalk::HearStarted);
  offers_->Changed.Listen(this, [this](auto&&...) { ScanSoon(); });
  Net::PlayerChanged->Listen(this, &DialogueTalk::HearPlayer);
  QueltPlayers::SetupChanged->Listen(this, &DialogueTalk::ScanSoon);
}

void DialogueTalk::HearStarted(DialogueRun& run) {
  // The run is followed too, because pausing it turns a prompt's words into an offer to continue.
  run.Changed.Listen(this, &DialogueTalk::ScanSoon);
  ScanSoon();
}

void DialogueTalk::HearPlayer(RoomPlayer*, const RoomTable& changes) {
  // Of all that can change about a player, only the offers and the role decide whether Scan puts
  // up a prompt.
  if (changes.Find(std::string_view(PersonLists::OfferedTalks)) || changes.Find(RoleDesk::Role)) ScanSoon();
}

void DialogueTalk::OnFrame() {
  // ScanSoon sets nextScan_ to 0, so this lets the next frame through. Several events before that
  // frame cost a single scan.
  if (Clock::RealTime() < nextScan_) return;
  nextScan_ = Clock::RealTime() + ScanEvery;
  Scan();
}

void DialogueTalk::Scan() {
  const RoleDef* role = QueltPlayers::RoleDefOf();
  // Whoever has no role may talk; a role has to allow it.
  const bool may = !role || role->can.talk;
  for (QueltCharacter* character : QueltCharacter::Present()) {
    // The prompt is found by the name of its node, so a character never gets a second one.
    Node* prompt = character->node().Child("TalkPrompt");
    if (may && (IsOfferedToMe(*character) || !DialogueOf(*character).empty()))
      Prompt(*character);
    else if (prompt)
      Destroy(*prompt);
  }
}

void DialogueTalk::Prompt(QueltCharacter& character) {
  Node* node = character.node().Child("TalkPrompt");
  if (!node) {
    node = &character.node().AddChild("TalkPrompt");
    // The callbacks below outlive this call and perhaps the character, so they hold a Ref and test
    // it before use.
    const Ref<QueltCharacter> who(character);
    node->Add<QueltInteractable>([&](QueltInteractable& made) {
      made.icon = "forum";
      made.about = QueltInteractable::About::Person;
      made.promptKey = "dialogues.talk";
      made.target = character.node();
      made.available = {this, [this, who](bool& may) { may = who && IsAvailable(*who); }};
      // A character that can be seen is clicked itself, unless a script waits for that click.
      made.useWithOf = {this, [who](std::string& word) {
                          const auto* script = who ? who->node().Get<WorldPointerListener>() : nullptr;
                          const bool taken = script && script->HasClick() && script->UsableHere();
                          word = taken ? QueltInteractable::UsePrompt : QueltInteractable::UseBoth;
                        }};
      made.Interacted.Listen(this, [this, who] { Talk(who).Forget(); });
    });
  }
  // From here on it runs at every scan, for old prompts as well: range, height and words may have
  // changed since.
  QueltInteractable& prompt = *node->Get<QueltInteractable>();
  constexpr float OverHead = 0.12f;  // metres
  const CharacterDef* def = character.Def().get();
  // A talkRange of 0.4 still gives 1 metre.
  prompt.distance = std::max(def ? def->behaviour.talkRange : 0, LeastRange);
  // A body of 1.7 m gets its prompt at 1.82 m. Up to half a metre, or without a definition, it
  // hangs at 1.9 m.
  prompt.height = def && def->body.heightM > 0.5f ? def->body.heightM + OverHead : 1.9f;
  // The same test makes Talk resume the run, so the words and what happens agree.
  const bool goesOn = IsPausedWith(QueltDialogues::Current(), character);
  if (def && def->body.nameTag)  // others hide who they are
    prompt.SetPrompt(goesOn ? "dialogues.talk.continue.to" : "dialogues.talk.to", "forum", {character.Name()});
  else
    prompt.SetPrompt(goesOn ? "dialogues.talk.continue" : "dialogues.talk", "forum");
}

bool DialogueTalk::IsAvailable(const QueltCharacter& character) const {
  if (EditMode::IsOn() || !character.Shown() || starting_ || ScreenBusy::Now()) return false;
  // Only the character just talked to keeps quiet: talked to at second 100, it is available again
  // from 102.
  if (talkedTo_ == &character && Clock::RealTime() < talkedAt_ + QuietAfterTalk) return false;
  const DialogueRun* run = QueltDialogues::Current();
  // A paused run doesn't count as talking, or nobody could resume it or turn to somebody else.
  const bool talks = run && (run->State() == Phase::Line || run->State() == Phase::Choosing);
  return !talks && !SpeakingNear(character);
}

bool DialogueTalk::SpeakingNear(const QueltCharacter& character) {
  // SpeakingUntil is measured in Clock::Time, unlike the RealTime used for the other waits here.
  // With SpeakingUntil at 10, a character counts as speaking until 10.6.
  const double now = Clock::Time();
  return std::ranges::any_of(QueltCharacter::Present(), [&](const QueltCharacter* one) {
    const bool speaks =
        one->SpeakingUntil + WordsStay > now || (one->Body() && QueltSpeechBubble::IsOver(*one->Body()));
    // The character's own speech always counts, that of others only within 6 metres along the
    // ground.
    return speaks &&
           (one == &character || FlatDistance(one->node().position(), character.node().position()) <= SpeechReaches);
  });
}

// ---- talking

// A dialogue may have to be fetched first, and one that a script begins comes a moment later.
bool DialogueTalk::Begins() {
  constexpr double Answers = 1;  // seconds
  // starting_ covers a fetch of any length. The second after talkedAt_ also covers offered talks,
  // for which starting_ stays false.
  return instance_ && (instance_->starting_ || Clock::RealTime() < instance_->talkedAt_ + Answers);
}

Task<> DialogueTalk::Talk(Ref<QueltCharacter> character) {
  const Own<DialogueRun> run(QueltDialogues::Current());
  if (!character || !character->Def() || starting_) co_return;
  // This comes before everything that changes state: resuming is no new talk, so TalkedTo isn't
  // raised.
  if (IsPausedWith(run.Get(), *character)) co_return run->Resume();
  // A run paused with somebody else ends here, before the new talk begins.
  if (run && run->State() == Phase::Paused) run->Stop();
  // Set before TalkedTo is raised, so that a listener which asks Begins() is already told yes.
  talkedTo_ = character;
  talkedAt_ = Clock::RealTime();
  // Read before the event, so a listener that changes the offer doesn't change which way this call
  // goes.
  const bool offered = IsOfferedToMe(*character);  // then a script says what happens
  starting_ = !offered;
  TalkedTo.Get()(*character);
  if (offered) co_return;
  try {
    co_await Begin(character);
  } catch (...) {
    // Cleared on failure too. Left on, it would make IsAvailable refuse every character from then
    // on.
    starting_ = false;
    throw;
  }
  starting_ = false;
}

Task<> DialogueTalk::Begin(Ref<QueltCharacter> character) {
  if (!character) co_return;
  QueltDialogues::Dialogue dialogue = co_await QueltDialogues::Resolve(DialogueOf(*character));
  // The character may have gone while this waited, so the Ref is tested after each wait that is
  // followed by its use.
  if (!character) co_return;
  // A dialogue without its start node has nothing to begin with and is treated like a missing one.
  if (!dialogue || !dialogue->Node(dialogue->start))
    co_return UI::QueltToasts::ShowKey("dialogues.play.unavailable", UI::ToastKind::Warning);
  DialogueCast cast = QueltDialogues::CastFor(*dialogue, character.Get());
  const std::string mode = dialogue->settings.defaultMode;
  // No mode counts as EachOwn: the run is for the person here alone, and nobody nearby is
  // gathered.
  if (mode.empty() || mode == DialogueModes::EachOwn) {
    QueltDialogues::Start(std::move(dialogue), std::move(cast));
    co_return;
  }
  dialogue = co_await QueltDialogues::Saved(std::move(dialogue));
  if (!character) co_return;
  // With a pauseDistance of 0, people within 2 metres still take part.
  std::vector<int32_t> people = PeopleNear(*character, std::max(dialogue->settings.pauseDistance, LeastRadius));
  // late is on only if the whole room takes part: with 3 of 3 people, but not with 3 of 4.
  const bool isForAll = people.size() >= Net::EveryoneNow().size();
  SharedRuns::Start({.dialogue = std::move(dialogue),
                     .cast = std::move(cast),
                     .mode = mode,
                     .people = std::move(people),
                     .late = isForAll});
}

// People who are in the middle of a dialogue aren't taken out of it.
std::vector<int32_t> DialogueTalk::PeopleNear(const QueltCharacter& character, float radius) {
  // The person here is in without any test of distance. The loop passes over Net::Me(), so nobody
  // is listed twice.
  std::vector<int32_t> people{SharedRun::Me()};
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    const PlayerNetworkSetup* avatar = player == Net::Me() ? nullptr : AvatarOf(player);
    if (!avatar || SharedRuns::IsBusy(player->person) || !Net::Info(player, QueltCharacter::TalkingKey).empty())
      continue;
    if (FlatDistance(avatar->node().position(), character.node().position()) <= radius)
      people.push_back(player->person);
  }
  return people;
}

}  // namespace Quelt::Creator
