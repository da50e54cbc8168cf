#include "app/home/entering/QueltLoadingHome.h"

#include "app/files/downloads/BundleLoader.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/home/entering/LoadingManager.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/TPSLoader.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

namespace {
constexpr std::string_view Home = "HomeScene";
BundleLoader* Loader() { return BundleLoader::Instance.Get(); }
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
  LeftAt = Clock::RealTime();
  Stop();
  if (StillInLobby()) return StayInLobby();
  QueltLoadingCover::SayLeaving();
  if (Busy(Loader()))
    Loader()->Run(HomeOnceLoaded(*Loader()));
  else
    GoHome();
}

void QueltLoadingHome::Stop() {
  if (CacheSystem* files = CacheSystem::Instance.Get()) {
    files->CancelEntryDownloads();
    files->StopRoutines();
    files->resetDownloader();
    files->AbandonQuestions();
  }
  if (LoadingManager* entry = LoadingManager::Instance.Get()) entry->StopRoutines();
  if (Loader()) Loader()->AbortSceneFetch();
  if (RoomManager* rooms = RoomManager::Instance.Get()) rooms->CancelJoin();
  QueltEntry::Done();
}

bool QueltLoadingHome::StillInLobby() { return Scenes::Active().name == Home && !Busy(Loader()); }

void QueltLoadingHome::StayInLobby() {
  if (Multiplayer::InRoom()) {
    Multiplayer::Client().Hold(false);
    Multiplayer::Client().Leave();
  }
  if (HomeUIDisabler* menus = HomeUIDisabler::Instance.Get()) {
    menus->enableMenus();
    for (TPSLoader* list : {menus->learningModetpsloader.Get(), menus->trainingModetpsloader.Get()}) {
      if (list) list->EnabledAllBtns(true);
    }
  }
  for (size_t i = RoomJoinPhoton::All->size(); i-- > 0;) (*RoomJoinPhoton::All)[i]->ResetJoin();
  QueltLoadingCover::Hide();
}

void QueltLoadingHome::GoHome() {
  Multiplayer::Client().Hold(false);
  if (VirtualWorldManager* keeper = VirtualWorldManager::Instance.Get())
    return keeper->LeaveRoomAndLoadHomeScene();
  if (Multiplayer::InRoom()) Multiplayer::Client().Leave();
  if (Loader()) Loader()->LoadScene(std::string(Home));
}

Routine QueltLoadingHome::HomeOnceLoaded(BundleLoader& loader) {
  while (Busy(&loader)) co_await NextFrame();
  co_await NextFrame();
  if (StillInLobby())
    StayInLobby();  // it was home that was loading
  else
    GoHome();
}

// ---- the button

void QueltLoadingHomeWatch::OnEnable() {
  shown_.reset();
  OnFrame();
}

void QueltLoadingHomeWatch::OnFrame() {
  bool reachable = QueltLoadingHome::Reachable;
  if (shown_ == reachable) return;
  shown_ = reachable;
  for (Node* child : node().children()) child->SetActive(reachable);
  for (const Own<Component>& component : node().components()) {
    if (auto* graphic = As<Graphic>(*component)) graphic->SetEnabled(reachable);
  }
  if (auto* control = node().Get<Control>()) control->SetInteractable(reachable);
  node().Need<LayoutSize>().SetIgnored(!reachable);
}

}  // namespace Quelt::UI
