#include "app/making/sharing/SceneJoiner.h"

#include "app/backend/session/SceneData.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/sharing/QueltSceneDetails.h"
#include "app/network/RoomManager.h"
#include "base/Numbers.h"

using namespace Quelt::UI;

void SceneJoiner::OnCreate() {
  if (instance) return Destroy(*this);
  instance = this;
}

void SceneJoiner::JoinValidatedTp(const TPMinified& scene, const DeepLinkRequest& request) {
  const bool trains = request.mode == DeepLinkRequest::TrainingMode;
  Join(scene, trains ? "Training Mode" : "Learning Mode", request.solo, request.preferredRoom);
}

// By a card that nobody sees, since cards know how to download what is missing.
void SceneJoiner::JoinValidatedSpace(const Own<QueltSpaceScene>& space) {
  QueltSpaceManager* screen = QueltSpaceManager::instance.Get();
  if (HomeUIDisabler* menus = HomeUIDisabler::Instance.Get()) menus->ShowQueltSpace();
  if (!screen) screen = QueltSpaceManager::instance.Get();
  SceneData::instance->modeName = "Assetment Mode";  // spelled as the rooms compare it
  Node& card = node().AddChild("Space");
  card.Add<QueltSpaceIdentifier>([&](QueltSpaceIdentifier& identifier) {
    identifier.myScene = space;
    identifier.myManager = Ref<QueltSpaceManager>(screen);
    identifier.additionalDownloadKeys = space->AdditionalKeys;
  });
  card.Add<RoomJoinPhoton>().startQueltSpaceDirectly();
}

void SceneJoiner::JoinOwnScene(const std::string& scene, bool together) {
  if (auto id = Numbers::ParseInt(scene)) FindAndJoin(*id, together).Forget();
}

Task<> SceneJoiner::FindAndJoin(int scene, bool together) {
  const int asked = ++asked_;
  const QueltSceneDetails::Answer answer = co_await QueltSceneDetails::Ask(scene);
  if (Ended() || asked != asked_ || answer.cancelled) co_return;
  if (answer.scene)  // spelled as the rooms compare it
    co_return Join(*answer.scene, together ? "Learning Mode" : "Trainning Mode", !together, "");
  QueltToasts::ShowKey(answer.status == 404 ? "visibility.error.goneOrPrivate" : "room.joinFailed.body",
                       ToastKind::Warning);
}

void SceneJoiner::Join(const TPMinified& found, std::string_view mode, bool solo, const std::string& room) {
  SceneData::instance->modeName = mode;
  SceneData::instance->tpName = found.TitreTp;
  if (!solo) RoomManager::PreferRoom(Numbers::ParseInt(found.Id).value_or(-1), room);
  TPScene scene;
  scene.Id = found.Id;
  scene.IdTPS = found.idTp;
  scene.Titre = found.Titre;
  RoomJoinPhoton::Enter(scene, solo);
}
