/*
 * Gets a chosen scene ready and then joins its room. GetSceneData fetches the details,
 * downloadDocuments requests the files they name, and once these are there loadScene enters.
 * Without a scene to fetch, stopLoading leads to the same place. Meanwhile OnFrame reports
 * progress as long as isLoading is set and calls stopLoading afterwards; stopped_ and hasJoined
 * make sure that neither way ends twice.
 */
#include "app/home/entering/LoadingManager.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/files/downloads/AlertSaver.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/downloads/QueltSceneWarmer.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Quelt::Approval::QueltSceneVisibility;

void LoadingManager::OnCreate() {
  // The first one stays the instance; a later one does not replace it.
  if (!Instance.Get()) Instance = this;
}

void LoadingManager::OnStart() {
  if (CacheSystem* files = CacheSystem::Instance.Get()) files->resetDownloader();
  Run(GetSceneData());
}

// ---- what the scene consists of

Routine LoadingManager::GetSceneData() {
  // Only failed fetches count. If the choice has changed during a fetch, the loop starts over at
  // once with the new id.
  for (int failures = 0;;) {
    TPSaver* chosen = TPSaver::Instance.Get();
    const int id = chosen ? chosen->sceneID : TPSaver::NoSavedScene;
    // Nothing is saved for this room, so it is joined without downloads.
    if (id == TPSaver::NoSavedScene) break;
    QueltSceneWarmer::Warm(id);  // who waited at its card sees what was saved meanwhile, too
    // Uses the fetch that is already on its way, if there is one, and otherwise begins its own.
    Task<QueltSceneWarmer::Details> coming = QueltSceneWarmer::Take(id);
    if (!coming) coming = QueltSceneWarmer::Fetch(id);
    QueltSceneWarmer::Details details = co_await coming;
    // Read again, since the choice may have changed or gone during the wait. If it has gone, the
    // next turn ends the loop.
    chosen = TPSaver::Instance.Get();
    if (!chosen || chosen->sceneID != id) continue;  // somebody has chosen another one meanwhile
    if (details) {
      if (details->idTp == std::string()) break;
      QueltSceneWarmer::HandOff(id, *details);
      // Kept so that startLoadingWindow can request the files again without fetching the details.
      myTP = *details;
      downloadDocuments(*myTP);
      co_return;
    }
    Log::Warning("[LoadingManager] " + details.why);
    // An expired login and a missing password are handled before failures are counted, because
    // trying again would mend neither.
    if (ApiConnection::LooksExpired(details.why)) {
      QueltPhotonAuth::LoginExpired();
      co_return;
    }
    if (details.why == QueltSceneVisibility::PasswordRequired) {  // it got one after people saw its card
      AskForPassword(id);
      co_return;
    }
    // Checked before the count goes up, so the first try is followed by MaxFailures more.
    if (failures == MaxFailures) {
      QueltConnectionTrouble::BackToMenu("room.joinFailed.title", "room.joinFailed.body", "", false);
      co_return;
    }
    QueltLoadingCover::Say("loading.slow");
    // Waits 1, 2, 4 and then 8 seconds, and never longer.
    co_await RealSeconds(std::min(std::ldexp(1.0f, failures++), 8.0f));
  }
  stopLoading();
}

void LoadingManager::AskForPassword(int id) {
  SceneData* chosen = SceneData::instance.Get();
  const std::string title = chosen ? chosen->sceneName : "";
  QueltLoadingHome::Leave();
  // This loading ends here: GetSceneData returns after the call, and GoBackIn is handed over for
  // entering anew.
  QueltSceneVisibility::AskPassword(std::to_string(id), title, "", Action<>(&VirtualWorldManager::GoBackIn));
}

void LoadingManager::stopLoading() {
  // OnFrame calls this on every frame once isLoading is false, so only the first call may do
  // anything until startLoadingWindow resets the flag.
  if (std::exchange(stopped_, true)) return;
  QueltLoadingCover::Downloading(1);
  Say(QueltLoc::Get("loading.progress", {1, 1, 100}));
  Run(JoinSoon());
}

Routine LoadingManager::JoinSoon() {
  co_await RealSeconds(0.2f);
  // Joins only if isLoading is still set, which is the way without files. After a download the
  // flag is already false, and loadSceneDelayed does the joining.
  if (std::exchange(isLoading, false)) loadScene();
}

// ---- its files

void LoadingManager::downloadDocuments(const TP& scene) {
  QueltEntryClock::Mark("scene details received; checking its files");
  CacheSystem::Request files;
  // A missing link is added as an empty one: an element with only an OBJ file gives two entries.
  auto add = [&](const std::optional<std::string>& link) { files.links.push_back(link.value_or("")); };
  for (const TPDocument& document : scene.Documents) {
    if (document.Type != "PDF") add(document.Fichier);
  }
  for (const ElementsEnvironnement& element : scene.ElementsEnvironnement) {
    add(element.OBJFile);
    add(element.MTLFile);
  }
  for (const TPCharacter& character : scene.Characters) add(character.File);
  if (std::string key = scene.environnementUnity.identifier.value_or(""); !key.empty()) {
    files.addressables.push_back(key);
    // Not waited for here; it runs beside the downloads.
    Surroundings::Prepare(key).Forget();  // while the files come
  }
  files.showAcceptanceUi = true;
  files.callback = {this, &LoadingManager::onFinishDownloadingDocuments};
  files.callbackfail = {this, &LoadingManager::OnFailedToDownloadObject};
  CacheSystem::Instance->DownloadObject(std::move(files));
}

void LoadingManager::onFinishDownloadingDocuments() {
  // Cleared before the short delay, so that the next frame calls stopLoading and the cover shows
  // 100 percent before the room is joined.
  isLoading = false;
  Run(loadSceneDelayed());
}

void LoadingManager::OnFailedToDownloadObject(const std::string& reason) {
  // isLoading is left as it is, so a failed file does not lead into the room from here.
  CacheSystem::OnFailedToDownloadObject(reason);
}

void LoadingManager::startLoadingWindow() {
  isLoading = true;
  // Both flags are reset, or a second round could neither finish its display nor join.
  hasJoined = stopped_ = false;
  QueltLoadingCover::Downloading(0);
  node().SetActive(true);
  if (myTP) downloadDocuments(*myTP);
}

void LoadingManager::OnFrame() {
  if (isLoading)
    Report();
  else
    stopLoading();
}

// How far the files are, on the cover.
void LoadingManager::Report() {
  CacheSystem* files = CacheSystem::Instance.Get();
  if (!files || files->downloadingElementsCount < 1) return;
  float amount = files->GlobalProgress();
  QueltLoadingCover::SetCounting(true);
  QueltLoadingCover::Downloading(amount);
  int count = files->downloadingElementsCount;
  // The file reached is capped at the count, so a counter at 6 of 5 reads 5 of 5.
  std::string text = QueltLoc::Get("loading.progress", {std::min(files->currentFileReached, count), count,
                                                        QueltLoadingCover::DownloadingValue(amount) * 100});
  // The sizes appear only once a total is known.
  if (files->TotalBytesToDownload > 0) {
    auto readable = [](int64_t bytes) {
      return CacheSystem::ConvertKilobytesToReadableSize(static_cast<double>(bytes));
    };
    text +=
        "\n" + QueltLoc::Get("loading.size", {readable(files->BytesDownloaded), readable(files->TotalBytesToDownload)});
  }
  Say(text);
}

void LoadingManager::Say(const std::string& text) {
  QueltLoadingScreen* screen = QueltLoadingCover::Screen();
  // Without a screen or its status label the text is dropped.
  if (screen && screen->status) screen->status->SetText(text);
}

// ---- into the room, or home

Routine LoadingManager::loadSceneDelayed() {
  co_await RealSeconds(0.15f);
  loadScene();
}

void LoadingManager::loadScene() {
  // Two routines can arrive here, and the first one joins. If loading has begun again during their
  // wait, neither does.
  if (isLoading || hasJoined) return;
  hasJoined = true;
  QueltEntryClock::Mark("files ready; joining the room");
  SceneData* chosen = SceneData::instance.Get();
  RoomManager* rooms = RoomManager::Instance.Get();
  if (rooms && chosen) rooms->OnEnterButtonClicked(chosen->RoomToJoinName, chosen->SceneToLoadName);
}

void LoadingManager::returnHome() {
  // Downloads are stopped before the room is left; without a CacheSystem the way home is the same.
  if (CacheSystem* files = CacheSystem::Instance.Get()) {
    files->CancelEntryDownloads();
    files->resetDownloader();  // what still waits must not begin at home
  }
  QueltEntryClock::End("entry stopped; back to Home");
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  QueltEntry::Done();
}
