/*
 * Keeps the devices of a room agreed on which pages run: starts, stops and messages go through the
 * room to everyone, or act directly here without one. Whoever comes in asks one person what runs,
 * and what that person sends counts as the answer until RPC_LateJoinComplete, while changes from
 * others meanwhile win over it. In a room the master begins pages by themselves, greets those who
 * arrive, and leaves a record there while nobody else is present. OnLocalPagesReady has to come
 * before any of this: until then starts are noted but not carried out.
 */
#include "app/blocks/pages/PhotonCobblenewSync.h"

#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/language/RoomRuns.h"
#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "app/blocks/pages/ObjectCalls.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageLockRequestRouter.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageSnapshots.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/PagesTogether.h"
#include "app/blocks/pages/RoomEffects.h"
#include "app/blocks/pages/RoomVariables.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Numbers.h"
#include "base/data/GZip.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::QueltCreatorNet;

namespace {

// The first is how long CatchUp waits for one answer, the second how long Answer waits for this
// device's own pages before it replies as it is.
constexpr double PagesPatience = 4, OwnPagesPatience = 30;  // seconds
constexpr const char* CoveredKey = "covered";               // of a person who doesn't see the room
constexpr std::string_view GreetsKey = "greets.";           // of the room, with whom its scripts have yet to greet
constexpr std::string_view LeftKey = "cn_left";  // of the room: what runs there, if one person alone knows it
// Waits that may run out before CatchUp gives up: with 4 seconds each, about 8 in all.
constexpr int MostUnanswered = 2;
constexpr size_t MostRunning = 1000, LongestId = 300;  // of pages that may still come; newcomers hear of each

// Null while offline too, so one test tells callers both that there is a room and that we are
// connected to it.
JoinedRoom* ScriptRoom() { return ScriptAuthority::Online() ? Multiplayer::Client().room() : nullptr; }
bool DecidesScripts() { return ScriptRoom() && Multiplayer::Client().IsMaster(); }
// Asks whether the property is there, whatever its value; TryAutoStart writes true.
bool WasStarted() {
  return ScriptRoom() && ScriptRoom()->properties.Get<bool>(PhotonCobblenewSync::AutoStartedProperty);
}

Bytes Pack(const std::string& text) {
  std::string packed = GZip::Pack(text);
  return {packed.begin(), packed.end()};
}
// 64 << 20 is 67,108,864 bytes, the limit handed to Unpack, so that a short message can't fill the
// memory. The result may be empty, and callers test for that.
auto Unpack(const Bytes& packed) {
  constexpr size_t Largest = 64 << 20;
  return GZip::Unpack({reinterpret_cast<const char*>(packed.data()), packed.size()}, Largest);
}

// Actor 7 gives "greets.7", and with the page "intro" it gives "greets.7.intro". GreetForWhoLeft
// takes these keys apart again.
std::string GreetsWith(int32_t actor, const std::string& page) {
  return std::string(GreetsKey) + std::to_string(actor) + (page.empty() ? "" : "." + page);
}

// Those whom the last master hadn't greeted yet.
void GreetForWhoLeft(PhotonCobblenewSync& sync) {
  // Walks a copy of the properties, since greeting and clearing both write to the room's own.
  for (const auto& [key, value] : RoomTable(ScriptRoom()->properties)) {
    if (!key.text() || !key.text()->starts_with(GreetsKey)) continue;
    const std::string whom = key.text()->substr(GreetsKey.size());
    // Cut at the first dot, so a page id may have dots itself: "7.a.b" is actor 7 and page "a.b".
    // Without a dot the actor takes it all and the page is empty.
    const size_t dot = std::min(whom.find('.'), whom.size());
    const int32_t actor = Numbers::ParseInt(whom.substr(0, dot)).value_or(0);
    if (ScriptRoom()->Find(actor))
      sync.Greet(actor, dot < whom.size() ? whom.substr(dot + 1) : "");
    else
      Multiplayer::Client().SetRoomProperties({{key, RoomValue()}});
  }
}

PageData* PageOf(std::string_view id) { return PageManager::Instance ? PageManager::Instance->GetPage(id) : nullptr; }

// The number of the last start whose scripts have begun, as the room knows it.
int32_t LastStartOf(const std::string& page) {
  return Numbers::ParseInt(QueltCreatorNet::RoomInfo(std::string(LastingScripts::BegunKey) + page)).value_or(0);
}

}  // namespace

// RoomVariables and RoomEffects are used further down without a test for null, so they have to be
// added here, before Begin can run. The names of the calls must match those that are sent.
void PhotonCobblenewSync::OnCreate() {
  Instance = this;
  node().Need<NetView>();
  view().TakeFixed(FixedViews::Scripts);
  Calls& calls = view().calls;
  calls.Add("RPC_StartScript", this, &PhotonCobblenewSync::RPC_StartScript);
  calls.Add("RPC_StopPage", this, &PhotonCobblenewSync::RPC_StopPage);
  calls.Add("RPC_StopAll", this, &PhotonCobblenewSync::RPC_StopAll);
  calls.Add("RPC_RaiseMessage", this, &PhotonCobblenewSync::RPC_RaiseMessage);
  calls.Add("RPC_RequestLateJoinSupplement", this, &PhotonCobblenewSync::RPC_RequestLateJoinSupplement);
  calls.Add("RPC_VersionManifestResponse", this, &PhotonCobblenewSync::RPC_VersionManifestResponse);
  calls.Add("RPC_ApplySceneScope", this, &PhotonCobblenewSync::RPC_ApplySceneScope);
  calls.Add("RPC_LateJoinComplete", this, &PhotonCobblenewSync::RPC_LateJoinComplete);
  calls.Add("RPC_ApplyUnsavedPage", this, &PhotonCobblenewSync::RPC_ApplyUnsavedPage);
  calls.Add("RPC_PageCrud", this, &PhotonCobblenewSync::RPC_PageCrud);
  calls.Add("RPC_ApplyPageReload", this, &PhotonCobblenewSync::RPC_ApplyPageReload);
  calls.Add("RPC_ApplyPageReloadCompressed", this, &PhotonCobblenewSync::RPC_ApplyPageReloadCompressed);
  node().Add<RoomVariables>();
  node().Add<RoomEffects>();
  node().Add<ObjectCalls>();
  node().Add<WorkspaceEditSync>();
  node().Add<PageLockManager>();
  node().Add<PageSnapshots>();
  node().Add<PageLockRequestRouter>();
  RoomClient& room = Multiplayer::Client();
  room.MasterChanged.Listen(this, &PhotonCobblenewSync::OnMaster);
  room.RoomJoined.Listen(this, &PhotonCobblenewSync::OnJoined);
  room.Disconnected.Listen(this, &PhotonCobblenewSync::OnDropped);
  room.PlayerAway.Listen(this, &PhotonCobblenewSync::OnAway);
  room.PlayerLeft.Listen(this, &PhotonCobblenewSync::OnLeft);
  LastingScripts::Behind->Add([] { return Instance && !Instance->IsInStep(); });
}

// Both compare with what they said last, so a frame in which nothing changed sends nothing.
void PhotonCobblenewSync::OnFrame() {
  SayIfCovered();
  LeaveForReturn();
}

void PhotonCobblenewSync::OnDestroy() {
  if (asking_) asking_->Stop();
}

// ---- starting and stopping

template <class... Args>
void PhotonCobblenewSync::TellAll(const char* call, void (PhotonCobblenewSync::*here)(const Args&...),
                                  const Args&... args) {
  // Everyone includes us: in a room the call comes back and acts here then, so it isn't also made
  // directly.
  if (ScriptRoom())
    view().Call(CallTo::Everyone, call, args...);
  else
    (this->*here)(args...);
}

// Each start has a number of its own. Whoever has just come may not know how often the page was started: the room does.
void PhotonCobblenewSync::BroadcastPlay(const std::string& pageId, int64_t pageVersion) {
  NoteWhileAway(pageId, true);
  // If we know of start 3 and the room of start 7, this one becomes 8. At the largest int32 the
  // number stays where it is.
  scriptVersion_ = std::max(scriptVersion_, LastStartOf(pageId));
  if (scriptVersion_ < std::numeric_limits<int32_t>::max()) ++scriptVersion_;
  if (ScriptRoom())
    view().Call(CallTo::Everyone, "RPC_StartScript", pageId, scriptVersion_, static_cast<int32_t>(pageVersion));
  else
    StartHere(pageId, scriptVersion_, static_cast<int32_t>(pageVersion));
}

void PhotonCobblenewSync::BroadcastStopPage(const std::string& pageId) {
  NoteWhileAway(pageId, false);
  TellAll("RPC_StopPage", &PhotonCobblenewSync::StopHere, pageId);
}

void PhotonCobblenewSync::Forget(const std::string& pageId) {
  // Drops the page from the records without stopping it.
  running_.erase(pageId);
  named_.erase(pageId);
}

void PhotonCobblenewSync::BroadcastStop() {
  // Away, the stop is noted page by page, because untold_ holds single pages.
  for (const auto& [id, start] : running_) NoteWhileAway(id, false);
  TellAll("RPC_StopAll", &PhotonCobblenewSync::StopAllHere);
}

// What is started or stopped while the line is down happens for everybody after the return.
void PhotonCobblenewSync::NoteWhileAway(const std::string& pageId, bool runs) {
  // The last word on a page counts: started and then stopped leaves false.
  if (ScriptAuthority::Away.Get()) untold_[pageId] = runs;
}

void PhotonCobblenewSync::TellWhatWasMissed() {
  // Emptied before the walk, because the broadcasts write to untold_ again if the line is down
  // once more.
  for (const auto& [id, runs] : std::exchange(untold_, {})) {
    if (!runs)
      BroadcastStopPage(id);
    else if (PageOf(id) && !running_.contains(id))
      BroadcastPlay(id, ProjectRepository::Instance().GetVersion(id));
  }
}

void PhotonCobblenewSync::StartHere(const std::string& pageId, int32_t version, int32_t pageVersion) {
  // A page that isn't here may still come, so its start is noted, but for at most 1000 running
  // pages and ids of at most 300 bytes. Pages that are here pass in any case.
  if (!PageOf(pageId) && (running_.size() >= MostRunning || pageId.size() > LongestId)) return;
  scriptVersion_ = std::max(scriptVersion_, version);
  // Another number means another start: if ours is 4 and the room says 6, the scripts of 4 have to
  // end before those of 6 can begin.
  if (const auto runs = running_.find(pageId); catchingUp_ && runs != running_.end() && runs->second != version) {
    StopHere(pageId);  // it was started anew while we were away
  }
  sawRoomState_ = true;
  // Keeps the number of a start that is already noted, so hearing of the same start twice doesn't
  // alter the record.
  running_.try_emplace(pageId, version);
  // Collects what the answer names; InStep stops the running pages that aren't in it.
  named_.insert(pageId);
  Start(pageId, pageVersion, catchingUp_).Forget();
}

Task<> PhotonCobblenewSync::Start(std::string pageId, int64_t pageVersion, bool joining) {
  // The page stays in running_, and Begin starts it from there.
  if (!pagesReady_) co_return;  // it starts with the others, once they are here
  // A page version of 0 asks for no fetch: the page is taken as it is here.
  if (ProjectRepository::Instance().GetVersion(pageId) < pageVersion && PageStateLoader::Instance) {
    co_await PageStateLoader::Instance->Fetch(pageId, pageVersion);
  }
  // While we waited, this component may have ended, the page may have gone, or StopHere may have
  // taken it out of running_. So everything is looked up only now.
  if (Ended()) co_return;
  PageData* page = PageOf(pageId);
  const auto running = running_.find(pageId);
  if (!page || running == running_.end()) co_return;
  // A page that already executes keeps the number under which its scripts began.
  if (!page->IsExecuting) page->Context->StartNumber = running->second;
  PageManager::Instance->ExecutePageWithoutBroadcast(*page, joining);
}

void PhotonCobblenewSync::StopHere(const std::string& pageId) {
  sawRoomState_ = true;
  // Has to go even if the page isn't here: a Start that still waits for its fetch finds no entry
  // afterwards and ends.
  running_.erase(pageId);
  named_.erase(pageId);
  if (PageData* page = PageOf(pageId)) PageManager::Instance->StopPageWithoutBroadcast(*page);
}

void PhotonCobblenewSync::StopAllHere() {
  sawRoomState_ = true;
  running_.clear();
  named_.clear();
  if (!PageManager::Instance) return;
  // Walks a copy, so that what happens when a page stops may change the manager's list.
  for (const Own<PageData>& page : std::vector(PageManager::Instance->Pages())) {
    PageManager::Instance->StopPageWithoutBroadcast(*page);
  }
}

// For the scripts of the one device that runs the room's.
void PhotonCobblenewSync::BroadcastMessage(const std::string& value) {
  if (!value.empty()) TellAll("RPC_RaiseMessage", &PhotonCobblenewSync::RaiseHere, value);
}

void PhotonCobblenewSync::RaiseHere(const std::string& value) {
  // Every device gets the message, but it is raised where the room's scripts run, or each would
  // react to it once more.
  if (ScriptAuthority::RunsRoomScripts()) MessageHandler::RaiseEvent(value, nullptr);
}

// From somebody who may only play, it has to come from a script.
namespace {
// A restart stands in both lists, so a script with that block may send the start as well as the
// stop.
constexpr std::string_view Starts[] = {"pages_run_page", "pages_restart_page", "pages_run_all"},
                           Stops[] = {"pages_stop_page", "pages_restart_page", "pages_stop_all"},
                           StopsAll[] = {"pages_stop_all"}, Raises[] = {"events_broadcast_message"};
}  // namespace

void PhotonCobblenewSync::RPC_StartScript(const std::string& pageId, int32_t version, int32_t pageVersion,
                                          const SentBy& by) {
  if (!SceneBlocks::Allow(by, Starts)) return;
  // What others start and stop while we ask what runs may be newer than the answer.
  if (hearsAnswer_ && WasAsked(by)) {
    // Suppose we asked A, and B stops page "p" before A's answer comes. A may still name "p" as
    // running; as B's word is in changed_, the page stays stopped.
    if (allChanged_ || changed_.contains(pageId)) return;
  } else if (catchingUp_) {
    // Also holds for the one whom we asked, as long as the manifest that opens the answer hasn't
    // come: until then it is news like anybody's.
    changed_.insert(pageId);
  }
  StartHere(pageId, version, pageVersion);
}

void PhotonCobblenewSync::RPC_StopPage(const std::string& pageId, const SentBy& by) {
  if (!SceneBlocks::Allow(by, Stops)) return;
  if (catchingUp_) changed_.insert(pageId);
  StopHere(pageId);
}

void PhotonCobblenewSync::RPC_StopAll(const SentBy& by) {
  if (!SceneBlocks::Allow(by, StopsAll)) return;
  // After this the starts in the answer are passed over, whatever page they name. Starts that
  // others send later still count.
  allChanged_ = catchingUp_;
  StopAllHere();
}

void PhotonCobblenewSync::RPC_RaiseMessage(const std::string& value, const SentBy& by) {
  if (SceneBlocks::Allow(by, Raises)) RaiseHere(value);
}

// ---- pages that begin by themselves

// Once for the room. Where nobody is left who knows what ran there, it begins anew.
bool PhotonCobblenewSync::ShouldAutoStart() const {
  // Each of these passes by itself, and Begin, InStep or Lead comes here again afterwards.
  if (autoStarted_ || !pagesReady_ || catchingUp_ || ScriptAuthority::Away.Get()) return false;
  if (!ScriptRoom()) return true;
  if (!DecidesScripts()) return false;
  // The room says that it was started, yet nothing runs here and we never learned what did: then
  // what ran there is lost.
  return !WasStarted() || (running_.empty() && !sawRoomState_);
}

Routine PhotonCobblenewSync::TryAutoStart(bool arrived) {
  if (!ShouldAutoStart()) co_return;
  // Set before the first wait, so that another call meanwhile ends at the test above.
  autoStarted_ = true;
  if (ScriptRoom()) {
    // What the lost run left in the room has to go before pages begin, or the new scripts would
    // meet old effects and first times.
    if (WasStarted() && running_.empty()) {
      RoomEffects::Instance->ForgetKeptEffects();
      RoomRuns::ForgetFirstTimes();
      LastingScripts::ForgetAll();
      (*Revived)();
    }
    // Told before the pages start: CatchUp on other devices reads from it whether there is
    // anything to ask about.
    Multiplayer::Client().SetRoomProperties({{AutoStartedProperty, true}});
  }
  sawRoomState_ = true;
  // Holds the pages as owners, since starting them takes several frames. Pages without blocks, or
  // that run already, stay out.
  std::vector<Own<PageData>> first;
  for (const Own<PageData>& page : PageManager::Instance->Pages()) {
    auto document = ProjectRepository::Instance().TryGetPage(page->Id);
    if (page->AutoStart && !page->IsExecuting && document && !document->Roots.empty()) first.push_back(page);
  }
  co_await PagesTogether::Start(std::move(first));
  // Lead and OnLeft come with false: there nobody has just arrived on this device.
  if (!arrived) co_return;
  // Gives the scripts that have just begun half a second before the greeting reaches them. The
  // insert below keeps us from being greeted twice.
  co_await Seconds(0.5f);
  int32_t me = ScriptAuthority::LocalActor();
  if (ScriptAuthority::RunsRoomScripts() && arrived_.insert(me).second) Greet(me);
}

void PhotonCobblenewSync::OnLocalPagesReady() {
  pagesReady_ = true;
  Begin();
}

// In the room, or back in it.
void PhotonCobblenewSync::Begin() {
  if (!pagesReady_) return;
  // After a return an earlier CatchUp may still be waiting; two of them would share the same
  // flags.
  if (asking_) asking_->Stop();
  // We ask if somebody else is here, unless we are the master and already know what runs: then the
  // others follow us.
  catchingUp_ = ScriptRoom() && WhoKnows() && !(DecidesScripts() && sawRoomState_);
  if (catchingUp_ && (!DecidesScripts() || WasStarted())) {
    SayIfCovered();  // before they greet us
    asking_ = Run(CatchUp());
    return;
  }
  catchingUp_ = false;
  // Has to come before the loop, because it fills running_ from the room's record.
  const bool goesOn = TakeWhatWasLeft();
  // Walks a copy, as scripts that start may change running_. The 0 takes each page as it is here,
  // and true says that it joins a run under way.
  for (const auto& [id, start] : std::map(running_)) Start(id, 0, true).Forget();
  if (DecidesScripts() && sawRoomState_) Lead();
  if (ScriptRoom()) TellWhatWasMissed();
  if (sawRoomState_) RoomEffects::Instance->ApplyKeptEffects(!running_.empty());
  // Without a record to go on from, the pages begin by themselves if they may, and the greeting
  // follows there. Otherwise the scripts go on where they were, and we are greeted here.
  if (!goesOn) return (void)Run(TryAutoStart(true));
  (*Resumed)();
  if (arrived_.insert(ScriptAuthority::LocalActor()).second) Greet(ScriptAuthority::LocalActor());
}

// ---- for whoever comes back alone

void PhotonCobblenewSync::LeaveForReturn() {
  if (!DecidesScripts() || !IsInStep() || !sawRoomState_) return;
  const bool alone = !WhoKnows();
  // Alone, it writes when running_ differs from what was left last. With others here, it writes
  // once, to take the record back. Otherwise nothing is sent.
  if (alone ? left_ == running_ : !left_) return;
  RoomVariables::Instance->Keep(alone);
  Json pages = Json::object();
  // Start 4 of page "p" at version 12 becomes "p": [4, 12], the form that TakeWhatWasLeft expects.
  for (const auto& [id, start] : running_) pages[id] = {start, ProjectRepository::Instance().GetVersion(id)};
  const Json left{{"by", Multiplayer::Client().me().userId}, {"pages", std::move(pages)}};
  left_ = alone ? std::optional(running_) : std::nullopt;
  Multiplayer::Client().SetRoomProperties({{LeftKey, alone ? RoomValue(WriteJson(left)) : RoomValue()}});
}

// For others all begins anew, and also if a page was saved since: the places of scripts are those of one version.
bool PhotonCobblenewSync::TakeWhatWasLeft() {
  if (!DecidesScripts() || sawRoomState_ || WhoKnows()) return false;
  const auto* text = ScriptRoom()->properties.Get<std::string>(LeftKey);
  const Json left = text ? ReadJson(*text).OrDefault() : Json();
  const Json& pages = PartOf(left, "pages");
  // The record counts for the same user alone; anyone else gets false here.
  if (TextOf(left, "by") != Multiplayer::Client().me().userId || !pages.is_object() || pages.size() > MostRunning)
    return false;
  RunningPages runs;
  for (const auto& [id, page] : pages.items()) {
    // One page that is gone, malformed or of another version refuses the whole record. As the
    // pages are gathered in runs, running_ is untouched then.
    if (!PageOf(id) || !page.is_array() || page.size() != 2 || !page[0].is_number_integer() ||
        page[1] != ProjectRepository::Instance().GetVersion(id))
      return false;
    runs[id] = page[0].get<int32_t>();
    // Keeps the next start above every number in the record.
    scriptVersion_ = std::max(scriptVersion_, runs[id]);
  }
  running_ = std::move(runs);
  sawRoomState_ = true;
  RoomVariables::Instance->TakeKept();
  return true;
}

// ---- in step with the room

// The master, or whoever else is here when that is us.
RoomPlayer* PhotonCobblenewSync::WhoKnows() const {
  if (!ScriptRoom()) return nullptr;
  int32_t me = ScriptAuthority::LocalActor();
  RoomPlayer* master = ScriptRoom()->Find(ScriptRoom()->master);
  // The master comes first, then the first other active player. Null means that we are alone or
  // not in a room.
  if (master && master->actor != me && !master->inactive) return master;
  for (const auto& [actor, player] : ScriptRoom()->players) {
    if (actor != me && !player->inactive) return player.Get();
  }
  return nullptr;
}

// The person who is asked may leave, or never answer.
Routine PhotonCobblenewSync::CatchUp() {
  // What an earlier round gathered would otherwise count as part of this answer.
  named_.clear();
  changed_.clear();
  allChanged_ = hearsAnswer_ = false;
  // Other people's edits wait from here until InStep releases them, so that they fall on pages
  // that are up to date.
  if (PageStateLoader::Instance) PageStateLoader::Instance->HoldEdits();
  // Only a wait that ran its full time counts. If the person leaves or the master changes, the
  // next one is asked at no cost.
  for (int unanswered = 0; unanswered < MostUnanswered;) {
    RoomPlayer* knows = WhoKnows();
    if (!knows || (DecidesScripts() && !WasStarted())) break;  // nothing runs yet
    // The teller is set before the question goes out, because WasAsked takes an answer from this
    // actor alone.
    int32_t asked = RoomVariables::Instance->teller = knows->actor;
    view().CallOne(*knows, "RPC_RequestLateJoinSupplement", ScriptAuthority::LocalActor());
    double until = Clock::RealTime() + PagesPatience;
    // Ends when InStep clears catchingUp_, when the time is up, or when somebody else has become
    // the one to ask.
    while (catchingUp_ && Clock::RealTime() < until && (knows = WhoKnows()) && knows->actor == asked) {
      co_await NextFrame();
    }
    if (!catchingUp_) co_return;
    // People who are still loading have started nothing yet.
    if (Clock::RealTime() >= until && WasStarted()) ++unanswered;
  }
  if (!ScriptAuthority::Online()) co_return;  // back in the room, it begins anew
  if (!DecidesScripts()) {
    Log::Warning("[PhotonCobblenewSync] Nobody says what runs in the room; what begins by itself does here.");
    for (const Own<PageData>& page : std::vector(PageManager::Instance->Pages())) {
      // Under another number, its scripts would be lost with the device that runs them.
      if (page->AutoStart) running_.try_emplace(page->Id, LastStartOf(page->Id));
    }
  }
  // Started while catchingUp_ is still set, since InStep below goes on to lead or to tell what was
  // missed, and both rely on running_ as it now stands.
  for (const auto& [id, start] : std::map(running_)) Start(id, 0, true).Forget();
  // False, because no complete answer came: named_ may lack pages that do run, so nothing is
  // stopped for being absent from it. If we are the master, InStep leads on to TryAutoStart.
  InStep(false);
}

void PhotonCobblenewSync::InStep(bool told) {
  // The first call ends the catching up, and a second one finds it ended and does nothing.
  if (!std::exchange(catchingUp_, false)) return;
  RoomVariables::Instance->teller = 0;
  if (told) {
    sawRoomState_ = true;
    for (const std::string& id : PageExecutionRegistry::RunningIds()) {
      if (!named_.contains(id)) StopHere(id);  // while we were away
    }
    // Also drops starts of pages that never got to execute here, which the loop above doesn't see.
    std::erase_if(running_, [this](const auto& page) { return !named_.contains(page.first); });
  }
  // Waits until the starts and stops are settled, since held edits may touch those same pages.
  if (PageStateLoader::Instance) PageStateLoader::Instance->ReleaseEdits();
  RoomEffects::Instance->ApplyKeptEffects(!running_.empty());
  if (DecidesScripts())
    Lead();
  else
    RoomVariables::Instance->TellAgain();
  TellWhatWasMissed();
}

// As the master: the others do as we do.
void PhotonCobblenewSync::Lead() {
  // A device that already has a start under this number keeps its record, so telling everything
  // again is harmless to it. Page version 0 makes nobody fetch.
  for (const auto& [id, start] : running_) {
    view().Call(CallTo::Others, "RPC_StartScript", id, start, int32_t{0});
  }
  RoomVariables::Instance->TellAgain();
  // The greetings that the last master still owed stand in the room's properties.
  GreetForWhoLeft(*this);
  Run(TryAutoStart(false));
}

void PhotonCobblenewSync::OnMaster(RoomPlayer*) {
  // InStep or Begin does the same once it gets there, with the state known by then.
  if (catchingUp_ || !pagesReady_) return;
  if (DecidesScripts())
    Lead();
  else
    RoomVariables::Instance->TellAgain();
}

void PhotonCobblenewSync::OnJoined() {
  // Cleared before Begin, because ShouldAutoStart refuses while we are away.
  ScriptAuthority::Away = false;
  Begin();
}

void PhotonCobblenewSync::OnDropped(Cause) {
  ScriptAuthority::Away = true;
  if (JoinedRoom* room = Multiplayer::Client().left()) {
    // Whoever was in the room before the line broke has arrived already, and isn't greeted again
    // after our return.
    for (const auto& [actor, player] : room->players) arrived_.insert(actor);
  }
}

void PhotonCobblenewSync::OnAway(RoomPlayer& player) { arrived_.insert(player.actor); }

void PhotonCobblenewSync::OnLeft(RoomPlayer& player) {
  // Gone for good, unlike in OnAway: under this number they would be greeted as new.
  arrived_.erase(player.actor);
  (*RoomPlayerEvents::Left)(player.actor);
  // The one who left may have been the last who knew what ran.
  if (DecidesScripts()) Run(TryAutoStart(false));
}

void PhotonCobblenewSync::RPC_RequestLateJoinSupplement(int32_t, const SentBy& by) {
  // The actor comes from the sender, not from the argument. While one answer is under way, further
  // questions from the same person start no second one.
  if (by.sender && answering_.insert(by.sender->actor).second) Run(Answer(by.sender->actor));
}

Routine PhotonCobblenewSync::Answer(int32_t actor) {
  double until = Clock::RealTime() + OwnPagesPatience;
  while ((!pagesReady_ || catchingUp_) && Clock::RealTime() < until) co_await NextFrame();
  answering_.erase(actor);
  // Looked up after the wait, as the person may have left by then, and held as an owner through
  // the calls below.
  Own<RoomPlayer> player(ScriptRoom() ? ScriptRoom()->Find(actor) : nullptr);
  // The master may have changed since the question was sent: then the new one is asked too.
  if (!player || !PageManager::Instance || !(DecidesScripts() || ScriptRoom()->master == actor)) co_return;
  // Read before the insert at the end, which would make everybody look like somebody who came
  // back.
  bool back = arrived_.contains(actor);
  // The order matters to the receiver: the manifest opens the answer, pages and variables come
  // before the starts that use them, and RPC_LateJoinComplete is last, since InStep then stops
  // whatever wasn't named.
  view().CallOne(*player, "RPC_VersionManifestResponse", Record::Write(PageStateLoader::BuildVersionManifest()));
  if (auto scene = PageManager::Instance->Document(std::string(ReservedPageIds::SceneScope))) {
    view().CallOne(*player, "RPC_ApplySceneScope", Record::Write(*scene));
  }
  for (const Own<PageData>& page : PageManager::Instance->Pages()) {  // the backend can't tell of these
    // Version 0 means never saved. Empty pages aren't worth a call.
    auto unsaved =
        ProjectRepository::Instance().GetVersion(page->Id) ? std::nullopt : PageManager::Instance->Document(page->Id);
    if (!unsaved || unsaved->Roots.empty()) continue;
    view().CallOne(*player, "RPC_ApplyUnsavedPage", Pack(Record::Write(*unsaved)));
  }
  RoomVariables::Instance->TellAll(player.Get(), back);
  for (const auto& [id, start] : running_) {
    view().CallOne(*player, "RPC_StartScript", id, start,
                   static_cast<int32_t>(ProjectRepository::Instance().GetVersion(id)));
  }
  view().CallOne(*player, "RPC_LateJoinComplete");
  if (DecidesScripts() && arrived_.insert(actor).second) Greet(actor);
}

// ---- greetings

bool PhotonCobblenewSync::IsCovered() { return *Quelt::UI::QueltLoadingCover::IsShowing || (*Covers)(); }

void PhotonCobblenewSync::SayIfCovered() {
  const bool covered = IsCovered();
  // Nothing is remembered while there is no room, so a change made offline is told once we are in
  // one.
  if (!ScriptRoom() || covered == saidCovered_) return;
  saidCovered_ = covered;
  Multiplayer::Client().SetProperties(Multiplayer::Client().me(),
                                      {{CoveredKey, covered ? RoomValue(true) : RoomValue()}});
}

void PhotonCobblenewSync::Greet(int32_t actor, const std::string& page) {
  const std::string key = GreetsWith(actor, page);
  // One greeting for each key: a newer one stops the older, so the scripts don't hear of the same
  // arrival twice.
  Ref<RunningRoutine>& greeting = greeting_[key];
  if (greeting) greeting->Stop();
  // Stands in the room until the greeting is done. If the master leaves before that, the next one
  // finds it in GreetForWhoLeft.
  if (ScriptRoom()) Multiplayer::Client().SetRoomProperties({{key, RoomValue(true)}});
  greeting = Run(GreetOnceSeen(actor, page));
}

Routine PhotonCobblenewSync::GreetOnceSeen(int32_t actor, std::string page) {
  const auto isMe = [actor] { return actor == ScriptAuthority::LocalActor(); };
  const auto player = [actor] { return ScriptRoom() ? ScriptRoom()->Find(actor) : nullptr; };
  // Never at once: whoever begins anew is still putting away what they had.
  do {
    co_await NextFrame();
  } while (isMe() ? IsCovered() : player() && player()->properties.Get<bool>(CoveredKey));
  // Another device may have taken over the scripts meanwhile. The key stays in the room then, for
  // that device to act on.
  if (!ScriptAuthority::RunsRoomScripts()) co_return;
  if (ScriptRoom()) Multiplayer::Client().SetRoomProperties({{GreetsWith(actor, page), RoomValue()}});
  // Somebody who left while we waited is not announced, though their key has been cleared.
  if (isMe() || player()) (*RoomPlayerEvents::Arrived)(actor, page);
}

// Nobody but the one whom we asked says what we missed.
bool PhotonCobblenewSync::WasAsked(const SentBy& by) const {
  // InStep sets the teller to 0 when it is done, and catchingUp_ ends with it, so late parts of an
  // answer are dropped.
  return catchingUp_ && by.sender && by.sender->actor == RoomVariables::Instance->teller;
}

void PhotonCobblenewSync::RPC_VersionManifestResponse(const std::string& json, const SentBy& by) {
  if (!WasAsked(by) || !PageStateLoader::Instance) return;
  // From here on, starts from this person are the answer and give way to changed_; before, they
  // were news.
  hearsAnswer_ = true;  // until it is complete
  if (auto theirs = Record::Read<VersionManifest>(json)) PageStateLoader::Instance->ProcessVersionManifest(*theirs);
}

void PhotonCobblenewSync::RPC_ApplySceneScope(const std::string& json, const SentBy& by) {
  if (!WasAsked(by) || !PageManager::Instance) return;
  // Takes reserved pages alone, so an ordinary page can't come in this way.
  auto scene = UnifiedPageDocument::Read(json);
  if (scene && ReservedPageIds::IsReserved(scene->PageId)) PageManager::Instance->Take(std::move(*scene));
}

// The sender may be no author, so saved pages stay as they were saved.
void PhotonCobblenewSync::RPC_ApplyUnsavedPage(const Bytes& packed, const SentBy& by) {
  if (!WasAsked(by) || !PageManager::Instance) return;
  // What can't be unpacked becomes empty text, which is then refused as a page.
  auto page = UnifiedPageDocument::Read(Unpack(packed).value_or(""));
  if (!page || ReservedPageIds::IsReserved(page->PageId)) return;
  if (ProjectRepository::Instance().GetVersion(page->PageId) > 0) return;
  // Whatever number the sender wrote, here too the page has never been saved.
  page->Version = 0;
  PageManager::Instance->Take(std::move(*page));
}

void PhotonCobblenewSync::RPC_LateJoinComplete(const SentBy& by) {
  if (WasAsked(by)) InStep(true);
}

// ---- what people do to pages

// Nobody changes a page that somebody else has in hand.
bool PhotonCobblenewSync::MayChange(const std::string& pageId, const SentBy& by) {
  // Tests PageStateLoader as well, because both callers go on to use it without a test of their
  // own.
  return by.sender && PageStateLoader::Instance && PageLockManager::Instance->IsLockHolder(pageId, by.sender->actor);
}

void PhotonCobblenewSync::RPC_PageCrud(const std::string& json, const SentBy& by) {
  auto edit = Record::Read<PageCrudPayload>(json);
  if (!edit || !MayChange(edit->PageId, by)) return;
  // The empty id stands for all pages. The actor's number is kept instead of the player, who may
  // be gone by the time the edit has its turn.
  PageStateLoader::Instance->WhenHere({}, [edit = std::move(*edit), by = by.sender->actor] {
    if (PageManager::Instance) PageManager::Instance->Apply(edit, by);
  });
}

void PhotonCobblenewSync::BroadcastPageReload(const UnifiedPageDocument& page) {
  if (!ScriptRoom()) return;
  std::string whole = Record::Write(page);
  Bytes packed = Pack(whole);
  // Packing a very short page can make it longer, and then the plain text is sent.
  if (packed.size() < whole.size())
    view().Call(CallTo::Others, "RPC_ApplyPageReloadCompressed", page.PageId, packed);
  else
    view().Call(CallTo::Others, "RPC_ApplyPageReload", page.PageId, whole);
}

void PhotonCobblenewSync::RPC_ApplyPageReload(const std::string& pageId, const std::string& payload, const SentBy& by) {
  if (!MayChange(pageId, by) || !PageManager::Instance) return;
  auto page = std::make_shared<Reading<UnifiedPageDocument>>(UnifiedPageDocument::Read(payload));
  // MayChange looked at the lock of pageId, so the page inside has to be that same one.
  if (!*page || (*page)->PageId != pageId) return;
  PageStateLoader::Instance->WhenHere(pageId, [pageId, page] {
    // The edit may have waited, so both instances are tested again when its turn comes.
    if (!PageManager::Instance || !Instance) return;
    PageManager::Instance->Take(std::move(**page));
    // It was started before it was here.
    if (Instance->running_.contains(pageId)) Instance->Start(pageId, 0, false).Forget();
  });
}

void PhotonCobblenewSync::RPC_ApplyPageReloadCompressed(const std::string& pageId, const Bytes& packed,
                                                        const SentBy& by) {
  // Goes on through the plain call, so the lock and the id are checked there in the same way.
  if (auto whole = Unpack(packed)) RPC_ApplyPageReload(pageId, *whole, by);
}
