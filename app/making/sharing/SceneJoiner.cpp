/*
 * Brings people into a scene or a space by way of RoomJoinPhoton. A scene whose record is at hand
 * goes straight to Join; one known only by its number passes through FindAndJoin, which asks for
 * the record first. Join leaves the mode and the name in SceneData before it enters. Spaces don't
 * use Join but a card of their own.
 */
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
  // A second joiner removes itself and leaves the first one in place.
  if (instance) return Destroy(*this);
  instance = this;
}

// The rooms compare these words as they are spelled here.
static std::string_view ModeName(DeepLinkRequest::Mode mode) {
  return mode == DeepLinkRequest::TrainingMode ? "Training Mode" : "Learning Mode";
}

void SceneJoiner::JoinValidatedTp(const TPMinified& scene, const DeepLinkRequest& request) {
  Join(scene, ModeName(request.mode), request.solo, request.preferredRoom);
}

// Joins through a hidden card, since cards know how to download missing files.
void SceneJoiner::JoinValidatedSpace(const Own<QueltSpaceScene>& space, bool solo) {
  QueltSpaceManager* screen = QueltSpaceManager::instance.Get();
  if (HomeUIDisabler* menus = HomeUIDisabler::Instance.Get()) menus->ShowQueltSpace();
  // Read again, since showing the space menus may have brought the screen into being.
  if (!screen) screen = QueltSpaceManager::instance.Get();
  Node& card = node().AddChild("Space");
  card.Add<QueltSpaceIdentifier>([&](QueltSpaceIdentifier& identifier) {
    identifier.myScene = space;
    identifier.myManager = Ref<QueltSpaceManager>(screen);
    identifier.additionalDownloadKeys = space->AdditionalKeys;
  });
  auto& entrance = card.Add<RoomJoinPhoton>();
  entrance.alone = solo;
  entrance.startQueltSpaceDirectly();
}

void SceneJoiner::JoinScene(DeepLinkRequest::Mode mode, const std::string& scene) {
  // Text that is not a number is dropped without a message.
  if (auto id = Numbers::ParseInt(scene)) FindAndJoin(*id, std::string(ModeName(mode)), false).Forget();
}

void SceneJoiner::JoinOwnScene(const std::string& scene, bool together) {
  // The second one is spelled as the rooms compare it.
  if (auto id = Numbers::ParseInt(scene))
    FindAndJoin(*id, together ? "Learning Mode" : "Trainning Mode", !together).Forget();
}

Task<> SceneJoiner::FindAndJoin(int scene, std::string mode, bool solo) {
  // Each call takes the next number. If call 1 still waits when call 2 starts, asked_ is 2, so the
  // answer to 1 leads neither into a room nor to a warning, even if it comes last.
  const int asked = ++asked_;
  const QueltSceneDetails::Answer answer = co_await QueltSceneDetails::Ask(scene);
  if (Ended() || asked != asked_ || answer.cancelled) co_return;
  if (answer.scene) co_return Join(*answer.scene, mode, solo, "");
  QueltToasts::ShowKey(answer.status == 404 ? "visibility.error.goneOrPrivate" : "room.joinFailed.title",
                       ToastKind::Warning);
}

void SceneJoiner::Join(const TPMinified& found, std::string_view mode, bool solo, const std::string& room) {
  SceneData::instance->modeName = mode;
  SceneData::instance->tpName = found.TitreTp;
  // Somebody who goes in alone has no room to prefer. An id that is not a number is passed on as
  // -1.
  if (!solo) RoomManager::PreferRoom(Numbers::ParseInt(found.Id).value_or(-1), room);
  TPScene scene;
  scene.Id = found.Id;
  scene.IdTPS = found.idTp;
  scene.Titre = found.Titre;
  RoomJoinPhoton::Enter(scene, solo);
}
