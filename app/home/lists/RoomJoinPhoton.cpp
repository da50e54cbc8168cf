/*
 * Turns clicks on a scene's row into a description and, at the second click, into an entry.
 * ClickScene describes the scene and points the start button at this row, then lets Twice decide
 * whether to go on. From there the password gate leads either to EnterScene, which fills SceneData
 * and TPSaver through Enter and begins the entry, or back to ResetJoin. The click counter and the
 * started flag also serve the ready-made spaces, which call the same Twice.
 */
#include "app/home/lists/RoomJoinPhoton.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/files/downloads/QueltSceneWarmer.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/lists/DetailLines.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

void RoomJoinPhoton::OnCreate() { All->push_back(this); }
void RoomJoinPhoton::OnDestroy() { std::erase(All.Get(), this); }

// ---- clicks

void RoomJoinPhoton::ResetJoin() {
  clicks = 0;
  started = false;
}

// Each click runs its own timer, so the count falls back to zero ClickSeconds after the first one:
// clicks at 0 and 0.3 seconds are a pair, clicks at 0 and 0.5 are two single ones. The direct
// starts set the count to 2 beforehand, which makes it 3 here and passes at once unless an entry
// has already started.
bool RoomJoinPhoton::Twice() {
  ++clicks;
  if (ActiveAndEnabled()) Run(ResetSoon());
  return clicks >= 2 && !started;
}

Routine RoomJoinPhoton::ResetSoon() {
  co_await Seconds(ClickSeconds);
  ResetJoin();
}

// ---- scenes

namespace {

// Tags are a text, a list of texts, or nothing.
std::string TagsOf(const Json& tags) {
  if (tags.is_string()) return DetailLines::Tags(tags.get<std::string>());
  std::string all;
  if (!tags.is_array()) return all;
  for (const Json& tag : tags) {
    // Entries that are no text are left out: ["a", 3, "b"] gives "a, b".
    if (tag.is_string()) all += (all.empty() ? "" : ", ") + tag.get<std::string>();
  }
  return all;
}

}  // namespace

void RoomJoinPhoton::Describe(TPSceneDefiner& row) {
  if (!row.tpsloader || !row.myScene) return;
  Selected = this;
  TPSLoader& list = *row.tpsloader;
  const TPScene& scene = *row.myScene;
  if (std::optional<int> id = Numbers::ParseInt(scene.Id.value_or(""))) QueltSceneWarmer::Warm(*id);

  list.showCopyBtn(true);
  list.showEnterBtn(true);
  list.Choose(&node());
  list.showWaysIn(true);
  QueltChatWords::Typed(list.title.Get(), scene.Titre.value_or(""));
  DetailLines::Said(list.sceneOwnerField.Get(), "");
  DetailLines::Said(list.sceneCreationDate.Get(), "");
  DetailLines::Line(list.sceneDescriptionField.Get(), "",
                    DetailLines::About(scene.Description.value_or(""), scene.Titre.value_or("")));
  DetailLines::Line(list.sceneTag.Get(), "", TagsOf(scene.Tags));

  if (row.startBtn) {
    if (auto* label = row.startBtn->node().Below<Label>()) label->SetText(QueltLoc::Get("browse.start"));
    row.startBtn->node().SetActive(true);
  }
  if (ApiConnection* api = ApiConnection::Instance.Get()) {
    api->getCachedImage(row.imageLink, list.videoImage.Get(), list.loadingImage.Get());
  }
}

void RoomJoinPhoton::ClickScene(bool alone) {
  auto* row = node().Get<TPSceneDefiner>();
  if (!row || !row->myScene || (!alone && !RoomManager::Instance.Get())) return;
  Describe(*row);
  if (row->startBtn) {
    // Cleared first, since this runs at each click: otherwise one press could start the scene
    // several times, or alone and together at once.
    row->startBtn->clicked.Clear();
    row->startBtn->clicked.Listen(this,
                                  alone ? &RoomJoinPhoton::startOfflineDirectly : &RoomJoinPhoton::startOnlineDirectly);
  }
  if (!Twice()) return;
  started = true;
  // The password is asked for here, not when the backend has refused the scene.
  Quelt::Approval::QueltSceneVisibility::Gate(*row, *row->myScene, {this, [this, alone] { EnterScene(alone); }},
                                              {this, &RoomJoinPhoton::ResetJoin});
}

void RoomJoinPhoton::EnterScene(bool alone) {
  // Set again, because the timer of the click may have cleared it while the password was being
  // asked for.
  started = true;
  // Otherwise it would still be that of the ready-made space or the tour before. Spelled as the rooms compare it.
  SceneData::instance->modeName = alone ? "Trainning Mode" : "Learning Mode";
  if (!Enter(*node().Get<TPSceneDefiner>()->myScene, alone)) ResetJoin();
}

std::string RoomJoinPhoton::OwnRoom() {
  return Multiplayer::Client().me().nickname + std::to_string(Random::Shared().Below(99999));
}

bool RoomJoinPhoton::Enter(const TPScene& scene, bool alone) {
  std::optional<int> id = Numbers::ParseInt(scene.Id.value_or("")), space = Numbers::ParseInt(scene.IdTPS.value_or(""));
  // Both numbers must be readable before anything is stored here, so a refusal leaves the ids and
  // names of the last choice as they were.
  if (!id || !space) {
    Log::Warning("[RoomJoinPhoton] The scene '" + scene.Titre.value_or("") + "' has no usable number.");
    QueltToasts::ShowKey("room.joinFailed.title", ToastKind::Warning);
    return false;
  }
  TPSaver::Instance->sceneID = *id;
  TPSaver::Instance->tpId = *space;
  SceneData& chosen = *SceneData::instance.Get();
  chosen.sceneName = chosen.RoomToJoinName = scene.Titre.value_or("");
  chosen.SceneToLoadName = "GeneralScene";
  // Together, the title alone names the room, so that all who pick the scene meet there. Alone,
  // "Lab" becomes something like "Labguest42".
  if (alone) chosen.RoomToJoinName += OwnRoom();
  chosen.isDLC = false;
  chosen.Entering(-1, alone ? SceneData::Solo : SceneData::Together);
  // Begun last, as NoteInside in Start.cpp reads the two ids from TPSaver when an entry begins.
  QueltEntry::Begin();
  return true;
}
