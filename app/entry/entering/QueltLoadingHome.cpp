/*
 * Takes the user home from the loading screen. Leave stops the entry under way and then either
 * frees the lobby again, if it was never left, or goes to the home scene, waiting first for a
 * scene load that is still running. Watch raises Reachable once the home scene has loaded, and
 * QueltLoadingHomeWatch shows or hides the button by that flag.
 */
#include "app/entry/entering/QueltLoadingHome.h"

#include "app/entry/content/BundleLoader.h"
#include "app/entry/content/CacheSystem.h"
#include "app/entry/content/LoadingManager.h"
#include "app/entry/content/QueltEntry.h"
#include "app/entry/content/QueltEntryClock.h"
#include "app/entry/entering/QueltLoadingCover.h"
#include "app/entry/entering/RoomJoinPhoton.h"
#include "app/entry/home/HomeUIDisabler.h"
#include "app/entry/home/TPSLoader.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/entry/rooms/RoomManager.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "engine/interface/Layout.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

namespace {
constexpr std::string_view Home = "HomeScene";
BundleLoader* Loader() { return BundleLoader::Instance.Get().Get(); }
bool Busy(const BundleLoader* loader) { return loader && (loader->IsLoading || loader->Switching); }
}  // namespace

void QueltLoadingHome::Watch() {
  Scenes::loaded().Listen(Action<Scene&, SceneMode>([](Scene& scene, SceneMode) {
    if (scene.name == Home) Reachable = true;
  }));
}

bool QueltLoadingHome::LeftJustNow() { return Clock::RealTime() - LeftAt < JustNow; }

void QueltLoadingHome::Leave() {
  QueltEntryClock::End("left through the loading screen's Home button");
  // Noted before Stop, so whatever reacts to the cancelling already finds LeftJustNow true.
  LeftAt = Clock::RealTime();
  Stop();
  if (StillInLobby()) return StayInLobby();
  QueltLoadingCover::SayLeaving();
  // Started after Stop and on the loader, so it is not among the routines that Stop has just
  // ended.
  if (Busy(Loader())) Loader()->Run(HomeOnceLoaded(*Loader()));
  else GoHome();
}

// Any of the managers may be absent, so each is tested by itself and a missing one does not keep
// the others from stopping.
void QueltLoadingHome::Stop() {
  if (CacheSystem* files = CacheSystem::Instance.Get().Get()) {
    files->CancelEntryDownloads();
    files->StopRoutines();
    files->resetDownloader();
    files->AbandonQuestions();
  }
  if (LoadingManager* entry = LoadingManager::Instance.Get().Get()) entry->StopRoutines();
  if (Loader()) Loader()->AbortSceneFetch();
  if (RoomManager* rooms = RoomManager::Instance.Get().Get()) rooms->CancelJoin();
  QueltEntry::Done();
}

// The active scene alone does not decide: while the loader is busy, home may still be active
// though another scene is on its way.
bool QueltLoadingHome::StillInLobby() { return Scenes::Active().name == Home && !Busy(Loader()); }

void QueltLoadingHome::StayInLobby() {
  if (Multiplayer::InRoom()) {
    Multiplayer::Client().Hold(false);
    Multiplayer::Client().Leave();
  }
  if (HomeUIDisabler* menus = HomeUIDisabler::Instance.Get().Get()) {
    menus->enableMenus();
    for (TPSLoader* list : {menus->learningModetpsloader.Get(), menus->trainingModetpsloader.Get()}) {
      if (list) list->EnabledAllBtns(true);
    }
  }
  // Clears the clicks and the started mark of each join in the list; with the mark left standing,
  // Twice would refuse the next start.
  for (size_t i = RoomJoinPhoton::All->size(); i-- > 0;) (*RoomJoinPhoton::All)[i]->ResetJoin();
  QueltLoadingCover::Hide();
}

void QueltLoadingHome::GoHome() {
  Multiplayer::Client().Hold(false);
  // The keeper leaves the room and loads home in one call, so the two steps below are only for
  // when there is none.
  if (VirtualWorldManager* keeper = VirtualWorldManager::Instance.Get().Get()) return keeper->LeaveRoomAndLoadHomeScene();
  if (Multiplayer::InRoom()) Multiplayer::Client().Leave();
  if (Loader()) Loader()->LoadScene(std::string(Home));
}

// Looks at the lobby again after the wait, since the load that was running decides which scene is
// active now.
Routine QueltLoadingHome::HomeOnceLoaded(BundleLoader& loader) {
  while (Busy(&loader)) co_await NextFrame();
  co_await NextFrame();
  if (StillInLobby()) StayInLobby();  // it was home that was loading
  else GoHome();
}

// ---- the button

void QueltLoadingHomeWatch::OnEnable() {
  // Forgets the last state, so the OnFrame below applies the flag even if it has not changed.
  shown_.reset();
  OnFrame();
}

void QueltLoadingHomeWatch::OnFrame() {
  bool reachable = QueltLoadingHome::Reachable;
  if (shown_ == reachable) return;
  shown_ = reachable;
  // Switches off the children and graphics but not this node, which has to go on getting frames to
  // notice when home becomes reachable.
  for (Node* child : node().children()) child->SetActive(reachable);
  for (const Own<Component>& component : node().components()) {
    if (auto* graphic = As<Graphic>(*component)) graphic->SetEnabled(reachable);
  }
  if (auto* control = node().Get<Control>()) control->SetInteractable(reachable);
  node().Need<LayoutSize>().SetIgnored(!reachable);
}

}  // namespace Quelt::UI
