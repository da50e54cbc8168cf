#include "app/home/entering/QueltEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/home/lists/ComingHome.h"
#include "app/home/lists/HomeScene.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/TPSLoader.h"
#include "app/home/start/LoginManager.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

void ChooseAgain() {
  if (HomeUIDisabler* menus = HomeUIDisabler::Instance.Get()) {
    menus->enableMenus();
    for (TPSLoader* list : {menus->learningModetpsloader.Get(), menus->trainingModetpsloader.Get()}) {
      if (list) list->EnabledAllBtns(true);
    }
  }
  for (size_t i = RoomJoinPhoton::All->size(); i-- > 0;) (*RoomJoinPhoton::All)[i]->ResetJoin();
}

void FollowEntries() {
  Scenes::loaded().Listen(Action<Scene&, SceneMode>([](Scene& scene, SceneMode) {
    if (scene.name == "HomeScene") std::exchange(*ComingHome::to, {})();
  }));
  LogoutManager::SignedOut->Listen(Action<>([] { *ComingHome::to = {}; }));
  QueltEntry::Began->Listen(Action<>(&HomeUIDisabler::Lock));
  Quelt::UI::QueltLoadingHome::Stays->Listen(Action<>(&ChooseAgain));
}

}  // namespace

void StartHomeLists(Start& start) {
  start.BeforeFirstScene([] { Scenes::Add("HomeScene", BuildHomeScene); });
  start.BeforeFirstScene(FollowEntries);
}
