/*
 * Moves a group's dialogue from phase to phase on the device whose number stands as runner in the
 * record. SharedRuns calls Tick once a frame, and the phase picks the handler: a line waits out
 * its length, a choice waits for a decision, a picked reply is shown for a while, an ended run
 * waits to be cleared. A handler changes run_.state_ and then calls Publish, which writes the
 * whole record to the room. Until the room has told that text back, or the wait for it runs out,
 * Tick takes no further step.
 */
#include "app/activity/dialogues/SharedDriver.h"

#include "app/activity/dialogues/DialogueTests.h"
#include "app/activity/dialogues/DialogueVariables.h"
#include "app/activity/dialogues/DialogueVoice.h"
#include "app/activity/dialogues/SharedRun.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

// BetweenLines is added to a line's length, so a line of 2 s is left after 2.25 s. PickedShows
// counts for replies without a voice.
constexpr float BetweenLines = 0.25f, PickedShows = 1.2f, EndStays = 6;  // seconds
constexpr double Answers = 3;  // within so many seconds the room tells back what it has taken

// Adds unsigned, so that the millisecond counter may run over the int32 limit: 2147483000 plus 1 s
// gives -2147483296, and SecondsSince still measures that rightly.
int32_t After(int32_t time, float seconds) {
  const auto sum = static_cast<uint32_t>(time) + static_cast<uint32_t>(Numbers::RoundToInt(seconds * 1000));
  return sum ? static_cast<int32_t>(sum) : 1;  // 0 stands for none
}

// People hear it in several languages: whoever needs longest has the time.
float LongestVoice(const IVoiced& said) {
  float longest = 0;
  for (const auto& [language, seconds] : said.seconds) longest = std::max(longest, seconds);
  return longest;
}

// A language without a voice counts with the time it takes to read its text. With a voice of 3 s
// in one language and 5 s of reading in another, the line lasts 5 s.
float LengthOf(const DialogueLine& line, int pageLetters) {
  float length = LongestVoice(line);
  for (const auto& [language, text] : line.text.ByLanguage) {
    const auto voice = line.seconds.find(language);
    if (voice == line.seconds.end() || voice->second <= 0)
      length = std::max(length, DialogueVoice::ReadingOf(text, pageLetters));
  }
  return length > 0 ? length : DialogueVoice::Reading("");
}

}  // namespace

int32_t SharedDriver::Now() { return Multiplayer::Client().Milliseconds(); }

// The difference is taken unsigned and read as signed, so it holds when the counter wraps, and is
// negative for a time still ahead. A deadline 2 s away gives -2, which TickChoice relies on.
float SharedDriver::SecondsSince(int32_t time) {
  return static_cast<float>(static_cast<int32_t>(static_cast<uint32_t>(Now()) - static_cast<uint32_t>(time))) / 1000;
}

// The role lies in the record itself: whoever writes their own number as runner and publishes
// drives from then on.
bool SharedDriver::IsMine() const { return !Net::Online() || run_.state_.runner == SharedRun::Me(); }

GroupDecision SharedDriver::Decision() const {
  // Outside a room there is no RoomPlayer to ask, so the person here is asked. In a room, a number
  // that nobody has is no host.
  return {run_.state_, run_.Present(), [](int32_t actor) {
            const RoomPlayer* player = Net::WhoIs(actor);
            return player ? QueltPlayers::HostsHere(player) : !Net::Online() && QueltPlayers::HostsHere();
          }};
}

// ---- what the room hears

void SharedDriver::Publish() {
  // Variables that Act has set on the way to this step go out ahead of the record that depends on
  // them.
  VariableNews::Flush();
  // Kept letter for letter, since Sort knows the room's answer by comparing it with this text.
  published_ = ::Record::Write(run_.state_);
  // Outside a room nothing is told back, so there Tick may go on with the next frame.
  unheard_ = Net::Online();
  publishedAt_ = Clock::RealTime();
  passedOver_.clear();
  Net::SetRoomInfo(SharedRun::Prefix + run_.RunId, published_);
  Multiplayer::Client().Flush();  // together with the variables, and at once: all wait for it
  // The driver has to show its own step here: when the room tells the record back, Sort calls it
  // Own and Hear returns without showing anything.
  run_.Show();
}

// While an answer is awaited, any other text counts as earlier, and the last such text is kept for
// Tick in case the answer never comes. With nothing awaited, a foreign text is Newer and replaces
// the state. The own text coming a second time changes nothing.
SharedDriver::Heard SharedDriver::Sort(const std::string& text) {
  if (text == published_) {
    unheard_ = false;
    return Heard::Own;
  }
  if (!unheard_) return Heard::Newer;
  passedOver_ = text;
  return Heard::Earlier;
}

void SharedDriver::Record(const char* type, Json data) const {
  const SharedState& state = run_.state_;
  // Both the run and its dialogue must ask for a record. Before the dialogue is read, nothing is
  // written.
  if (!state.record || !run_.def_ || !run_.def_->settings.record) return;
  data["mode"] = state.mode;
  data["group"] = state.people;
  const RoomPlayer* starter = Net::WhoIs(state.starter);
  QueltSessions::Record({.sys = "dialogue",
                         .type = type,
                         .ref = state.dialogue,
                         .ver = state.version,
                         .run = run_.RunId,
                         .data = std::move(data),
                         .user = starter ? Net::AccountOf(starter) : ""});
}

// ---- people

void SharedDriver::TakeOver() {
  SharedState& state = run_.state_;
  state.runner = SharedRun::Me();
  // Whoever isn't in the room any more goes to gone, where SharedRuns::For finds them if they
  // return. Those who are still in the room but have left the talk are just taken out.
  std::erase_if(state.people, [this, &state](int32_t actor) {
    if (!Net::WhoIs(actor)) state.gone.push_back(actor);
    return !Net::WhoIs(actor) || run_.HasLeft(actor);
  });
  // A rest that this device noted in an earlier turn as driver must not be added to the times of
  // the record it takes over now.
  restsFrom_ = 0;
  if (state.people.empty()) return End(DialogueRun::Left, DialogueRun::Neutral);
  Publish();
}

void SharedDriver::StopForAll() {
  // Written before End publishes, so that the ended record names this device, and Clear later runs
  // here.
  run_.state_.runner = SharedRun::Me();
  End(DialogueRun::Left, DialogueRun::Neutral);
}

void SharedDriver::Join(int32_t actor) {
  if (run_.state_.Has(actor)) return;
  // Somebody who returns moves from gone back to people, so nobody stands in both.
  std::erase(run_.state_.gone, actor);
  run_.state_.people.push_back(actor);
  Publish();
}

void SharedDriver::Drop(int32_t actor, bool mayReturn) {
  SharedState& state = run_.state_;
  // The count of erased entries decides: for someone who isn't in the group nothing is published.
  // On a device that doesn't drive, the call does nothing, so SharedRuns may make it everywhere.
  if (!IsMine() || state.HasEnded() || !std::erase(state.people, actor)) return;
  if (mayReturn) state.gone.push_back(actor);
  if (state.people.empty()) return End(DialogueRun::Left, DialogueRun::Neutral);
  Publish();
}

// While nobody of the group is here, its time stands still.
bool SharedDriver::Rests() {
  SharedState& state = run_.state_;
  if (run_.Present().empty()) {
    if (!restsFrom_) restsFrom_ = Now();
    return true;
  }
  if (!restsFrom_) return false;
  // Both times move by the length of the rest. A line begun at 10000 with everybody away from
  // 20000 to 50000 gets 40000 as its start, so 10 s of it have passed, as before the rest. A
  // deadline of 0 means none and stays 0.
  const float rest = SecondsSince(std::exchange(restsFrom_, 0));
  state.since = After(state.since, rest);
  if (state.deadline) state.deadline = After(state.deadline, rest);
  Publish();
  return false;
}

// ---- the way through the dialogue

void SharedDriver::Tick() {
  const SharedState& state = run_.state_;
  // After more than 3 s without an answer, the record counts as not taken. If the room said
  // something else meanwhile, that is what holds, and it goes through Hear again. unheard_ must be
  // false by then, or Sort would pass over the text once more.
  if (unheard_ && !Net::Reconnecting && Clock::RealTime() > publishedAt_ + Answers) {  // it wasn't taken
    unheard_ = false;
    if (const std::string text = std::exchange(passedOver_, {}); !text.empty()) return run_.Hear(text);
  }
  // Comes before the question of who drives, because Clear has its own rule for that.
  if (state.HasEnded()) return Clear();
  // Without a line it must not go on: somebody else may drive the run by now.
  if (!IsMine() || !run_.def_ || Net::Reconnecting || unheard_ || Rests()) return;
  if (state.phase == SharedState::Start) return Go(Ways().Enter(*run_.def_, run_.def_->start));
  if (state.phase == SharedState::Line) return TickLine();
  if (state.IsChoosing()) return TickChoice();
  if (state.phase == SharedState::Picked) return TickPicked();
  // A phase that none of the branches knows ends the run instead of leaving the group stuck in it.
  End("", "");
}

// The new number makes picks and continues of the step before worthless, since their stamp holds
// it, and it tells Show on each device to build the step anew. The start time begins again with
// it.
void SharedDriver::Step(const char* phase) {
  SharedState& state = run_.state_;
  state.phase = phase;
  ++state.step;
  state.since = Now();
}

void SharedDriver::Go(const DialogueStop& stop) {
  SharedState& state = run_.state_;
  if (stop.node) state.node = stop.node->id;
  if (stop.kind == DialogueStop::End) return End(stop.outcome, stop.tone);
  if (stop.kind == DialogueStop::Line) {
    Step(SharedState::Line);
    state.variant = stop.variant;
    // Worked out once and kept in the record, so that the followers and a later driver use the
    // same length, whatever language they show.
    state.length = LengthOf(*stop.line, run_.def_->settings.pageLetters);
    state.waitContinue = false;
    Record("step",
           {{"node", state.node}, {"type", stop.node->type}, {"text", stop.line->text.Get(run_.def_->mainLanguage)}});
  } else {
    Step(SharedState::Choose);
    state.offered.clear();
    for (const DialogueReply* reply : stop.replies) state.offered.push_back(reply->id);
    // Counted when the choice is put to the group. The walk asks for this number through Ways, and
    // so learns how often the choice was offered before.
    ++state.choices[state.node].times;
    state.chooser = Decision().Chooser(*stop.node);
    const float seconds = GroupDecision::SecondsFor(state.mode);
    // A mode without a time limit leaves 0. After never returns 0, so a real deadline can't be
    // taken for none.
    state.deadline = seconds > 0 ? After(state.since, seconds) : 0;
    state.reply.clear();
    state.by = 0;
  }
  Publish();
}

void SharedDriver::TickLine() {
  SharedState& state = run_.state_;
  if (SecondsSince(state.since) < state.length + BetweenLines) return;
  const DialogueNode* node = run_.def_->Node(state.node);
  if (!node) return End("", "");
  const std::string& own = run_.LineOf(*node).advance;
  // The line's own setting goes before that of the dialogue. A continue sent while the line still
  // ran counts as soon as its time is over.
  if ((own.empty() ? run_.def_->settings.advance : own) == DialogueSettings::OnContinue && !run_.Continued()) {
    if (state.waitContinue) return;
    // Published once, to let the followers show that the line waits. It is no new step: that would
    // void a continue already on its way.
    state.waitContinue = true;
    return Publish();
  }
  Go(Ways().Leave(*run_.def_, *node));
}

void SharedDriver::TickChoice() {
  SharedState& state = run_.state_;
  const DialogueNode* node = run_.def_->Node(state.node);
  if (!node) return End("", "");
  const GroupDecision decision = Decision();
  const std::vector<int32_t> present = run_.Present();
  if (state.chooser && !std::ranges::count(present, state.chooser)) {  // somebody else has to
    const int32_t host = decision.FirstHost();
    // In a tie the first host has to decide, or else the first person present: with 2 and 5 here
    // and no host, that is 2. present can't be empty, as Rests has stopped the tick in that case.
    state.chooser = state.phase != SharedState::Tie ? decision.Chooser(*node) : host ? host : present.front();
    return Publish();
  }
  const bool timeIsUp = state.deadline && SecondsSince(state.deadline) >= 0;
  const auto result = decision.Decide(run_.Picks(), timeIsUp);
  if (!result) return;
  if (result->tied.empty()) return Take(result->reply, result->by);
  // A tie is a step of its own, so the picks of the first round no longer match its stamp, and
  // people pick again among the tied replies.
  Step(SharedState::Tie);
  state.offered = result->tied;
  state.chooser = decision.FirstHost();
  state.deadline = After(state.since, GroupDecision::TieSeconds);
  Publish();
}

std::vector<RoomPlayer*> SharedDriver::People() const {
  // The one empty entry stands for the person here, who has no RoomPlayer outside a room.
  if (!Net::Online()) return {nullptr};
  std::vector<RoomPlayer*> people;
  for (const int32_t actor : run_.state_.people) people.push_back(Net::WhoIs(actor));
  std::erase(people, nullptr);
  return people;
}

void SharedDriver::Take(const std::string& id, int32_t by) {
  SharedState& state = run_.state_;
  const DialogueNode* node = run_.def_->Node(state.node);
  const DialogueReply* reply = node ? node->Reply(id) : nullptr;
  const float points = reply && run_.def_->settings.points ? reply->points : 0;
  // A reply marked percent leaves the sum as it is, though its points still go into the session
  // record below.
  if (reply && !reply->percent) state.points += points;
  // Must come before Step, which sets since anew: ms is the time from the start of this step to
  // the decision.
  Record("step", {{"node", state.node},
                  {"type", DialogueNode::Choice},
                  {"reply", id},
                  {"text", reply ? reply->text.Get(run_.def_->mainLanguage) : ""},
                  {"by", by},
                  {"points", points},
                  {"ms", Numbers::RoundToInt(SecondsSince(state.since) * 1000)}});
  Step(SharedState::Picked);
  state.reply = id;
  state.by = by;
  // Conditions later in the dialogue read the reply from here through Ways, and the other devices
  // remember it from here in RememberPicks.
  state.choices[state.node].reply = id;
  if (state.mode == DialogueModes::Turns) ++state.turn;
  Publish();
  if (reply) DialogueRun::Decided.Get()(*run_.def_, *node, *reply, People());
}

void SharedDriver::TickPicked() {
  const SharedState& state = run_.state_;
  const DialogueNode* node = run_.def_->Node(state.node);
  const DialogueReply* reply = node ? node->Reply(state.reply) : nullptr;
  const float voice = reply ? LongestVoice(*reply) : 0;
  // A spoken reply stays for its longest voice, even if that is shorter than PickedShows.
  if (SecondsSince(state.since) < (voice > 0 ? voice : PickedShows)) return;
  if (!node) return End("", "");
  Go(Ways().Leave(*run_.def_, *node, state.reply));
}

void SharedDriver::End(const std::string& outcome, const std::string& tone) {
  SharedState& state = run_.state_;
  // A second end changes nothing, so the first outcome stands and Over is raised once.
  if (state.HasEnded()) return;
  Step(SharedState::End);
  state.outcome = outcome;
  state.tone = tone;
  Record("end", {{"outcome", outcome}, {"points", state.points}});
  Publish();
  if (run_.def_) DialogueRun::Over.Get()(*run_.def_, outcome, People());  // it may end before it was read here
}

// The record stays for those whose line is down: they learn how it ended when they are back. Of a driver that has gone,
// the device that decides in the room clears up.
void SharedDriver::Clear() {
  const SharedState& state = run_.state_;
  if (!(IsMine() || (Net::Decides() && !SharedRun::IsHere(state.runner)))) return;
  if (Net::Reconnecting || SecondsSince(state.since) < EndStays) return;
  // Checked anew each frame, so one person with a broken line keeps the record in the room until
  // they are back or gone.
  if (std::ranges::any_of(state.people, [](int32_t actor) { return Net::IsAway(Net::WhoIs(actor)); })) return;
  // The empty value reaches SharedRuns::Apply as an empty text, which drops the run there.
  Net::SetRoomInfo(SharedRun::Prefix + run_.RunId, RoomValue());
}

// ---- what happens between two words

DialogueWalk SharedDriver::Ways() const {
  // A choice that the group hasn't come to yet gives a default Offer, so that conditions and
  // counts need no special case.
  const auto seen = [this](const std::string& choice) {
    const auto found = run_.state_.choices.find(choice);
    return found == run_.state_.choices.end() ? SharedState::Offer() : found->second;
  };
  return {.test =
              [this, seen](const DialogueCondition& condition) {
                return DialogueTests::Holds(*run_.def_, condition,
                                            [seen](const std::string& choice) { return seen(choice).reply; });
              },
          .act = [this](const DialogueAction& action) { Act(action); },
          .offered = [seen](const std::string& choice) { return seen(choice).times; }};
}

void SharedDriver::Act(const DialogueAction& action) const {
  const SharedState& state = run_.state_;
  if (action.kind == DialogueAction::Variable) {
    DialogueVariables::Set(action.variable, action.op, action.value);
  } else if (action.kind == DialogueAction::Animation) {
    // The action names a speaker, and the cast turns it into a character. If either is missing,
    // the action is passed over and the dialogue goes on.
    const auto cast = state.cast.find(action.speaker);
    QueltCharacter* character = cast == state.cast.end() ? nullptr : QueltCharacter::Get(cast->second);
    if (character && !action.anim.empty()) character->Do(action.anim);
  } else if (action.kind == DialogueAction::Event && !action.name.empty()) {
    std::vector<RoomPlayer*> people;
    for (int32_t actor : state.people) {
      if (RoomPlayer* player = Net::WhoIs(actor)) people.push_back(player);
    }
    // The run's id goes along, because HearEvent ignores events of a run that isn't in the
    // dialogue window of the receiver.
    Net::Notice("dialogue.event", Json::array({run_.RunId, action.name}), people);
  }
}

}  // namespace Quelt::Creator
