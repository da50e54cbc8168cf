/*
 * Lets a script's wait outlast the device that runs it. Until leaves a note with the room, waits
 * by the function registered for the kind, and gets the note withdrawn before the script goes on.
 * The deciding device keeps the notes as entries and looks through them whenever an entry, a page
 * or somebody's presence changes. Where the runner isn't here, it waits in their place and then
 * runs the script from the noted place. Boot has to come first, as it makes the entries.
 */
#include "app/activity/flow/WaitingScripts.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/network/hub/RoomEntries.h"
#include "base/PerRoom.h"
#include "base/Random.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char *AskNote = "script.waits", *AskForget = "script.went", *AskTake = "script.left";
constexpr size_t MostWaiting = 200;  // in a room

struct Kind {
  WaitingScripts::Wait wait = nullptr;
  std::string_view block;
};
PerRun<std::map<std::string, Kind, std::less<>>> kinds;

struct Waiting {
  std::string number;
  int32_t by = 0;  // whose device runs it
  std::string page;
  int32_t start = 0;  // of the page
  ScriptPlace place;
  std::string kind, id;  // what it waits for
  int32_t actor = 0;     // who caused the script
  std::vector<int32_t> together;
  int32_t depth = 0;
  bool done = false;  // by the device that decides, while they were away
  FIELDS(number, by, page, start, place, kind, id, actor, together, depth, done)
  bool operator==(const Waiting&) const = default;
};
using Entries = RoomEntries<Waiting>;
PerRun<Own<Entries>> entries;
PerRoom<std::set<std::string>> taken;                              // by this device, from those who are gone
PerRun<std::map<std::string, CancelSource, std::less<>>> running;  // what goes on here, by page

// Endless loops that began with the page go on by themselves wherever scripts of the room run.
bool HasHeir(const BlockProgram& program, int32_t step) {
  const BlockProgram::Script* own = nullptr;
  for (const BlockProgram::Script& script : program.scripts) {
    // The script that begins last at or before the step owns it: with begins at 0, 10 and 25, step
    // 12 belongs to the one at 10.
    if (script.begin <= step && (!own || script.begin > own->begin)) own = &script;
  }
  return own && own->kind == BlockProgram::Script::Start && own->firstForever >= 0;
}

std::optional<Waiting> Note(const RunningScript* script, const ScriptRun& run, const std::string& kind,
                            const std::string& id) {
  // Without a note the wait still works, but nobody takes it over. The number is made here, so the
  // device can withdraw the note without waiting for an answer.
  if (!Net::Online() || !script || !run.Context || run.Context->IsClone) return std::nullopt;
  Waiting waiting{.number = Secure::HexId().substr(0, 10),
                  .page = run.Context->PageId(),
                  .start = run.Context->StartNumber,
                  .place = script->Place(),
                  .kind = kind,
                  .id = id,
                  .actor = run.TriggerActor,
                  .together = run.Together,
                  .depth = run.Depth};
  if (HasHeir(*run.Context->program, waiting.place.step)) return std::nullopt;
  Net::Request(AskNote, waiting);
  return waiting;
}

void HearNote(RoomPlayer* by, const Waiting& waiting) {
  const auto kind = kinds->find(waiting.kind);
  if (!by || kind == kinds->end() || (*entries)->all().size() >= MostWaiting) return;
  if (!QueltPlayers::ByScript(by, {kind->second.block}) || (*entries)->Find(waiting.number)) return;
  // Whatever `by` came with the request is replaced by who really asked, since Of later compares
  // it with whoever wants to end the wait.
  Waiting own = waiting;
  own.by = by->actor;
  (*entries)->Put(own.number, own);
}

Entries::Entry Of(const RoomPlayer* by, const std::string& number) {
  const Entries::Entry waiting = (*entries)->Find(number);
  // Null unless the asker runs this wait and it isn't done, so a late request changes nothing.
  return waiting && by && waiting->by == by->actor && !waiting->done ? waiting : nullptr;
}

void HearWent(RoomPlayer* by, const std::string& number) {
  if (Of(by, number)) (*entries)->Remove(number);
}

void HearLeft(RoomPlayer* by, const std::string& number) {
  const Entries::Entry waiting = Of(by, number);
  if (!waiting) return;
  // Put back with nobody as its runner, the entry changes, and that change leads to
  // TakeFromWhoIsGone.
  Waiting nobodys = *waiting;
  nobodys.by = 0;
  (*entries)->Put(number, nobodys);
}

bool IsHere(int32_t actor) {
  const RoomPlayer* player = Net::Find(actor);
  return player && !Net::IsAway(player);
}

Task<> GoOn(Entries::Entry waiting, Own<ExecutableContext> page) {
  // All waits taken over for one page share its source, so stopping the page ends them together.
  const Cancel token = (*running)[waiting->page].token();
  bool goesOn = true;
  try {
    co_await kinds->find(waiting->kind)->second.wait(waiting->id, token);
  } catch (const Cancelled&) {
    // Here the page has stopped or the waits were abandoned. Any other Cancelled comes from the
    // wait itself and means that nothing is to follow, but the entry must still be marked as done.
    if (token.Requested() || Wait::abandoned) throw;
    goesOn = false;
  }
  taken->erase(waiting->number);
  // Much may have changed during the wait: another device may decide, the entry may be gone or
  // done, or its runner may be back and go on without help.
  const Entries::Entry now = (*entries)->Find(waiting->number);
  if (!Net::Decides() || !now || now->done || IsHere(now->by)) co_return;
  // Marked before the script goes on, so that a runner who returns finds it done in MayGoOn and
  // doesn't run the rest a second time.
  Waiting done = *now;
  done.done = true;
  (*entries)->Put(done.number, done);
  if (!goesOn) co_return;
  ScriptEngine::GoOn(waiting->place, {.Token = token,
                                      .TriggerActor = waiting->actor,
                                      .Together = waiting->together,
                                      .Depth = waiting->depth,
                                      .Context = page});
}

// Without a line one doesn't know whether another device has gone on meanwhile.
Task<> MayGoOn(std::string number, Cancel cancel) {
  // HearWent removes only what isn't done. So either the entry disappears and the script may go
  // on, or it shows up as done and the script ends here.
  Net::Request(AskForget, number);
  while (const Entries::Entry waiting = (*entries)->Find(number)) {
    if (waiting->done) throw Cancelled();
    co_await NextFrame(cancel);
  }
}

// Also from who is only away: they hear of it when they are back, and their own script ends there.
void TakeFromWhoIsGone() {
  if (!Net::Online() || !Net::Decides()) return;
  // A copy, since the loop itself removes entries.
  const auto all = (*entries)->all();
  for (const auto& [number, waiting] : all) {
    if (IsHere(waiting->by) || !kinds->contains(waiting->kind)) continue;
    Own<ExecutableContext> page(PageExecutionRegistry::GetContext(waiting->page));
    // A page started again has another number: a wait noted at start 3 is over once the page is at
    // 4. If the page isn't found here, a wait that isn't done stays until the page starts.
    const bool over = waiting->done || (page && page->StartNumber != waiting->start);
    // What is over stays while its runner is merely away, because they must still read that it is
    // done.
    if (over && !Net::Find(waiting->by))
      (*entries)->Remove(number);
    else if (!over && page && taken->insert(number).second)
      GoOn(waiting, page).Forget();
  }
}

}  // namespace

void WaitingScripts::Register(std::string kind, Wait wait, std::string_view block) {
  (*kinds)[std::move(kind)] = {wait, block};
}

// A wait that ends in Cancelled by itself withdraws its note, as nothing follows. If instead the
// script's token was cancelled while the page still runs, the note is left to nobody, and the
// deciding device can take it over.
Task<> WaitingScripts::Until(Own<RunningScript> script, ScriptRun run, std::string kind, std::string id) {
  const std::optional<Waiting> noted = Note(script.Get(), run, kind, id);
  try {
    co_await kinds->find(kind)->second.wait(id, run.Token);
    if (noted) co_await MayGoOn(noted->number, run.Token);
  } catch (const Cancelled&) {
    // The page runs, but this device doesn't run the room's scripts any more.
    if (noted && !::Wait::abandoned && run.Context && run.Context->Running())
      Net::Request(run.Token.Requested() ? AskTake : AskForget, noted->number);
    throw;
  }
}

void WaitingScripts::Boot() {
  Net::OnRequest(AskNote, &HearNote);
  Net::OnRequest(AskForget, &HearWent);
  Net::OnRequest(AskTake, &HearLeft);
  entries = Make<Entries>(std::string(Key));
  (*entries)->Changed.Listen([](auto&&...) { TakeFromWhoIsGone(); });
  (*entries)->Refilled.Listen(Action<>(&TakeFromWhoIsGone));
  for (auto* event : {&Net::AwayChanged, &Net::PlayerLeft})
    (*event)->Listen(Action<RoomPlayer&>([](RoomPlayer&) { TakeFromWhoIsGone(); }));
  PageExecutionRegistry::OnPageStopped->Listen(Action<const std::string&>([](const std::string& page) {
    // Taking the source out of the map gives the next start of the page a fresh one that hasn't
    // been cancelled.
    if (auto ended = running->extract(page)) ended.mapped().Request();
  }));
  PageExecutionRegistry::OnPageStarted->Listen(Action<const std::string&>([](auto&) { TakeFromWhoIsGone(); }));
}

}  // namespace Quelt::Creator
