/*
 * Starts or stops a dialogue on the devices of several people through notices, and brings each
 * outcome back to the handle that waits under a key. A start notice leads to Play, which finds the
 * dialogue, waits for a free screen and runs it; Tell then sends the outcome, and HearDone hands
 * it to the handle. Offline, Start and Stop call the same code directly. A handle must be
 * registered with Wait before answers arrive, because HearDone drops those with an unknown key.
 */
#include "app/activity/dialogues/DialogueOwnRuns.h"

#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRun.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/network/hub/ForPeople.h"
#include "base/Numbers.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char *SayStart = "dialogue.startOwn", *SayStop = "dialogue.stopOwn", *SayDone = "dialogue.done";
PerRun<std::map<std::string, Own<DialogueHandle>>> waiting;
// An entry is also the permission to begin: HearStop takes it out, and Play gives up if it is gone
// when the screen is free.
PerRoom<std::set<std::string>> waitsFor;  // dialogues that begin here once the screen is free

std::vector<RoomPlayer*> Players(const std::vector<int32_t>& people) {
  std::vector<RoomPlayer*> players;
  for (int32_t actor : people) {
    // People who can't be found any more are left out.
    if (RoomPlayer* player = Net::WhoIs(actor)) players.push_back(player);
  }
  return players;
}

}  // namespace

void DialogueOwnRuns::Boot() {
  Net::OnNotice(SayStart, &HearStart,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"dialogues_start"}); });
  Net::OnNotice(SayStop, &HearStop,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"dialogues_stop"}); });
  // Anybody may send this one, because HearDone checks that the sender speaks for themselves.
  Net::OnNotice(SayDone, &HearDone, &Net::Anybody);
  for (const char* kind : {SayStart, SayStop, SayDone}) Net::KeepUntilHeard(kind);
  ForPeople::HearAgain(SayStart);
}

void DialogueOwnRuns::Wait(const std::string& key, Own<DialogueHandle> handle) {
  if (!key.empty()) (*waiting)[key] = std::move(handle);
}
void DialogueOwnRuns::Forget(const std::string& key) { waiting->erase(key); }

DialogueOwnRuns::Begin DialogueOwnRuns::InShort(const DialogueDef& dialogue, const DialogueCast& cast,
                                                const std::string& key, bool record) {
  Begin begin{.d = dialogue.id, .v = dialogue.version, .k = key, .rec = record};
  for (const auto& [speaker, character] : cast) {
    // Speakers without a character are not sent, so they are missing from the cast at the other
    // end.
    if (!character.empty()) begin.c[speaker] = character;
  }
  return begin;
}

void DialogueOwnRuns::Outlast(DialogueRun& run, const DialogueCast& cast, const std::string& key) {
  // An ended run won't call Ended again, so nothing would clear the note that is kept below.
  if (run.State() == DialogueRun::Phase::Ended) return;
  ForPeople::Keep(SayStart, run.Def->id, Record::Write(InShort(*run.Def, cast, key, run.options.record)));
  run.Ended.Listen(
      Action<const std::string&>([id = run.Def->id](const std::string&) { ForPeople::Keep(SayStart, id, ""); }));
}

void DialogueOwnRuns::Start(const DialogueDef& dialogue, const DialogueCast& cast, const std::vector<int32_t>& people,
                            const std::string& key, bool record) {
  Begin begin = InShort(dialogue, cast, key, record);
  if (Net::Online())
    Net::Notice(SayStart, begin, Players(people));
  else
    Play(std::move(begin)).Forget();
}

void DialogueOwnRuns::Stop(const std::string& dialogue, const std::vector<int32_t>& people) {
  if (Net::Online())
    Net::Notice(SayStop, dialogue, Players(people));
  else
    HearStop(nullptr, dialogue);
}

void DialogueOwnRuns::HearStart(RoomPlayer*, const Begin& begin) {
  if (!begin.d.empty()) Play(begin).Forget();
}

// Whoever walks away from a character may come back to it, but others don't wait for that for ever.
Task<> DialogueOwnRuns::TellOnceAway(Ref<DialogueRun> run, std::string key) {
  constexpr double Patience = 20, Look = 0.5;  // seconds
  // The time starts anew at each look that finds the run not paused, so only one unbroken pause
  // counts. If somebody walks away at 100 s, the answer Left goes out soon after 120 s, while the
  // run itself stays paused. If the run ends first, the listener set in Play tells the outcome.
  for (double since = Clock::RealTime(); run && run->State() != DialogueRun::Phase::Ended;) {
    if (run->State() != DialogueRun::Phase::Paused) since = Clock::RealTime();
    if (Clock::RealTime() - since > Patience) co_return Tell(key, DialogueRun::Left);
    co_await RealSeconds(Look);
  }
}

// If the dialogue can't begin here, this device says so: a script may be waiting for it.
Task<> DialogueOwnRuns::Play(Begin begin) {
  // The exact version is tried first, such as "intro@3", then the dialogue without a version.
  QueltDialogues::Dialogue dialogue = co_await QueltDialogues::Resolve(begin.d + "@" + std::to_string(begin.v));
  if (!dialogue) dialogue = co_await QueltDialogues::Resolve(begin.d);
  if (!dialogue) co_return Tell(begin.k, DialogueRun::Left);
  if (ScreenBusy::Now()) {  // a quiz, say, which a script that runs elsewhere knows nothing of
    waitsFor->insert(begin.d);
    co_await ScreenBusy::UntilFree();
    // Two starts of the same dialogue share one entry: the first to go on takes it, and the other
    // answers Left.
    if (!waitsFor->erase(begin.d)) co_return Tell(begin.k, DialogueRun::Left);  // it was stopped meanwhile
  }
  QueltOrganizer::UsedHere(DialogueDef::Kind, begin.d);
  const DialogueCast cast(begin.c.begin(), begin.c.end());
  const Own<DialogueRun> run = QueltDialogues::Start(dialogue, cast, {.record = begin.rec});
  // A run can be over as soon as it has started. Its Ended call then came before anyone here could
  // listen, so the outcome is told directly.
  if (!run || run->State() == DialogueRun::Phase::Ended)
    co_return Tell(begin.k, run ? run->Outcome() : DialogueRun::Left);
  const std::string key = begin.k;
  Outlast(*run, cast, key);
  run->Ended.Listen(Action<const std::string&>([key](const std::string& outcome) { Tell(key, outcome); }));
  if (!key.empty()) TellOnceAway(run, key).Forget();
}

void DialogueOwnRuns::Tell(const std::string& key, const std::string& outcome) {
  if (!key.empty()) Net::Notice(SayDone, Json::array({key, std::to_string(SharedRun::Me()), outcome}));
}

void DialogueOwnRuns::HearStop(RoomPlayer*, const std::string& dialogue) {
  // A start that still waits for the screen is cancelled first. A running talk is stopped only if
  // it is this dialogue and not a group's.
  waitsFor->erase(dialogue);
  DialogueRun* run = QueltDialogues::Current();
  if (run && !run->InGroup() && run->Def->id == dialogue && run->State() != DialogueRun::Phase::Ended) run->Stop();
}

void DialogueOwnRuns::HearDone(RoomPlayer* by, const Json& content) {
  if (!content.is_array() || content.size() < 3) return;
  const auto found = waiting->find(AsText(content[0]).value_or(""));
  const auto actor = Numbers::ParseInt(AsText(content[1]).value_or(""));
  // With a sender, the number in the content must be their own: person 7 can report for 7, but not
  // for 8. The handle stays registered after an answer, as others may still report under the same
  // key, until Forget removes it.
  if (found == waiting->end() || !actor || (by && by->person != *actor)) return;  // each speaks for themselves
  found->second->Done(*actor, AsText(content[2]).value_or(""));
}

}  // namespace Quelt::Creator
