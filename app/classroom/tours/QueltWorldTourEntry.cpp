/*
 * Takes one from the home scene to a room of one's own and starts the tour there. Enter() fills in
 * the data of the room and hands over to QueltEntry; when the scene has loaded, OnLoaded()
 * installs the page store and creates the tour. Boot() has to come first, or OnLoaded() isn't
 * called.
 */
#include "app/classroom/tours/QueltWorldTourEntry.h"

#include "app/backend/session/QueltTutorialSession.h"
#include "app/backend/session/SceneData.h"
#include "app/classroom/tours/QueltTourPageStore.h"
#include "app/classroom/tours/QueltWorldTour.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/Multiplayer.h"
#include "base/Random.h"
#include "engine/scene/Scene.h"

namespace Quelt::Tutorial {

namespace {

constexpr const char* World = "GeneralScene";

void OnLoaded(Scene& scene, SceneMode mode) {
  if (mode != SceneMode::Alone) return;
  if (scene.name == World && QueltTutorialSession::InTourRoom()) {
    QueltTourPageStore::Install();
    return QueltWorldTour::Create();
  }
  QueltTourPageStore::GiveBack();  // the scripts of other rooms are the backend's
  // The same scene without the tour is an ordinary room. Other scenes loaded on the way don't end
  // the session here.
  if (scene.name == World) QueltTutorialSession::End();
}

}  // namespace

void QueltWorldTourEntry::Boot() {
  Scenes::loaded().Listen(Action<Scene&, SceneMode>(&OnLoaded));
  UI::QueltLoadingHome::Stays->Listen(Action<>(&QueltTutorialSession::End));
}

void QueltWorldTourEntry::Enter() {
  SceneData* entered = SceneData::instance.Get();
  TPSaver* chosen = TPSaver::Instance.Get();
  // Checked before Begin(), so that no session is left behind when one can't go.
  if (*QueltEntry::IsEntering || !entered || !chosen || Scenes::Active().name != "HomeScene") return;
  QueltTutorialSession::Begin();
  chosen->sceneID = chosen->tpId = QueltTutorialSession::SceneId;
  entered->sceneName = entered->tpName = UI::QueltLoc::Get("tutorial.ui.spaceName");
  entered->modeName = QueltTutorialSession::ModeName;
  entered->SceneToLoadName = World;
  // The random number makes it unlikely that two people of one nickname get the same room.
  entered->RoomToJoinName =
      "tutorial" + Multiplayer::Client().me().nickname + std::to_string(Random::Shared().Below(99999));
  entered->isDLC = false;
  entered->Entering(-1, SceneData::Solo);
  QueltEntry::Begin();
}

}  // namespace Quelt::Tutorial
