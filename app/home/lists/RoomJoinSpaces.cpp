/*
 * Takes a ready-made space from the click to the entry, by way of whatever still has to be
 * downloaded. The second click collects the keys of the space, loads its catalogue first if it is
 * a DLC, and has the missing bytes measured. With nothing missing it goes straight to
 * OnNoUpdateFound, which fills SceneData and enters; otherwise a question and a download come
 * first, and the finished download starts the same path again from the click. measuring_ and
 * downloading keep further clicks from starting a second run meanwhile.
 */
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/files/downloads/QueltDownloadLedger.h"
#include "app/files/downloads/QueltDownloadNotice.h"
#include "app/files/downloads/QueltSceneWarmer.h"
#include "app/files/downloads/RemoteCatalogue.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/lists/ComingHome.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/SpacesForOne.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"

using namespace Quelt::UI;

// Gives the card only when it has both its scene and its manager, so callers may use the two
// without checking them again.
QueltSpaceIdentifier* RoomJoinPhoton::Card() const {
  auto* card = node().Get<QueltSpaceIdentifier>();
  return card && card->myScene && card->myManager ? card : nullptr;
}

void RoomJoinPhoton::onClickJoinQueltSpaceRoom() {
  QueltSpaceIdentifier* card = Card();
  if (card) {
    QueltSpaceManager& screen = *card->myManager;
    screen.showCopyBtn(true);
    screen.SetPreview(card->myScene);
    screen.showStartBtn(true);
    if (screen.StartBTN) {
      screen.StartBTN->clicked.Clear();
      screen.StartBTN->clicked.Listen(this, &RoomJoinPhoton::startQueltSpaceDirectly);
    }
    QueltChatWords::Typed(screen.title.Get(), card->myScene->Title());
    if (card->myScene->HasSavedScene()) QueltSceneWarmer::Warm(card->myScene->sceneId);
  }
  // Twice comes first in the condition, so a click is counted even while a measurement or download
  // is under way. The preview above is refreshed by each click in any case.
  if (!Twice() || measuring_ || downloading) return;
  if (!card) {
    // Without a card, the scene to load is the one that whoever started this has already put into
    // SceneData.
    pendingKeys = {SceneData::instance.Get()->SceneToLoadName};
    return GetAddressableQueltSpace();
  }
  const QueltSpaceScene& space = *card->myScene;
  if (space.isDlc && !space.dlcData) return;
  // The space's own key goes first: the question and the entry clock name the download by
  // pendingKeys.front(). The additional keys of the card follow.
  pendingKeys = {space.isDlc ? space.dlcData->sceneName : space.queltSceneName};
  pendingKeys.insert(pendingKeys.end(), card->additionalDownloadKeys.begin(), card->additionalDownloadKeys.end());
  if (space.isDlc)
    MeasureFrom(CatalogueOf(*space.dlcData)).Forget();
  else
    GetAddressableQueltSpace();
}

// ---- what is missing on this device

std::string RoomJoinPhoton::CatalogueOf(const QueltSpaceDLC& content) {
  const std::string& folder = DeviceManager::IsMobile()    ? content.adrUrlMobile
                              : DeviceManager::IsDesktop() ? content.adrUrlPc
                                                           : content.adrUrlVr;
  // The file name is appended directly, so the folder has to bring its own separator at the end.
  return folder + "catalog_0.1.0.json";
}

Task<> RoomJoinPhoton::MeasureFrom(std::string catalogue) {
  measuring_ = true;
  bool loaded = false;
  co_await DlcCatalogLoader::LoadCatalog(std::move(catalogue), [&] { loaded = true; });
  // The row may have been destroyed while the catalogue was loading, so no member is touched
  // before this check.
  if (Ended()) co_return;
  measuring_ = false;
  if (loaded)
    GetAddressableQueltSpace();
  else
    QueltDownloadNotice::Failed("");
}

void RoomJoinPhoton::GetAddressableQueltSpace() {
  measuring_ = true;
  QueltDownloadLedger::Measure(pendingKeys, {this, &RoomJoinPhoton::OnMeasured},
                               {this, [this](const std::string& reason) {
                                  measuring_ = false;
                                  Log::Error("[RoomJoinPhoton] Could not read this world's download size: " + reason);
                                  // A size that could not be read keeps nobody out: it goes on as
                                  // if nothing were missing.
                                  OnNoUpdateFound();
                                }});
}

void RoomJoinPhoton::OnMeasured(int64_t bytes, const std::string& manifest) {
  measuring_ = false;
  pendingManifest = manifest;
  announcedBytes = bytes;
  // Zero and negative sizes both count as nothing to fetch.
  if (bytes < 1) return OnNoUpdateFound();
  OnUpdateFound();
}

void RoomJoinPhoton::OnUpdateFound() {
  QueltSpaceIdentifier* card = Card();
  // Without a card or its dialog, the general popup asks instead. It leads to the same two
  // outcomes, a download or ResetJoin.
  if (!card || !card->myManager->downloader) {
    std::string size = QueltNumbers::Bytes(static_cast<double>(announcedBytes));
    return QueltPopup::Ask(QueltLoc::Get("worlds.download.title"),
                           QueltLoc::Get("worlds.download.needs", {pendingKeys.front(), size}),
                           QueltLoc::Get("worlds.download.start"), QueltLoc::Get("common.cancel"),
                           {this, &RoomJoinPhoton::OnConfirmDownloadUpdate}, {this, &RoomJoinPhoton::ResetJoin});
  }
  QueltSpaceDownloader& dialog = *card->myManager->downloader;
  dialog.SetConfrimDownloadMessage({card->myScene->Title()}, announcedBytes);
  // Cards with the same manager share this dialog, so the listeners of the card asked about before
  // must go. Otherwise one press would also download that one.
  auto only = [this](const Ref<Button>& button, void (RoomJoinPhoton::*pressed)()) {
    if (!button) return;
    button->clicked.Clear();
    button->clicked.Listen(this, pressed);
  };
  only(dialog.declineDownloadBtn, &RoomJoinPhoton::OnDeclineUpdate);
  only(dialog.startDownloadBtn, &RoomJoinPhoton::OnConfirmDownloadUpdate);
  Show(Dialog::Question);
}

void RoomJoinPhoton::OnDeclineUpdate() {
  Show(Dialog::None);
  ResetJoin();
}

// With a card, at most one of the two menus is open, and the screen behind them can be used only
// when neither is. Without a card there is just the loading cover, which shows for Progress and
// hides for Question as well as None.
void RoomJoinPhoton::Show(Dialog dialog) {
  QueltSpaceIdentifier* card = Card();
  if (!card)
    return dialog == Dialog::Progress ? QueltLoadingCover::Show("loading.downloading") : QueltLoadingCover::Hide();
  QueltSpaceManager& screen = *card->myManager;
  if (screen.confirmDownloadMenu) screen.confirmDownloadMenu->SetActive(dialog == Dialog::Question);
  if (screen.downloadMenu) screen.downloadMenu->SetActive(dialog == Dialog::Progress);
  if (screen.queltSpaceUI) screen.queltSpaceUI->SetInteractable(dialog == Dialog::None);
}

// ---- bringing it

void RoomJoinPhoton::OnConfirmDownloadUpdate() {
  Show(Dialog::Progress);
  QueltSpaceIdentifier* card = Card();
  if (card && card->myManager->downloader && card->myManager->downloadMenu) {
    if (Button* cancel = card->myManager->downloader->CancelButton(card->myManager->downloadMenu.Get())) {
      cancel->clicked.Clear();
      cancel->clicked.Listen(this, &RoomJoinPhoton::OnCancelDownload);
    }
  }
  // Shifting by 20 bits divides by 1,048,576 and rounds down: 5,000,000 bytes are noted as 4 MB,
  // 700,000 as 0.
  QueltEntryClock::Begin("downloading " + pendingKeys.front() + "'s files (" + std::to_string(announcedBytes >> 20) +
                         " MB)");
  downloading = BundleLoader::Instance->Download(pendingKeys, {this, &RoomJoinPhoton::OnPercentageChanged},
                                                 {this, &RoomJoinPhoton::OnDownloadComplete},
                                                 {this, &RoomJoinPhoton::OnDownloadFailed});
}

void RoomJoinPhoton::OnPercentageChanged(int64_t bytes, float percent) {
  QueltSpaceIdentifier* card = Card();
  // The cover takes a fraction where the dialog takes the percentage: 45 becomes 0.45.
  if (!card) return QueltLoadingCover::Downloading(percent / 100);
  if (card->myManager->downloader)
    card->myManager->downloader->SetPercentage(announcedBytes > 0 ? announcedBytes : bytes, percent);
}

void RoomJoinPhoton::OnDownloadComplete() {
  QueltEntryClock::Mark("space files downloaded");
  // Remembered only now that the download is complete, so one that failed or was cancelled leaves
  // no such note.
  QueltDownloadLedger::Remember(pendingManifest);
  // Has to be emptied before the direct start below, since the click handler turns back as long as
  // a download is held.
  downloading = nullptr;
  Show(Dialog::None);
  startQueltSpaceDirectly();  // nothing is missing now
}

void RoomJoinPhoton::OnDownloadFailed(const std::string& reason) {
  QueltEntryClock::End("download failed: " + reason);
  // With the ticket gone and the clicks reset, the space can be tried again at once.
  downloading = nullptr;
  Show(Dialog::None);
  ResetJoin();
  QueltDownloadNotice::Failed(reason);
}

void RoomJoinPhoton::OnCancelDownload() {
  QueltEntryClock::End("download cancelled");
  // The ticket is cancelled before it is let go, and the screen is opened again afterwards.
  if (downloading) downloading->Cancel();
  downloading = nullptr;
  Show(Dialog::None);
  ResetJoin();
}

// ---- going in

void RoomJoinPhoton::OnNoUpdateFound() {
  if (QueltEntry::IsEntering) return ResetJoin();  // another one was chosen while this one was measured
  started = true;
  // A timer still running from Twice would otherwise call ResetJoin and clear the flag set above.
  StopRoutines();  // it stays started
  SceneData& chosen = *SceneData::instance.Get();
  TPSaver& ids = *TPSaver::Instance.Get();
  // Replaces the ids that an earlier scene entry stored. This comes before UseItsScene, which is
  // called on the card's scene further down.
  ids.sceneID = ids.tpId = TPSaver::NoSavedScene;
  chosen.modeName = "Assetment Mode";  // spelled as the rooms compare it
  // Stays -1 when there is no card. The names in SceneData then remain as the starter set them.
  int space = -1;
  if (QueltSpaceIdentifier* card = Card()) {
    const QueltSpaceScene& scene = *card->myScene;
    scene.UseItsScene();
    chosen.sceneName = scene.Title();
    chosen.RoomToJoinName = scene.queltSceneName;
    chosen.SceneToLoadName = scene.queltSceneObjectName;
    chosen.isDLC = scene.isDlc;
    space = scene.apiId;
  }
  // Decides where coming home leads: from the ready-made spaces' own menu back to that menu, from
  // elsewhere to no set place. ComeHome in Start.cpp runs the action once.
  const HomeUIDisabler* menus = HomeUIDisabler::Instance.Get();
  const bool isChosenHere = menus && menus->cgl[HomeUIDisabler::QueltSpace] &&
                            menus->cgl[HomeUIDisabler::QueltSpace]->node().shown();  // else in a row of suggestions
  *ComingHome::to = isChosenHere ? Action<>([] { HomeUIDisabler::Instance->ShowQueltSpace(); }) : Action<>();
  // Looked up only after SceneToLoadName has its final value, because the set is searched by that
  // name.
  const bool own = alone || SpacesForOne::Scenes->contains(chosen.SceneToLoadName);
  if (own) chosen.RoomToJoinName += OwnRoom();
  chosen.Entering(space, own ? SceneData::Solo : SceneData::Together);
  QueltEntry::Begin();
}
