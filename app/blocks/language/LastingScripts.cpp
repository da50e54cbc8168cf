#include "app/blocks/language/LastingScripts.h"

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using Net = Quelt::Creator::QueltCreatorNet;

namespace {

constexpr const char *AskNote = "script.waits", *AskForget = "script.went";
constexpr size_t MostOfAll = 2000;  // scripts that a room keeps
constexpr ptrdiff_t MostOfOne = 500;
// In seconds. A script is noted when it begins a long wait; one that has only short ones, from time to time. Those of
// the room are noted at their first wait: nobody else knows that they run.
constexpr double Long = 1, Quick = 0.1, LooksEvery = 0.25;  // seconds
// A device that hears nothing for 10 s has lost its place. Until then nobody takes over from it. What its scripts do on
// a silent line may be done again by another device, so they soon wait for the next answer.
constexpr double AsksEvery = 0.5, Fresh = 1.5, Trusts = 5;  // seconds
constexpr uint8_t StillHere = 72;                           // an event to oneself
constexpr const char* NotBegun = "turn";                    // in place of a kind
// After a return, news that another device has taken a script over may still be on its way.
constexpr double Settles = 0.5;
// What somebody has caused waits for them through a short drop: their own device can show them more than another one.
constexpr double Patience = 5;  // seconds

struct Standing {
  int32_t by = 0;      // whose device runs it
  bool taken = false;  // by another one, while theirs was away. All else is empty then.
  std::string page;
  int32_t start = 0;  // of the page
  ScriptPlace place;
  double until = 0;      // by the room's clock
  std::string kind, id;  // what it waits for, if it isn't time
  int32_t actor = 0;     // who caused it
  std::vector<int32_t> together;
  int32_t depth = 0;
  bool notified = false;
  FIELDS(by, taken, page, start, place, until, kind, id, actor, together, depth, notified)
  bool operator==(const Standing&) const = default;
};

struct StandsNow {
  std::string number;
  Standing script;
  FIELDS(number, script)
};

using Scripts = Quelt::Creator::RoomEntries<Standing>;
PerRun<Own<Scripts>> standing;
PerRun<std::map<std::string, LastingScripts::Wait, std::less<>>> kinds;

struct Desk {
  std::map<std::string, Ref<RunningScript>> mine;  // that run here, by their numbers
  std::vector<Ref<RunningScript>> toTell;
  std::vector<std::string> toForget;
  std::map<std::string, std::string> begun;  // starts of pages, until the room is told
  std::map<int32_t, double> awaySince;
  std::map<std::string, CancelSource, std::less<>> pages;  // that go on here, each with what was taken over
  double looksAt = 0, settledAt = 0;
  double askedAt = 0, answeredAt = 0;  // whether this device is still here
  bool changed = false;
};
PerRun<Desk> desk;

// Goes on while the program or the machine sleeps.
double AwakeOrAsleep() {
  timespec now{};
  clock_gettime(CLOCK_BOOTTIME, &now);
  return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

std::string BegunOf(const std::string& page) { return std::string(LastingScripts::BegunKey) + page; }
std::string NewNumber() { return Secure::HexId().substr(0, 10); }

bool IsHere(int32_t actor) {
  const RoomPlayer* player = Net::Find(actor);
  return player && !Net::IsAway(player);
}

bool HeardNothingFor(double seconds) { return !desk->mine.empty() && AwakeOrAsleep() - desk->answeredAt > seconds; }

// Another device may have taken over: our line is silent, this program has slept, or it is still hearing what it
// missed.
bool IsUnsure() { return ScriptAuthority::Away.Get() || HeardNothingFor(Trusts) || (*LastingScripts::Behind)(); }

void AddToMine(const std::string& number, RunningScript& script) {
  if (desk->mine.empty()) desk->answeredAt = AwakeOrAsleep();
  desk->mine[number] = &script;
}

// The room sends it back at once, as long as this device has its place there.
void AskWhetherHere() {
  if (!Multiplayer::InRoom() || desk->mine.empty() || AwakeOrAsleep() - desk->askedAt < AsksEvery) return;
  desk->askedAt = AwakeOrAsleep();
  Multiplayer::Client().RaiseTo({Multiplayer::Client().me().actor}, StillHere, desk->askedAt);
}

void HearAnswer(const RoomEvent& event) {
  if (event.code == StillHere && event.sender == Multiplayer::Client().me().actor)
    desk->answeredAt = std::max(desk->answeredAt, event.content.Or<double>(0));
}

bool Lasts(const ScriptRun& run) {
  return Multiplayer::InRoom() && run.Context && !run.Context->IsClone && !run.Context->PageId().empty();
}

// ---- what devices tell of their scripts

void HearNote(RoomPlayer* by, const StandsNow& note) {
  if (!by || note.script.taken) return;
  const auto& all = (*standing)->all();
  if (const Scripts::Entry known = (*standing)->Find(note.number)) {
    if (known->by != by->actor || known->taken) return;
  } else if (all.size() >= MostOfAll ||
             std::ranges::count_if(all, [&](const auto& one) { return one.second->by == by->actor; }) >= MostOfOne) {
    return;
  }
  Standing script = note.script;
  script.by = by->actor;
  (*standing)->Put(note.number, script);
}

void HearForget(RoomPlayer* by, const std::string& number) {
  const Scripts::Entry known = (*standing)->Find(number);
  if (known && by && known->by == by->actor) (*standing)->Remove(number);
}

void Queue(RunningScript& script, double at) {
  script.noted.tellsAt = at;
  if (!std::exchange(script.noted.queued, true)) desk->toTell.emplace_back(&script);
}

void Tell(RunningScript& script) {
  RunningScript::Noted& noted = script.noted;
  noted.queued = false;
  noted.toldAt = Clock::Time();
  const ScriptRun& run = script.run();
  Standing now{.by = Net::Me()->actor,
               .page = run.Context->PageId(),
               .start = run.Context->StartNumber,
               .place = script.Place(),
               .actor = run.TriggerActor,
               .together = run.Together,
               .depth = run.Depth,
               .notified = run.FromNotification};
  if (noted.step == now.place.step) {
    now.until = noted.until;
    now.kind = noted.kind;
    now.id = noted.id;
  }
  if (noted.number.empty()) {
    noted.number = NewNumber();
    AddToMine(noted.number, script);
  }
  const Scripts::Entry known = (*standing)->Find(noted.number);
  if (!known || *known != now) Net::Request(AskNote, StandsNow{noted.number, std::move(now)});
}

void TellOfMine() {
  const double now = Clock::Time();
  std::erase_if(desk->toTell, [now](const Ref<RunningScript>& script) {
    if (!script || script->IsOver()) return true;
    if (now < script->noted.tellsAt) return false;
    if (Lasts(script->run())) Tell(*script);
    return true;
  });
  for (const std::string& number : std::exchange(desk->toForget, {})) Net::Request(AskForget, number);
  // Together with where their scripts stand.
  for (const auto& [page, start] : std::exchange(desk->begun, {})) Net::SetRoomInfo(BegunOf(page), start);
}

// Once scripts have done all that they do in this frame, and before any of it leaves this device. If it dies, whoever
// goes on for it knows both what they did and where they stand, or neither.
class TellsOfScripts final : public Component {
 public:
  static constexpr int Order = 1000;
  void OnLateFrame() override {
    if (desk->toTell.empty() && desk->toForget.empty() && desk->begun.empty()) return;
    if (Net::Online() && !IsUnsure()) TellOfMine();
  }
};

// Those that another device has taken over, and those that the room has forgotten, as their page was started anew.
void StopWhatIsNoLongerMine() {
  const auto all = desk->mine;
  for (const auto& [number, script] : all) {
    if (!script) {
      desk->mine.erase(number);
      continue;
    }
    const Scripts::Entry known = (*standing)->Find(number);
    if (known ? known->taken : script->noted.heard) ScriptEngine::End(*script);
    script->noted.heard = script->noted.heard || known;
  }
}

// ---- going on with those of others

bool WaitsForTheirReturn(const Standing& script) {
  const RoomPlayer* by = Net::Find(script.by);
  const bool isTheirs = script.actor == script.by || std::ranges::count(script.together, script.by);
  const double since = desk->awaySince.try_emplace(script.by, Clock::RealTime()).first->second;
  return by && isTheirs && Clock::RealTime() - since < Patience;
}

Task<> UntilTime(double until, Cancel cancel) {
  const double rest = until - Multiplayer::Client().Seconds();
  if (rest > 0) co_await Seconds(static_cast<float>(rest), cancel);
}

// For the room it is a new script. The old one stays until its device has heard that it was taken over.
void GoOn(const std::string& number, const Standing& left, ExecutableContext& page) {
  RoomTable changes;
  (*standing)->Put(changes, number, Standing{.by = left.by, .taken = true});
  if (!page.program || !ScriptEngine::CanStandAt(*page.program, left.place)) return Net::SetRoomInfo(changes);
  RunningScript::Noted noted{
      .number = NewNumber(), .step = left.place.step, .until = left.until, .kind = left.kind, .id = left.id};
  Standing mine = left;
  mine.by = Net::Me()->actor;
  (*standing)->Put(changes, noted.number, mine);
  Net::SetRoomInfo(changes);

  ScriptRun run{.Token = desk->pages[left.page].token(),
                .TriggerActor = left.actor,
                .Together = left.together,
                .Depth = left.depth,
                .FromNotification = left.notified,
                .Context = &page};
  const auto kind = kinds->find(left.kind);
  Task<> wait = kind == kinds->end() ? UntilTime(left.until, run.Token) : kind->second(left.id, run.Token);
  ScriptPlace place = left.place;
  const Step& waits = page.program->steps[static_cast<size_t>(place.step) - 1];
  if (left.kind == NotBegun && waits.code == Step::Command) {
    --place.step;
    noted = {.number = noted.number};
  }
  const Own<RunningScript> script = ScriptEngine::GoOn(place, std::move(run), noted, std::move(wait));
  if (!script->IsOver()) AddToMine(noted.number, *script);
}

void TakeFromWhoIsGone() {
  RoomTable gone;
  const auto all = (*standing)->all();
  for (const auto& [number, script] : all) {
    if (IsHere(script->by)) {
      desk->awaySince.erase(script->by);
    } else if (script->taken) {
      if (!Net::Find(script->by)) (*standing)->Remove(gone, number);
    } else if (const Own<ExecutableContext> page(PageExecutionRegistry::GetContext(script->page)); page) {
      if (page->StartNumber != script->start)
        (*standing)->Remove(gone, number);
      else if (!WaitsForTheirReturn(*script))
        GoOn(number, *script, *page);
    }
  }
  if (!gone.empty()) Net::SetRoomInfo(gone);
}

// The device that should have begun them left before it did.
void BeginWhatNobodyBegan() {
  for (const std::string& id : PageExecutionRegistry::RunningIds()) {
    if (const Own<ExecutableContext> page(PageExecutionRegistry::GetContext(id)); page) page->BeginScripts();
  }
}

void EndPage(const std::string& page) {
  if (auto ended = desk->pages.extract(page)) ended.mapped().Request();
  ScriptEngine::DropCancelled();
  if (!Multiplayer::InRoom() || !Net::Decides()) return;
  RoomTable gone;
  for (const auto& [number, script] : (*standing)->all()) {
    if (script->page == page && !IsHere(script->by)) (*standing)->Remove(gone, number);
  }
  if (!gone.empty()) Net::SetRoomInfo(gone);
}

}  // namespace

void LastingScripts::Register(std::string kind, Wait wait) { (*kinds)[std::move(kind)] = wait; }

Task<> LastingScripts::Until(Own<RunningScript> script, Cancel cancel, std::string kind, std::string id) {
  const Wait wait = kinds->at(kind);
  if (script) {
    RunningScript::Noted& noted = script->noted;
    noted.step = script->Place().step;
    noted.until = 0;
    noted.kind = std::move(kind);
    noted.id = id;
    Queue(*script, 0);
  }
  co_await wait(std::move(id), std::move(cancel));
}

Task<> LastingScripts::BeforeBeginning(Own<RunningScript> script, float seconds, Task<> turn) {
  if (!script) co_return co_await turn;
  RunningScript::Noted& noted = script->noted;
  noted.step = script->Place().step;
  noted.until = Multiplayer::Client().Seconds() + static_cast<double>(seconds);
  noted.kind = NotBegun;
  Queue(*script, 0);
  co_await turn;
  noted.until = 0;
  noted.kind.clear();
  Queue(*script, 0);
}

// ---- for the engine

bool LastingScripts::Begins(ExecutableContext& page) {
  // Copies have scripts of their own, and begin when they are made.
  if (!Net::Online() || page.PageId().empty() || page.IsClone) return true;
  const std::string start = std::to_string(page.StartNumber);
  if (Net::RoomInfo(BegunOf(page.PageId())) == start) return false;
  desk->begun[page.PageId()] = start;
  return true;
}

void LastingScripts::OnWait(RunningScript& script, float seconds) {
  RunningScript::Noted& noted = script.noted;
  const double now = Clock::Time();
  const bool isLong = seconds >= Long;
  if (!isLong && now - noted.toldAt < Long) return;
  noted.toldAt = now;
  if (!Lasts(script.run())) return;
  noted.step = script.Place().step;
  noted.until = isLong ? Multiplayer::Client().Seconds() + static_cast<double>(seconds) : 0;
  noted.kind.clear();
  noted.id.clear();
  Queue(script, 0);
}

void LastingScripts::OnBlock(RunningScript& script) {
  if (script.noted.queued || !Lasts(script.run())) return;
  // The first is noted soon, those that follow quickly one another from time to time.
  const double now = Clock::Time();
  if (!script.noted.number.empty()) return Queue(script, std::max(now + Quick, script.noted.toldAt + Long));
  Queue(script, script.run().IsPersonal() ? now + Quick : 0);
}

void LastingScripts::OnEnd(RunningScript& script) {
  if (script.noted.number.empty()) return;
  desk->mine.erase(script.noted.number);
  desk->toForget.push_back(std::exchange(script.noted.number, {}));
}

bool LastingScripts::Holds(const RunningScript& script) {
  return !script.noted.number.empty() && !script.IsOver() &&
         (IsUnsure() || HeardNothingFor(Fresh) || Clock::RealTime() < desk->settledAt);
}

void LastingScripts::Frame() {
  if (!Net::Online()) {
    for (auto& [page, taken] : std::exchange(*desk, Desk{}).pages) taken.Request();
    return;
  }
  AskWhetherHere();
  if (IsUnsure()) {
    desk->settledAt = Clock::RealTime() + Settles;
    desk->changed = true;
    return;
  }
  if (std::exchange(desk->changed, false)) StopWhatIsNoLongerMine();
  if (!Net::Decides() || Clock::RealTime() < desk->looksAt) return;
  desk->looksAt = Clock::RealTime() + LooksEvery;
  BeginWhatNobodyBegan();
  if (!(*standing)->all().empty()) TakeFromWhoIsGone();
}

// ---- the room

void LastingScripts::ForgetAll() {
  RoomTable gone;
  for (const std::string_view prefix : {Key, BegunKey}) {
    for (const auto& [key, text] : Net::RoomInfoStartingWith(prefix)) gone[RoomKey(key)] = RoomValue();
  }
  if (!gone.empty()) Net::SetRoomInfo(gone);
}

void LastingScripts::Boot() {
  Net::OnRequest(AskNote, &HearNote, &Net::Anybody);
  Net::OnRequest(AskForget, &HearForget, &Net::Anybody);
  standing = Make<Scripts>(std::string(Key));
  (*standing)->Changed.Listen([](auto&&...) { desk->changed = true; });
  Multiplayer::Client().Happened.Listen(Action<const RoomEvent&>(&HearAnswer));
  Scenes::Kept().Add("LastingScripts").Add<TellsOfScripts>();
  Net::AwayChanged->Listen(Action<RoomPlayer&>([](RoomPlayer& player) {
    if (Net::IsAway(&player)) desk->awaySince[player.actor] = Clock::RealTime();
  }));
  PageExecutionRegistry::OnPageStopped->Listen(Action<const std::string&>(&EndPage));
}
