/*
 * Holds what a run shows at the moment and turns what the person does into flags or messages.
 * Alone, Continue and Pick only set flags for the code that finds the way through the dialogue; in
 * a group they go to the SharedRun, and the Show methods for groups set what is seen. Both end in
 * Finish, after which the group's Show methods change nothing. State is set before Changed is
 * called, so listeners see it complete.
 */
#include "app/activity/dialogues/DialogueRun.h"

#include "app/activity/dialogues/DialogueBubble.h"
#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRun.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Random.h"

// What a run shows, and how it answers to the person. DialogueRunAlone.cpp has how it finds its way by itself.

namespace Quelt::Creator {

using UI::QueltLoc;
using UI::QueltTheme;

namespace {

// Of a name: the same in each mood, which one sees in the face.
struct NameColours {
  const char *dark, *light;
};
NameColours ColoursOf(const DialogueSpeaker* speaker) {
  if (speaker && speaker->IsPlayer()) return {"#A16207", "#FCD34D"};
  if (speaker && speaker->kind == DialogueSpeaker::Narrator) return {"#6D28D9", "#C4B5FD"};
  return {"#0E7490", "#67E8F9"};
}

// A character's own name goes before the name that the dialogue gives its speaker.
std::string NameOf(const DialogueSpeaker* speaker, const QueltCharacter* character) {
  if (!speaker) return "";
  if (speaker->kind == DialogueSpeaker::Player) return QueltLoc::Get("dialogues.play.you");
  if (speaker->kind == DialogueSpeaker::PlayerRole) return QueltLoc::Get("dialogues.play.youAs", {speaker->Name()});
  return character ? character->Name() : speaker->Name();
}

}  // namespace

// stage_ is built from Def because dialogue has been moved from by then. inGroup_ decides how the
// run behaves, so shared_ is tested separately before it is used.
DialogueRun::DialogueRun(Dialogue dialogue, DialogueCast cast, Options how, SharedRun* shared)
    : RunId("r_" + Secure::HexId().substr(0, 8)),
      Def(std::move(dialogue)),
      options(how),
      stage_(Def, std::move(cast)),
      shared_(shared),
      inGroup_(shared) {}

std::string DialogueRun::Language() const { return Def->Language(QueltLoc::Language()); }

// Only a line has a speaker to stand by; for a choice or another step it is the first character of
// the stage.
QueltCharacter* DialogueRun::Anchor() const {
  const DialogueNode* node = Def->Node(node_);
  QueltCharacter* speaker = node && node->type == DialogueNode::Line ? stage_.SpeakerOf(*node) : nullptr;
  return speaker ? speaker : stage_.First();
}

const DialogueBubble* DialogueRun::BubbleNow() const {
  const DialogueBubble* bubble = speaker_ && speaker_->Body() ? DialogueBubble::On(*speaker_->Body()) : nullptr;
  return bubble && bubble->IsShown() ? bubble : nullptr;
}

// ---- what the person does

void DialogueRun::Continue() {
  // Going on comes before skipping, so a press never does both. A group's line can't be skipped by
  // one person.
  if (state_ != Phase::Line) return;
  if (inGroup_) {
    if (canContinue_ && shared_) shared_->SendContinue();
  } else if (canContinue_) {
    pressed_ = true;
  } else if (canSkip_) {
    skipped_ = true;
  }
}

void DialogueRun::Pick(const std::string& reply) {
  // The reply must be among those offered now, so a late press on an earlier choice is ignored.
  if (state_ != Phase::Choosing || !std::ranges::any_of(offered_, [&](auto* one) { return one->id == reply; })) return;
  if (!inGroup_) {
    picked_ = reply;
  } else if (group_.live && shared_) {
    // The mark is set at once, so the person sees their own pick without waiting for the group.
    group_.marked = reply;
    shared_->SendPick(reply);
    Changed();
  }
}

void DialogueRun::Pause() {
  // A group's run goes on for the others, so it can't be paused here.
  if (inGroup_ || state_ == Phase::Paused || state_ == Phase::Ended) return;
  state_ = Phase::Paused;
  HoldCharacter(false);
  Hush(true);
  EndOffer();
  canContinue_ = canSkip_ = false;
  Changed();
}

void DialogueRun::Resume() {
  if (state_ != Phase::Paused) return;
  // The run comes back as a line even if it was paused at a choice: Pause has cleared the replies,
  // and they have to be offered again.
  state_ = Phase::Line;
  HoldCharacter(true);
  Changed();
}

void DialogueRun::Stop() {
  // Leaving or a listener of Ended may let go of the last owner; this keeps the run alive until
  // the method is done.
  const Own<DialogueRun> keep(this);
  if (shared_) shared_->Leave();
  Finish(Left, Neutral);
}

// ---- showing

void DialogueRun::Show(DialogueShown shown) {
  // The history shares this object with the view, so it must not change afterwards. Something
  // without words is shown but not put in the history. Callers call Changed themselves.
  showing_ = std::make_shared<const DialogueShown>(std::move(shown));
  if (showing_->words.empty()) return;
  history_.push_back(showing_);
  if (history_.size() > HistorySize) history_.pop_front();
}

// Shows the line, and says how it is to be spoken.
DialogueVoice::Speech DialogueRun::Begin(const DialogueNode& node, const DialogueLine& line, Node* listener) {
  const std::string mine = Language();
  // A text or a voice in the person's language is enough to use it. Otherwise both words and voice
  // take the main language: a line written and spoken only in English stays English for a German
  // reader, if English is the main one.
  const bool known = !line.text.In(mine).empty() || !QueltVoices::LinkOf(line, mine).empty();
  const DialogueSpeaker* speaker = Def->Speaker(line.speaker);
  QueltCharacter* character = stage_.SpeakerOf(line);
  const NameColours colours = ColoursOf(speaker);
  DialogueVoice::Speech speech{.character = character,
                               .line = line,
                               .language = known ? mine : Def->mainLanguage,
                               .bubble = character && Def->settings.display == DialogueSettings::Bubble,
                               .who = NameOf(speaker, character),
                               .colour = QueltTheme::Hex(colours.dark),
                               .pageLetters = Def->settings.pageLetters};
  node_ = node.id;
  speaker_ = character;
  stage_.Look(line, listener);
  stage_.HideBubbles(character);
  Show({.who = speech.who,
        .colour = speech.colour,
        .light = QueltTheme::Hex(colours.light),
        .words = line.text.Get(speech.language),
        .player = speaker && speaker->IsPlayer(),
        .inBubble = speech.bubble});
  return speech;
}

// The voices of what may come next are fetched while somebody speaks.
void DialogueRun::FetchNext(const DialogueNode& node) const {
  // The list grows while it is walked, nearest steps first, which is why it goes by index. With A
  // leading to B, and B to C and D, it becomes A, B, C, D. A step is listed once, so loops in the
  // dialogue end, and no more than eight are looked at. The first is the step being spoken, of
  // which only the replies are fetched.
  constexpr size_t Most = 8;  // steps
  const std::string language = Language();
  std::vector<std::string> steps{node.id};
  for (size_t at = 0; at < std::min(steps.size(), Most); ++at) {
    const DialogueNode* step = Def->Node(steps[at]);
    if (!step) continue;
    if (at > 0) {
      QueltVoices::Prepare(*step, language);
      for (const DialogueLine& variant : step->variants) QueltVoices::Prepare(variant, language);
    }
    for (const DialogueReply& reply : step->replies) QueltVoices::Prepare(reply, language);
    for (const DialogueLink& link : Def->links) {
      if (link.from == step->id && !std::ranges::count(steps, link.to)) steps.push_back(link.to);
    }
  }
}

void DialogueRun::Offer(const DialogueNode& node, std::vector<const DialogueReply*> replies) {
  node_ = node.id;
  offered_ = std::move(replies);
  state_ = Phase::Choosing;
  canContinue_ = canSkip_ = false;
  // A pick left from an earlier choice must not answer this one.
  picked_.clear();
  ++offers_;
  Changed();
}

void DialogueRun::EndOffer() { offered_.clear(); }

void DialogueRun::Hush(bool bubbleToo) {
  // The new number tells a SayForGroup that is still waiting that its line is out of date. This
  // has to happen even if nothing is being said yet, since a voice may still be loading.
  ++said_;
  const Own<DialogueSaying> saying = std::exchange(saying_, {});
  if (!bubbleToo) {
    if (saying) saying->Quiet();
    return;
  }
  if (saying) saying->Stop();
  stage_.HideBubbles();
}

// The character then stays, and doesn't talk with others by itself.
void DialogueRun::HoldCharacter(bool on) const { QueltCharacter::TalkingWith(on ? stage_.First() : nullptr); }

// ---- what a group's run shows

void DialogueRun::ShowLine(const GroupLine& said, Node* listener) {
  if (state_ == Phase::Ended) return;
  EndOffer();
  Hush(false);
  state_ = Phase::Line;
  canSkip_ = false;
  canContinue_ = said.waits;
  HoldCharacter(true);
  DialogueVoice::Speech speech = Begin(*said.node, *said.line, listener);
  speech.turnsPages = true;
  // Whoever joins late hears the voice from where the group is. For a line of 5 s, 0.3 s elapsed
  // starts at 0 and 3 s starts at 3; at 4.5 s, less than a second is left and only the words
  // appear.
  speech.from = said.elapsed < 0.6f ? 0 : said.elapsed;
  DialogueMemory::Hear(Def->id, said.node->id);
  LineHeard.Get()(*Def, *said.node);
  Changed();
  // If a line is nearly over, its words are enough, without the voice.
  if (said.elapsed < 0.6f || said.elapsed < said.length - 1) SayForGroup(said.node, std::move(speech), said_).Forget();
}

Task<> DialogueRun::SayForGroup(const DialogueNode* node, DialogueVoice::Speech speech, int number) {
  if (const std::string voice = QueltVoices::LinkOf(speech.line, speech.language); !voice.empty()) {
    co_await QueltVoices::InTime(voice);
    if (number != said_) co_return;  // the group has gone on: a late voice would silence the next line
  }
  FetchNext(*node);
  const Own<DialogueSaying> saying = co_await DialogueVoice::Say(std::move(speech));
  // The line may have changed while Say was awaited. Hush couldn't reach this saying, as it wasn't
  // in saying_ yet, so it is stopped here.
  if (number != said_ || state_ == Phase::Ended || node->id != node_)
    saying->Stop();
  else
    saying_ = saying;
}

void DialogueRun::ShowWaits(bool waits) {
  if (state_ != Phase::Line || canContinue_ == waits) return;
  canContinue_ = waits;
  Changed();
}

void DialogueRun::ShowChoice(const DialogueNode& node, std::vector<const DialogueReply*> replies,
                             DialogueGroupCard card) {
  if (state_ == Phase::Ended) return;
  // The card must be in place before Offer, which calls Changed.
  group_ = std::move(card);
  Offer(node, std::move(replies));
}

void DialogueRun::ShowCard(DialogueGroupCard card) {
  // Only the card is replaced. The replies and the number of the offer stay, so this is no new
  // choice.
  if (state_ != Phase::Choosing) return;
  group_ = std::move(card);
  Changed();
}

void DialogueRun::ShowPicked(const DialogueReply& reply, const std::string& by) {
  if (state_ == Phase::Ended) return;
  EndOffer();
  state_ = Phase::Line;
  // The card belongs to the choice that is now over. The reply is shown like a line, under the
  // name of whoever gave it.
  group_ = {};
  Show({.who = by,
        .colour = QueltTheme::Hex("#A16207"),
        .light = QueltTheme::Hex("#FCD34D"),
        .words = reply.text.Get(Language()),
        .player = true});
  Changed();
  Picked(reply);
  SayReply(&reply, false).Forget();
}

// ---- the end

void DialogueRun::Finish(const std::string& outcome, const std::string& tone) {
  // Ended is called once per run, even if Stop comes after the dialogue's own end.
  if (state_ == Phase::Ended) return;
  const Own<DialogueRun> keep(this);
  // Set before anything else is called, so that a listener who calls Stop from here finds the run
  // already over.
  state_ = Phase::Ended;
  HoldCharacter(false);
  outcome_ = outcome;
  tone_ = tone;
  Hush(true);
  stage_.LookAway();
  if (!inGroup_ && !options.preview) {
    // The ending is remembered before the events go out, so a listener that asks for the last
    // outcome gets this one.
    DialogueMemory::End(Def->id, outcome_, points_);
    Record("end", {{"outcome", outcome_}, {"points", points_}, {"mode", DialogueModes::EachOwn}});
    QueltDialogues::Ended.Get()(Def->id, outcome_, false);
    Over.Get()(*Def, outcome_, {QueltCreatorNet::Me()});
  }
  EndOffer();
  showing_ = nullptr;
  Changed();
  // This comes last, when nothing is offered or shown any more.
  Ended(outcome_);
}

void DialogueRun::Record(const char* type, Json data) const {
  // Both whoever started the run and the dialogue's own settings must allow recording; previews
  // and group runs record nothing here.
  if (options.preview || inGroup_ || !options.record || !Def->settings.record) return;
  QueltSessions::Record(
      {.sys = "dialogue", .type = type, .ref = Def->id, .ver = Def->version, .run = RunId, .data = std::move(data)});
}

}  // namespace Quelt::Creator
