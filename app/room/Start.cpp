/*
 * Ties the features of a room to the rest of the program. StartRoom only hands callbacks to
 * `start`; these then register scenes, tools and panels, answer questions that the interface asks,
 * and extend the player's template. What belongs in every world goes through AddToRooms, whose
 * additions run each time a world is built.
 */
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/room/InteractionsManager.h"
#include "app/room/LeftMenuManager.h"
#include "app/room/MainSceneUI.h"
#include "app/room/MicInWindow.h"
#include "app/room/PlayerNotificationManager.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/QueltToolsPanel.h"
#include "app/room/RaiseHand.h"
#include "app/room/WalkHint.h"
#include "app/room/WorldScene.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// The worlds that rooms name, and the ready-made spaces.
void AddScenes() {
  Scenes::Add("GeneralScene", BuildWorldScene);
  Scenes::Add("QueltSpaceGeneralScene", BuildWorldScene);
  for (const std::string& space : FurnishedSpace::Names()) {
    // Captures the name by copy: the reference from the loop is gone by the time a scene is built.
    Scenes::Add(space, [space](Scene& scene) { BuildReadyMadeSpace(scene, space); });
  }
}

}  // namespace

void StartRoom(Start& start) {
  start.Loaded(AddScenes);
  start.Loaded(&LeftMenuManager::AddTools);
  start.Loaded(
      [] { QueltOnePanel::Add({"LeftMenu", &QueltToolsPanel::IsOpen, Action<>([] { QueltToolsPanel::Toggle(); })}); });
  // Looks at the instance whenever it is asked, so the answer follows rooms as they come and go.
  start.Loaded([] { Quelt::UI::BehindWindows::IsRoom->Add([] { return bool(MainSceneUI::Instance); }); });
  start.Loaded([] { Quelt::Creator::CreatorModal::Covers->Listen(Action<Node&>(&MicInWindow::AddTo)); });
  start.Loaded([] {
    Templates::Extend("PC/Player", [](Node& player) {
      player.Add<InteractionsManager>();
      player.Add<WalkHint>();
      player.Add<HandSound>();
    });
  });
  start.Loaded(
      [] { Quelt::UI::QueltPopup::OverPlay->Add([] { return MainSceneUI::Instance.Get() && !EditMode::IsOn(); }); });
  start.Loaded(&RaiseHand::AddTools);
  start.Loaded([] { Quelt::UI::MeantInRoom::Speakers->Listen(Action<std::vector<Vector3>&>(&RaiseHand::AddFaces)); });
  start.Loaded([] {
    // Runs at the end of BuildReadyMadeSpace, when the scene already has its main interface.
    AddToRooms([](Scene& scene) {
      scene.Add("RaiseHand").Add<RaiseHand>();
      scene.Add("Notifications").Add<QUELT::Notifications::PlayerNotificationManager>();
    });
  });
}
