#include "app/activity/results/NewSession.h"

#include <set>

#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/objectives/StoodThere.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/scoring/ScoreDesk.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PagesTogether.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/pages/RoomEffects.h"
#include "app/blocks/world/PutBack.h"
#include "app/blocks/world/ScriptCopies.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/network/hub/EndedSession.h"
#include "app/network/hub/PlayValues.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "base/Numbers.h"
#include "base/PerRoom.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"
#include "rooms/values/KeptValues.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char *AskAll = "session.anew", *AskMine = "session.mine", *AskOne = "session.one",
                     *SayGreeting = "session.greet", *SayAgain = "session.again", *SayOver = "session.over",
                     *SayTidyUp = "session.things", *AskSettled = "session.settle", *SaySettled = "session.settled",
                     *Trial = "trial";  // of AskAll
// Of AskMine: though the room goes on; the same for a maker who edits, and once that one plays, with the page.
constexpr const char *Once = "again", *Later = "later", *Greeted = "greeted ";
constexpr const char* Came = "came";                   // of AskMine: into the room, where scripts greet them anyway
constexpr const char* StartKey = ScoreDesk::StartKey;  // of the room, and of what a person's own device keeps
constexpr const char* RestartsKey = "restarts";        // of the room, until its scripts have begun again
constexpr double LateNews = 4;  // seconds in which what somebody did while they were away still arrives

// ---- the space

// The person whose device restores the space: a maker, else the one that decides. Only makers can bring back everything
// so that it can be changed and saved as before.
RoomPlayer* WhoTidiesUp() {
  for (RoomPlayer* player : Net::EveryoneNow()) {
    if (!Net::IsAway(player) && QueltPlayers::MayEdit(player)) return player;
  }
  return nullptr;
}

void HearTidyUp(RoomPlayer*, const std::string&) {
  PutBack::All();
  PutBack::Deleted().Forget();
}

Task<> TidyUp() {
  ScriptCopies::RemoveAll(ScriptCopies::Placed);
  constexpr double Patience = 5;  // seconds
  RoomPlayer* maker = WhoTidiesUp();
  if (maker && maker != Net::Me()) {
    Net::Notice(SayTidyUp, std::string(), maker);
    co_await RealSeconds(1);  // scripts begin in a tidy space
    for (const double end = Clock::RealTime() + Patience; PutBack::Misses() && Clock::RealTime() < end;)
      co_await NextFrame();
  } else {
    PutBack::All();
  }
  co_await PutBack::Deleted();
}

std::optional<CreatorEdit::Spot> Beginning() {
  if (const auto& tried = QueltSceneCheck::Start()) return tried;
  const SpawnManager* entrance = SpawnManager::Instance.Get();
  if (!entrance) return std::nullopt;
  return CreatorEdit::Spot{.place = entrance->spawnPosition.position, .heading = entrance->spawnPosition.heading};
}

// Doors are closed again, and whoever stands behind one would not get out.
void GoToStart() {
  if (const auto start = Beginning()) PlayerMovement::Stand(start->place, start->heading);
}

// Whoever leads stays with the people, but not behind a door that closes now.
Task<> LeaveWhatCloses() {
  constexpr double Closes = 3;          // seconds
  constexpr float BetweenLooks = 0.5f;  // seconds
  for (const double end = Clock::RealTime() + Closes; Clock::RealTime() < end && Net::Online();) {
    co_await RealSeconds(BetweenLooks);
    const std::optional<Vector3> feet = MyFeet();
    const auto start = Beginning();
    if (feet && start && FreeFloor::IsShutIn(*feet, start->place)) co_return GoToStart();
  }
}

// As if they had just come: what they stand beside is no find yet.
void StayHere() {
  if (const std::optional<Vector3> feet = MyFeet()) StoodThere::Note(*feet);
  if (!EditMode::IsOn()) LeaveWhatCloses().Forget();
}

bool Leads() {
  return QueltPlayers::IsHost() && std::ranges::any_of(Net::EveryoneNow(), [](const RoomPlayer* player) {
           return !QueltPlayers::IsHost(player);
         });
}

// Nobody wants to see it who edits the space alone.
bool BeginsWithFilm(const UnifiedPageDocument& page) {
  constexpr std::string_view Heads[]{"events_when_page_starts", "events_player_joins_leaves"};
  return std::ranges::any_of(page.Roots, [&](const UnifiedBlock& root) {
    return std::ranges::find(Heads, root.Type) != std::end(Heads) && !root.Body.empty() &&
           !root.Body[0].Statements.empty() && root.Body[0].Statements[0].Type == "present_cutscene";
  });
}

// Pages by which people are to be greeted, by their numbers: whoever edits sees how the scene begins once they play,
// and so do those who were here before an activity was added.
constexpr const char* AllPages = "";
using Greetings = std::map<int32_t, std::vector<std::string>>;
PerRoom<Greetings> toGreet;
Task<> GreetAfterEditing() {
  co_await NextFrame();  // "Try it" begins anew by itself
  if (EditMode::IsOn() || !Net::Online()) co_return;
  for (auto& [actor, pages] : std::exchange(toGreet.Get(), {})) {
    if (std::ranges::find(pages, AllPages) != pages.end()) pages = {AllPages};
    for (const std::string& page : pages) {
      if (actor == Net::MyNumber())
        Net::Request(AskMine, Greeted + page);
      else if (RoomPlayer* player = Net::WhoIs(actor))
        Net::Notice(SayGreeting, page, player);  // they may edit, too
    }
  }
}

// Pages that begin with a film and don't run, as their maker edits alone. Whoever comes is to see it.
PerRoom<std::vector<std::string>> leftOut;

void StartForWhoComes(RoomPlayer&) {
  const std::vector<std::string> pages = std::exchange(*leftOut, {});
  if (!PageManager::Instance || !ScriptAuthority::RunsRoomScripts()) return;
  for (const std::string& id : pages) {
    PageData* page = PageManager::Instance->GetPage(id);
    if (page && page->AutoStart && !page->IsExecuting) PageManager::Instance->ExecutePage(*page);
  }
}

// Such pages, once the editing ends: the tasks and cards of the activity depend on them. One that has nothing but the
// film has shown it.
void StartWhatWaited(bool editing) {
  if (editing) return;
  if (!toGreet->empty()) GreetAfterEditing().Forget();
  leftOut->clear();
  if (!PageManager::Instance || !ScriptAuthority::RunsRoomScripts()) return;
  for (const Own<PageData>& page : std::vector(PageManager::Instance->Pages())) {
    const auto document = ProjectRepository::Instance().TryGetPage(page->Id);
    if (!page->AutoStart || page->IsExecuting || !document || !BeginsWithFilm(*document)) continue;
    if (std::ranges::any_of(document->Roots,
                            [](const UnifiedBlock& root) { return root.Type != "events_when_page_starts"; }))
      PageManager::Instance->ExecutePage(*page);
  }
}

// The film with which an activity begins comes before what its roles are told.
PerRun<int> restarting;
struct Restarting {
  Restarting() { ++restarting.Get(); }
  ~Restarting() { --restarting.Get(); }
  Restarting(const Restarting&) = delete;
};

std::string StartNow() { return std::string(Net::RoomInfo(StartKey)); }

// Scripts that begin by themselves begin again, and greet everybody. If this device leaves meanwhile, the next one does
// it from the start.
Task<> RestartScripts() {
  const Restarting now;
  constexpr float Settles = 0.4f, Patience = 5, Arrives = 0.5f;  // seconds
  static PerRun<int> restarts;
  const int mine = ++restarts.Get();  // the last one starts them
  const auto goesOn = [mine] { return PageManager::Instance && Net::Decides() && restarts.Get() == mine; };
  if (!PageManager::Instance) co_return;
  const auto runs = [] { return std::ranges::any_of(PageManager::Instance->Pages(), &PageData::IsExecuting); };
  PageManager::Instance->StopAll();
  for (const double end = Clock::RealTime() + Patience; PageManager::Instance && runs() && Clock::RealTime() < end;)
    co_await NextFrame();
  co_await RealSeconds(Settles);  // its last moves are heard
  if (!goesOn()) co_return;
  if (RoomEffects::Instance) RoomEffects::Instance->ForgetKeptEffects();
  VariableNews::Reset(SceneVariablesManager::Instance(), std::string(SceneVariablesManager::ReservedPageId));
  co_await TidyUp();
  if (!goesOn()) co_return;
  NewSession::StartScripts();
  co_await RealSeconds(Arrives);
  if (!goesOn() || !PhotonCobblenewSync::Instance) co_return;
  for (const RoomPlayer* player : Net::Everyone()) {
    if (ScoreDesk::HasBegun(player)) PhotonCobblenewSync::Instance->Greet(player->actor);
  }
  Net::SetRoomInfo(RestartsKey, RoomValue());
  co_await RealSeconds(Arrives);  // the film with which they are met has begun
}

void RestartForWhoLeft() {
  if (Net::Online() && Net::Decides() && !Net::RoomInfo(RestartsKey).empty()) RestartScripts().Forget();
}

// Those of a person's values that end when they begin anew, and that `writer` may remove.
std::vector<std::string> Ending(const RoomPlayer* player, WhoMay::Who writer) {
  std::vector<std::string> keys;
  for (const auto& [key, text] : Net::InfoStartingWith(player, "")) {
    const KeptValues::Row* row = KeptValues::Find(KeptValues::Person, key);
    if (row && row->EndsWithSession() && row->who & writer) keys.push_back(key);
  }
  return keys;
}

bool EndsForAll(std::string_view key) {
  const KeptValues::Row* row = KeptValues::Find(KeptValues::Room, key);
  return row && row->EndsWithSession() && !(row->until == KeptValues::Scene && (*PlayValues::SceneKeeps)());
}

// Everybody has begun anew, or has left.
void ForgetEnded() {
  const auto isIn = [](const RoomPlayer* player) { return Net::Info(player, StartKey) != StartNow(); };
  if (Net::Online() && Net::Decides() && std::ranges::none_of(Net::EveryoneNow(), isIn)) EndedSession::Forget();
}

void ForgetDecided(RoomPlayer* player, const std::string& start) {
  QueltSessions::TellLate(*player);
  RoomTable changes{{ScoreDesk::ScoresStartKey, start}};
  for (const std::string& key : Ending(player, KeptValues::Master)) changes[RoomKey(key)] = RoomValue();
  Net::SetInfo(player, changes);
}

// A program that stood still for so long may ask after all, and its person is greeted then.
PerRoom<std::set<int32_t>> neverAsked;
PerRoom<std::map<int32_t, double>> backSince;  // after a drop

// Programs ask for a new beginning themselves, once the room has answered what they did before. Whoever has been here
// for so long without asking isn't on a silent line: the room ends those sooner.
Task<> ForgetWhoNeverAsks(std::string start) {
  constexpr float SilentLinesEnd = 12, BetweenLooks = 1;  // seconds
  const double began = Clock::RealTime();
  std::set<int32_t> waiting;
  for (const RoomPlayer* player : Net::EveryoneNow()) waiting.insert(player->person);
  while (!waiting.empty()) {
    co_await RealSeconds(BetweenLooks);
    if (!Net::Online() || !Net::Decides() || StartNow() != start) co_return;
    std::erase_if(waiting, [&](int32_t person) {
      RoomPlayer* player = Net::WhoIs(person);
      if (!player || Net::Info(player, ScoreDesk::ScoresStartKey) == start) return true;
      const auto back = backSince->find(person);
      const double since = back == backSince->end() ? began : std::max(began, back->second);
      if (Net::IsAway(player) || Clock::RealTime() - since < SilentLinesEnd) return false;
      ForgetDecided(player, start);
      neverAsked->insert(person);
      return true;
    });
  }
}

}  // namespace

// ---- for everybody

// Somebody who has left the room meanwhile begins no session.
void NewSession::ForAll() {
  if (Net::Online()) Net::Request(AskAll);
}

void NewSession::ForTrial() {
  if (Net::Online()) Net::Request(AskAll, std::string(Trial));
}

void NewSession::HearAll(RoomPlayer*, const std::string& why) {
  // While the values are still there, also for the others.
  (*Begins)();
  // The trial's session goes on, so this device forgets what it has stored for it.
  if (why == Trial) (*PlayValues::PersonForgets)();
  for (RoomPlayer* player : Net::Everyone()) {
    if (player != Net::Me()) Net::Notice(SayOver, std::string(), player);
  }
  const std::string start = Secure::HexId().substr(0, 8);
  RoomTable changes;
  for (const auto& [key, text] : Net::RoomInfoStartingWith("")) {
    if (EndsForAll(key)) changes[RoomKey(key)] = RoomValue();
  }
  EndedSession::Keep(changes);
  changes[RestartsKey] = true;
  changes[StartKey] = start;  // last: there may be too many for one message
  Net::SetRoomInfo(changes);
  // The others keep what they did in the session that is over until they ask for it: at once, or when their line is
  // back. Nobody knows yet whose line has just gone silent.
  ForgetDecided(Net::Me(), start);
  ForgetWhoNeverAsks(start).Forget();
  (*RoomBegins)();
  RestartScripts().Forget();
  // At once: what this device still keeps of the old start must not be written again.
  if (instance_) instance_->Begin(false);
}

void NewSession::StartScripts() {
  if (!PageManager::Instance) return;
  const bool edits = EditMode::IsOn() && Net::EveryoneNow().size() < 2;
  std::vector<Own<PageData>> first;
  for (const Own<PageData>& page : PageManager::Instance->Pages()) {
    const auto document = ProjectRepository::Instance().TryGetPage(page->Id);
    if (!page->AutoStart || page->IsExecuting || !document || document->Roots.empty()) continue;
    if (edits && BeginsWithFilm(*document))
      leftOut->push_back(page->Id);
    else
      first.push_back(page);
  }
  PagesTogether::Start(std::move(first)).Forget();
}

// ---- for one person

void NewSession::For(RoomPlayer& player) {
  toGreet->erase(player.person);
  Net::Request(AskOne, std::to_string(player.person));
}

// Whoever comes from now on is greeted as they come.
void NewSession::GreetOnceMade(const std::string& page) {
  for (const RoomPlayer* player : Net::EveryoneNow()) toGreet.Get()[player->person].push_back(page);
  if (!EditMode::IsOn()) GreetAfterEditing().Forget();
}

void NewSession::HearGreeting(RoomPlayer*, const std::string& page) {
  toGreet.Get()[Net::MyNumber()].push_back(page);
  if (!EditMode::IsOn()) GreetAfterEditing().Forget();
}

void NewSession::HearOne(RoomPlayer*, const std::string& actor) {
  RoomPlayer* player = Net::WhoIs(Numbers::ParseInt(actor).value_or(0));
  if (!player) return;
  (*PlayValues::RoomForgets)(*player);
  Net::Notice(SayAgain, std::string(), player);
}

void NewSession::HearAgain(RoomPlayer*, const std::string&) {
  if (instance_) instance_->Begin(true);
}

// Clears what the deciding device keeps of this person.
void NewSession::HearMine(RoomPlayer* by, const std::string& why) {
  const bool isLate =
      by && (neverAsked->erase(by->person) > 0 || Net::Info(by, ScoreDesk::ScoresStartKey) != StartNow());
  if (by && (why == Once || why == Later || isLate)) ForgetDecided(by, StartNow());
  ForgetEnded();
  // Scripts that gave them something as they joined give it once more. Those that are about to begin greet them too.
  const bool missedIt = isLate && why != Came && why != Later && Net::RoomInfo(RestartsKey).empty();
  if (!by || !PhotonCobblenewSync::Instance) return;
  if (why == Once || missedIt)
    PhotonCobblenewSync::Instance->Greet(by->actor);
  else if (why.starts_with(Greeted))
    PhotonCobblenewSync::Instance->Greet(by->actor, why.substr(std::string_view(Greeted).size()));
}

// ---- here

void NewSession::Boot() {
  Net::OnRequest(AskAll, &HearAll, [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"score_end"}); });
  Net::OnRequest(AskOne, &HearOne, &QueltPlayers::IsHostOrMaster);
  Net::OnRequest(AskMine, &HearMine, &Net::Anybody);
  Net::OnNotice(SayAgain, &HearAgain, &Net::IsDecider);
  Net::OnNotice(SayGreeting, &HearGreeting, [](const RoomPlayer* by) { return by && QueltPlayers::MayEdit(by); });
  Net::KeepUntilHeard(SayAgain);
  Net::KeepUntilHeard(SayGreeting);
  Net::OnNotice(SayOver, [](RoomPlayer*, const std::string&) { (*Begins)(); }, &Net::IsDecider);
  Net::OnRequest(
      AskSettled,
      [](RoomPlayer* by, const std::string&) {
        if (by) Net::Notice(SaySettled, std::string(), by);
      },
      &Net::Anybody);
  Net::OnNotice(SaySettled, &HearSettled, &Net::Anybody);
  Net::KeepUntilHeard(SaySettled);
  Net::AwayChanged->Listen(Action<RoomPlayer&>([](RoomPlayer& player) {
    if (!Net::IsAway(&player)) backSince.Get()[player.person] = Clock::RealTime();
  }));
  Net::OnNotice(SayTidyUp, &HearTidyUp, &Net::IsDecider);
  Net::PlayerLeft->Listen(Action<RoomPlayer&>([](RoomPlayer&) { ForgetEnded(); }));
  Net::PlayerArrived->Listen(Action<RoomPlayer&>(&StartForWhoComes));
  ScoreDesk::SessionEnded->Listen(Action<>(&ForAll));
  Net::MasterChanged->Listen(Action<>(&RestartForWhoLeft));
  PhotonCobblenewSync::Revived->Listen(Action<>([] { Net::SetRoomInfo(RestartsKey, RoomValue()); }));
  ScreenTurns::Held->Add([] { return restarting.Get() > 0; });
  QueltEditPresenter::Made->Listen(Action<QueltEditPresenter&>(
      [](QueltEditPresenter& editor) { editor.Session().EditingChanged.Listen(&editor, &StartWhatWaited); }));
  Scenes::Kept().Add("QueltNewSession").Add<NewSession>();
}

void NewSession::OnCreate() {
  instance_ = this;
  Net::InRoomChanged->Listen(this, &NewSession::HearRoom);
  Net::RoomChanged->Listen(this, &NewSession::HearChanges);
}

bool NewSession::IsOld() { return Net::Online() && StartNow() != Net::Info(Net::Me(), StartKey); }

void NewSession::HearRoom(bool in) {
  at_ = -1;
  settles_ = false;
  if (!in || !IsOld()) return;
  came_ = !*Net::Rejoined;
  at_ = Clock::RealTime() + (came_ ? 0 : LateNews);
  Wake();
}

void NewSession::HearChanges(const RoomTable& changes) {
  if (!changes.Find(std::string_view(StartKey)) || !IsOld()) return;
  if (at_ > Clock::RealTime()) return;  // back in the room: what was done meanwhile counts first
  came_ = false;
  at_ = Clock::RealTime();
  Wake();
}

void NewSession::OnFrame() {
  if (at_ < 0) return Rest();
  if (Net::Reconnecting || Clock::RealTime() < at_) return;
  at_ = -1;
  if (!IsOld()) return;
  if (came_) return Begin(false);
  // The line may have been silent as the session ended. What was asked for before this is decided when the answer
  // comes.
  settles_ = true;
  Net::Request(AskSettled);
}

void NewSession::HearSettled(RoomPlayer*, const std::string&) {
  if (instance_ && std::exchange(instance_->settles_, false) && IsOld()) instance_->Begin(false);
}

void NewSession::Begin(bool alone) {
  const bool came = std::exchange(came_, false);
  const auto mine = [] {
    RoomTable values{{StartKey, StartNow()}};
    // Also the last deed before it, of which the room doesn't know yet.
    for (const std::string& key : Ending(Net::Me(), KeptValues::Own)) values[RoomKey(key)] = RoomValue();
    return values;
  };
  // People who come without values of the last session have nothing to forget.
  if (came && mine().size() == 1 && Ending(Net::Me(), KeptValues::Master).empty())
    return Net::SetInfo(Net::Me(), mine());
  (*Begins)();
  if (alone) (*PlayValues::PersonForgets)();
  Net::SetInfo(Net::Me(), mine());
  const bool later = alone && EditMode::IsOn();
  Net::Request(AskMine, std::string(later ? Later : alone ? Once : came ? Came : ""));
  Greetings others = alone ? *toGreet : Greetings();  // else scripts greet everybody
  others.erase(Net::MyNumber());
  (*Net::InRoomChanged)(false);
  PerRoomState::EndRoom();
  toGreet = std::move(others);
  if (later) toGreet.Get()[Net::MyNumber()].push_back(AllPages);
  // Only now: what has just ended for them, as a talk, left its traces.
  DialogueMemory::Forget();
  Net::SetInfo(Net::Me(), mine());
  (*Net::InRoomChanged)(true);
  at_ = -1;
  PutBack::Own();
  // A script may have held them still, and nobody else.
  if (alone) ScriptEffects::Apply("freeze", RoomEffects::HoldsForAll("freeze") ? "1" : "0", 0, 0);
  if (!alone && !(WhoTidiesUp() ? WhoTidiesUp() == Net::Me() : Net::Decides())) PutBack::Here();
  const bool stays = EditMode::IsOn() || (!alone && Leads());
  if (!came) stays ? StayHere() : GoToStart();
  if (const std::string role(QueltPlayers::RoleOf()); !role.empty())
    (*QueltPlayers::RoleChanged)(Net::Me(), role);  // it brings its things once more
  if (const std::string team(QueltPlayers::TeamOf()); alone && !team.empty())
    (*QueltPlayers::TeamChanged)(Net::Me(), team);
}

}  // namespace Quelt::Creator
