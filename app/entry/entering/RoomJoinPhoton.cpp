/*
 * Turns two quick clicks on a scene's row into entering that scene, alone or with others. Click
 * also ties the row's start button to this scene and passes through the visibility gate; Enter
 * then writes the choice into TPSaver and SceneData and begins the entry.
 */
#include "app/entry/entering/RoomJoinPhoton.h"

#include "app/entry/content/QueltEntry.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/entry/rooms/RoomManager.h"
#include "app/entry/session/SceneData.h"
#include "app/entry/session/TPSaver.h"
#include "app/interface/messages/QueltToasts.h"
#include "app/making/portal/QueltSceneVisibility.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

void RoomJoinPhoton::OnCreate() { All->push_back(this); }
void RoomJoinPhoton::OnDestroy() { std::erase(All.Get(), this); }

void RoomJoinPhoton::ResetJoin() {
  clicks = 0;
  started = false;
}

// ---- clicks

bool RoomJoinPhoton::Twice() {
  // Every click on an active row starts its own timer, and the first to run out clears the count,
  // so two slow clicks do not add up.
  ++clicks;
  if (ActiveAndEnabled()) Run(ResetSoon());
  return clicks >= 2 && !started;
}

Routine RoomJoinPhoton::ResetSoon() {
  co_await Seconds(ClickSeconds);
  ResetJoin();
}

void RoomJoinPhoton::Describe(TPSceneDefiner& row) {
  Selected = Ref<RoomJoinPhoton>(this);
}

void RoomJoinPhoton::Click(bool alone) {
  auto* row = node().Get<TPSceneDefiner>();
  if (!row || !row->myScene || (!alone && !RoomManager::Instance.Get())) return;
  Describe(*row);
  if (row->startBtn) {
    // Without this, each click would add another listener and one press would start several times.
    row->startBtn->clicked.Clear();
    row->startBtn->clicked.Listen(this, alone ? &RoomJoinPhoton::startOfflineDirectly : &RoomJoinPhoton::startOnlineDirectly);
  }
  if (!Twice()) return;
  // Set before the gate, so further clicks are refused while it asks; ResetJoin is handed over to
  // lift it again.
  started = true;
  // The password is asked for here, not when the backend has refused the scene.
  Quelt::Approval::QueltSceneVisibility::Gate(*row, *row->myScene, {this, [this, alone] { Enter(alone); }},
                                              {this, &RoomJoinPhoton::ResetJoin});
}

void RoomJoinPhoton::Enter(bool alone) {
  const TPScene& scene = *node().Get<TPSceneDefiner>()->myScene;
  // A missing number is parsed as empty text and ends in the same warning as an unreadable one.
  std::optional<int> id = Numbers::ParseInt(scene.Id.value_or("")), space = Numbers::ParseInt(scene.IdTPS.value_or(""));
  if (!id || !space) {
    Log::Warning("[RoomJoinPhoton] The scene '" + scene.Titre.value_or("") + "' has no usable number.");
    ResetJoin();
    return QueltToasts::ShowKey("room.joinFailed.body", ToastKind::Warning);
  }
  started = true;
  TPSaver::Instance.Get()->sceneID = *id;
  TPSaver::Instance.Get()->tpId = *space;
  SceneData& chosen = *SceneData::instance.Get();
  chosen.sceneName = chosen.RoomToJoinName = scene.Titre.value_or("");
  chosen.SceneToLoadName = "GeneralScene";
  // Sets solo rooms of one scene apart: "Hall", "Ana" and 4711 give "HallAna4711", while sceneName
  // stays "Hall".
  if (alone) chosen.RoomToJoinName += Multiplayer::Client().me().nickname + std::to_string(Random::Shared().Below(99999));
  chosen.isDLC = false;
  chosen.Entering(-1, alone ? SceneData::Solo : SceneData::Together);
  // Comes last, when the scene, the space and the room name have all been written.
  QueltEntry::Begin();
}
