// How a dialogue finds its way for one person.
#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/dialogues/DialogueRun.h"
#include "app/activity/dialogues/DialogueTests.h"
#include "app/activity/dialogues/DialogueVariables.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {
// Both are waits in real dialogue flow: the first follows a line that was not skipped, the second
// a reply that has no voice of its own.
constexpr float PauseBetweenLines = 0.25f, AfterReply = 0.3f;  // seconds
}

// Runs the whole dialogue and turns a failure into an ordinary end. Cancelled is passed on,
// because a stopped task is no breakdown and must not reach Finish; another exception is logged
// and ends the run with an empty outcome and tone.
Task<> DialogueRun::Play() {
  HoldCharacter(true);
  try {
    co_await Walk();
  } catch (const Cancelled&) {
    throw;
  } catch (const std::exception& problem) {
    Log::Error("[Dialogues] " + Def->id + " broke off: " + problem.what());
    Finish("", "");
  }
}

// Goes from stop to stop: a line leads on through Leave with its node alone, a choice through
// Leave with the id of the reply. Say answers false and Choose null once the run has ended, and
// then Walk returns without calling Finish a second time.
Task<> DialogueRun::Walk() {
  const DialogueWalk ways = Ways();
  for (DialogueStop stop = ways.Enter(*Def, Def->start); state_ != Phase::Ended;) {
    if (stop.kind == DialogueStop::End) co_return Finish(stop.outcome, stop.tone);
    if (stop.kind == DialogueStop::Line) {
      if (!co_await Say(stop)) co_return;
      stop = ways.Leave(*Def, *stop.node);
    } else {
      const DialogueReply* reply = co_await Choose(stop);
      if (!reply) co_return;
      stop = ways.Leave(*Def, *stop.node, reply->id);
    }
  }
}

Task<bool> DialogueRun::GoesOn() {
  while (state_ == Phase::Paused) co_await NextFrame();
  co_return state_ != Phase::Ended;
}

// A line that a pause has interrupted begins again.
Task<bool> DialogueRun::Say(DialogueStop stop) {
  const DialogueLine& line = *stop.line;
  const std::string& advance = line.advance.empty() ? Def->settings.advance : line.advance;
  const bool waits = advance == DialogueSettings::OnContinue;
  for (;;) {
    if (!co_await GoesOn()) co_return false;
    state_ = Phase::Line;
    if (const std::string voice = QueltVoices::LinkOf(line, Language()); !voice.empty()) {
      co_await QueltVoices::InTime(voice);  // words and voice begin together
      // The run may have been paused or ended while the voice was loading. After a pause the loop
      // starts over and waits in GoesOn, so the line isn't begun behind the person's back.
      if (state_ == Phase::Paused) continue;
      if (state_ == Phase::Ended) co_return false;
    }
    FetchNext(*stop.node);
    // Asked before Hear notes the line; the other way round a first hearing would already count as
    // a repeat and make the line skippable.
    const bool again = DialogueMemory::Heard(Def->id, stop.node->id);
    DialogueMemory::Hear(Def->id, stop.node->id);
    DialogueVoice::Speech speech = Begin(*stop.node, line, QueltViewer::Eye());
    if (!options.preview) LineHeard.Get()(*Def, *stop.node);
    Record("step", {{"node", node_},
                    {"type", stop.node->type},
                    {"text", line.text.Get(Def->mainLanguage)},
                    {"mode", DialogueModes::EachOwn}});
    const DialogueSettings& settings = Def->settings;
    canContinue_ = pressed_ = skipped_ = false;
    canSkip_ = options.preview || (settings.skippable && (again || settings.skipLines == DialogueSettings::SkipAll));
    Changed();
    // A ticket for this saying. Whenever said_ differs from it after a wait, the saying is out of
    // date and the loop begins the line anew.
    const int number = ++said_;
    const Own<DialogueSaying> saying = co_await DialogueVoice::Say(std::move(speech));
    // saying_ doesn't hold this speech yet, so it has to be stopped here.
    if (number != said_) {
      saying->Stop();
      continue;
    }
    saying_ = saying;
    for (int page = 0; page < saying->Pages() && number == said_ && !skipped_; ++page) {
      if (page) saying->Page(page);
      pressed_ = false;
      if (std::exchange(canContinue_, false)) Changed();
      const double over = Clock::RealTime() + saying->PageSeconds(page);  // one reads no slower on a slow machine
      // A page ends by a press, a skip or, if the line doesn't wait, when its time is over. If it
      // waits, the end of its time just turns canContinue_ on, and the exchange sees to it that
      // Changed is raised once and not in each frame.
      while (number == said_ && !skipped_ && !pressed_) {
        if (Clock::RealTime() >= over) {
          if (!waits) break;
          if (!std::exchange(canContinue_, true)) {
            canSkip_ = false;
            Changed();
          }
        }
        co_await NextFrame();
      }
    }
    if (number != said_) continue;
    if (skipped_) saying->Page(saying->Pages() - 1);  // replies may answer what stands at the end
    saying->Quiet();
    canContinue_ = canSkip_ = false;
    if (!skipped_) co_await Seconds(PauseBetweenLines);
    co_return state_ != Phase::Ended;
  }
}

// A pause puts the offer aside; then it is made again.
Task<const DialogueReply*> DialogueRun::Choose(DialogueStop stop) {
  // Counted once per visit and not per Offer, so a pause doesn't raise the number that Ways gives
  // to the walk.
  ++choicesShown_[stop.node->id];
  // Taken before the loop, so the recorded time includes pauses: a reply picked 2.5 seconds after
  // this point is recorded as 2500 ms.
  const double since = Clock::RealTime();
  // Both are needed, a pick and the Choosing state. A pause that comes right after the pick
  // therefore holds the reply back until the run goes on.
  while (picked_.empty() || state_ != Phase::Choosing) {
    if (!co_await GoesOn()) co_return nullptr;
    if (state_ != Phase::Choosing) Offer(*stop.node, stop.replies);
    if (picked_.empty()) co_await NextFrame();
  }
  const DialogueReply& reply = *stop.node->Reply(picked_);
  // Emptied for the next choice, whose loop would otherwise take this id as its own pick.
  picked_.clear();
  EndOffer();
  state_ = Phase::Line;
  DialogueMemory::Pick(Def->id, node_, reply.id);
  const bool counts = Def->settings.points;
  // A reply with percent leaves the sum alone; otherwise replies with 2 and 3 points bring it from
  // 0 to 5.
  if (counts && !reply.percent) points_ += reply.points;
  Record("step", {{"node", node_},
                  {"type", stop.node->type},
                  {"reply", reply.id},
                  {"text", reply.text.Get(Def->mainLanguage)},
                  {"points", counts ? reply.points : 0},
                  {"ms", Numbers::RoundToInt((Clock::RealTime() - since) * 1000)},
                  {"mode", DialogueModes::EachOwn}});
  if (!options.preview) {
    QueltDialogues::ReplyPicked.Get()(Def->id, node_, reply.id, false);
    ReplyChosen.Get()(*Def, reply);
    Decided.Get()(*Def, *stop.node, reply, {QueltCreatorNet::Me()});
  }
  Show({.who = UI::QueltLoc::Get("dialogues.play.you"),
        .colour = UI::QueltTheme::Hex("#A16207"),
        .light = UI::QueltTheme::Hex("#FCD34D"),
        .words = reply.text.Get(Language()),
        .player = true});
  Changed();
  Picked(reply);
  co_await SayReply(&reply, true);
  co_return state_ == Phase::Ended ? nullptr : &reply;
}

// Speaks a reply if it has a voice in this language. With `waits` it returns when the voice is
// over or said_ has moved on; without, as soon as the voice has begun.
Task<> DialogueRun::SayReply(const DialogueReply* reply, bool waits) {
  const std::string language = Language();
  if (QueltVoices::LinkOf(*reply, language).empty()) {
    if (waits) co_await Seconds(AfterReply);
    co_return;
  }
  Hush(false);
  const int number = said_;
  DialogueVoice::Speech speech{.language = language};
  // Copies just the voiced part of the reply into an otherwise empty line, so that DialogueVoice
  // can say a reply the way it says a line.
  static_cast<IVoiced&>(speech.line) = IVoiced(*reply);
  speech.line.text = reply->text;
  const Own<DialogueSaying> saying = co_await DialogueVoice::Say(std::move(speech));
  if (number != said_ || state_ == Phase::Ended) co_return saying->Stop();
  saying_ = saying;
  for (const double over = Clock::RealTime() + saying->length; waits && number == said_ && Clock::RealTime() < over;)
    co_await NextFrame();
}

// ---- what happens between two words

DialogueWalk DialogueRun::Ways() {
  // The functions hold `this`, so the walk must not outlive the run. A choice that hasn't been
  // shown yet counts as 0, since the map adds it with that value.
  return {.test = [this](const DialogueCondition& condition) { return DialogueTests::Holds(*Def, condition); },
          .act = [this](const DialogueAction& action) { Act(action); },
          .offered = [this](const std::string& choice) { return choicesShown_[choice]; }};
}

void DialogueRun::Act(const DialogueAction& action) {
  if (action.kind == DialogueAction::Variable) {
    DialogueVariables::Set(action.variable, action.op, action.value);
  } else if (action.kind == DialogueAction::Animation) {
    const QueltCharacter* character = stage_.Playing(action.speaker);
    // Without a character in place, a motion or a name for the animation the action does nothing,
    // and the dialogue goes on.
    if (character && character->Motion() && !action.anim.empty())
      character->Motion()->Play(action.anim, {.upperBody = true});
  } else if (action.kind == DialogueAction::Event && !action.name.empty()) {
    QueltDialogues::EventFired.Get()(*this, action.name);
  }
}

}  // namespace Quelt::Creator
