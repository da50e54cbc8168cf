/*
 * Leads back from a loading screen in a fixed order: note the time, stop downloads, questions,
 * routines and the join, then choose the way. Where the home scene is active and nothing loads,
 * leaving the room and hiding the cover is enough. Otherwise the home scene is loaded, but not
 * before a scene change under way has ended, as HomeOnceLoaded waits for that on the loader
 * itself.
 */
#include "app/home/entering/QueltLoadingHome.h"

#include "app/files/downloads/BundleLoader.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/home/entering/LoadingManager.h"
#include "app/home/entering/QueltEntry.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

namespace {
constexpr std::string_view Home = "HomeScene";
BundleLoader* Loader() { return BundleLoader::Instance.Get(); }
bool Busy(const BundleLoader* loader) { return loader && (loader->IsLoading || loader->Switching); }
}  // namespace

// LeftAt begins at -1000, so this is false right after the program starts: 5 + 1000 is not below
// 20.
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
  // Comes last, since it destroys the host whose LoadingManager was stopped above.
  QueltEntry::Done();
}

bool QueltLoadingHome::StillInLobby() { return Scenes::Active().name == Home && !Busy(Loader()); }

void QueltLoadingHome::StayInLobby() {
  if (Multiplayer::InRoom()) {
    Multiplayer::Client().Hold(false);
    Multiplayer::Client().Leave();
  }
  (*Stays)();
  QueltLoadingCover::Hide();
}

void QueltLoadingHome::GoHome() {
  Multiplayer::Client().Hold(false);
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
}

Routine QueltLoadingHome::HomeOnceLoaded(BundleLoader& loader) {
  while (Busy(&loader)) co_await NextFrame();
  co_await NextFrame();
  // Asked again, because the scene that was loading may have become the active one by now.
  if (StillInLobby())
    StayInLobby();  // it was home that was loading
  else
    GoHome();
}

}  // namespace Quelt::UI
