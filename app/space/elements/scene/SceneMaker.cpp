/*
 * Starts a world on this device, fetches its saved level and decides whether the elements are
 * placed from here. OnCreate finds out whether this device is the first in a new room and listens
 * for changes of the master; Load repeats failed fetches and ends in UseDetails or UseNoDetails.
 * The rows have to be noted before IsAPIDataReady is set, because PlaceIfOurs acts only once that
 * flag is up and then relies on them.
 */
#include "app/space/elements/scene/SceneMaker.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/QueltSceneWarmer.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SavedElements.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "engine/scene/Waits.h"

namespace {

// False only for the first player of a new room. Numbers restart with the service, so look at the count too.
bool RoomHasHistory() {
  return Multiplayer::InRoom() && (Multiplayer::Client().me().actor > 1 || SceneMaker::PlacedCount());
}

}  // namespace

void SceneMaker::OnCreate() {
  if (!Instance.Get()) Instance = this;
  RoomOpening::Begin();
  checkTpOwner(nullptr);  // until the record says whose scene it is
  QueltRemovedObjects::NextVisit();
  RoomClient& client = Multiplayer::Client();
  // Read once, on entering. A device that becomes master later keeps false here, so PlaceIfOurs
  // sends it through PlaceWhatTheHostLeft.
  isMasterAtStart = client.IsMaster() && !RoomHasHistory();
  countsNewcomers = !isMasterAtStart;  // the first one there knows the number from the level
  // This may fire before the level is here. PlaceIfOurs then does nothing, and UseDetails calls it
  // again.
  client.MasterChanged.Listen(this, [this](RoomPlayer*) { PlaceIfOurs(); });
  client.RoomJoined.Listen(this, &SceneMaker::PlaceIfOurs);  // back after a dropped line
}

void SceneMaker::OnDestroy() { QueltRemovedObjects::NextVisit(); }

void SceneMaker::OnStart() {
  TPSaver* chosen = TPSaver::Instance.Get();
  if (chosen && chosen->sceneID > 0) Run(getSceneData(chosen->sceneID));
  Run(WatchQueue());
  Run(OpenRoom());
}

void SceneMaker::OnFrame() { PublishPlacedCount(); }

void SceneMaker::BuildParents() {
  // AllObjectsParent has to be set before this runs, as every group becomes its child.
  for (auto [parent, name] : {std::pair(&contentParent, "Content"),
                              {&lightParent, "Lights"},
                              {&cameraParent, "Cameras"},
                              {&documentParent, "Documents"},
                              {&textParent, "Texts"},
                              {&charachterParent, "Characters"},
                              {&environementParent, "Environment"},
                              {&InvisibleParent, "Hidden"}}) {
    *parent = AllObjectsParent->AddChild(name);
  }
}

Node* SceneMaker::ParentFor(std::string_view kind) const {
  // The kind holds a pointer to one of the parent members, which is resolved against this maker.
  auto parent = ElementKind::Named(kind).parent;
  return parent ? (this->*parent).Get() : nullptr;
}

// ---- the level

Task<Reading<TP>> SceneMaker::GetSceneDetailsComplete(int scene) {
  if (scene <= 0 && scene != TPSaver::TourRoom) co_return Reading<TP>::Failed("No saved scene");
  if (std::optional<TP> handed = QueltSceneWarmer::TakeHandOff(scene)) co_return std::move(*handed);
  co_return co_await QueltSceneWarmer::Fetch(scene);
}

void SceneMaker::LoadObjects() { Run(Load()); }

Routine SceneMaker::Load() {
  const TPSaver* chosen = TPSaver::Instance.Get();
  const int scene = chosen ? chosen->sceneID : 0;
  // GetSceneDetailsComplete reports such a scene as a failure, which the loop below would repeat
  // without end.
  if (scene <= 0 && scene != TPSaver::TourRoom) co_return UseNoDetails();
  for (int failures = 0;; ++failures) {
    Reading<TP> details = co_await GetSceneDetailsComplete(scene);
    if (details) {
      // A reply without this id means that nothing was saved, so it isn't repeated as an error.
      if (details->idTp.value_or("").empty()) co_return UseNoDetails();
      co_return UseDetails(std::move(*details));
    }
    Log::Error("[SceneMaker] " + details.why);
    if (ApiConnection::LooksExpired(details.why)) co_return QueltPhotonAuth::LoginExpired();
    // Waits 1, 2, 4 and then 8 seconds each time.
    co_await RealSeconds(std::min(std::ldexp(1.0f, failures), 8.0f));
  }
}

void SceneMaker::UseDetails(TP details) {
  UseSaved(std::move(details));
  const bool again = std::exchange(IsAPIDataReady, true);
  OnAPIDataReady();
  listedObjects = static_cast<int>(
      std::ranges::count_if(rows(), [](const IQueltRecord* row) { return SavedElement::Of(*row).IsQueued(); }));
  if (isMasterAtStart) totalObjectsToLoad = listedObjects;
  UserData* user = UserData::Instance.Get();
  // On a later call the room may already have its count, and PlaceIfOurs would stop at that.
  // Passing false also brings back elements that were removed; those that still stand are skipped.
  if (!again)
    PlaceIfOurs();
  else if (Multiplayer::Client().IsMaster() || (user && user->isCurrentSceneOwner))
    spawnTPModels(false).Forget();
}

void SceneMaker::UseNoDetails() {
  listedObjects = 0;
  placedIt_ = isMasterAtStart || !Multiplayer::InRoom();
}

bool SceneMaker::ExpectsSurroundings() const {
  // Before the level is here, only UseNoDetails makes the number 0. The -1 from the start means
  // that it isn't known yet, so surroundings are still expected.
  bool none = IsAPIDataReady ? myTP->environnementUnity.identifier.value_or("").empty() : listedObjects == 0;
  return !none && !finishedLoading;
}
