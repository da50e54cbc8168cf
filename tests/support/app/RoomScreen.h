/*
 * Builds what a test of the room interface needs around a started program. Enter has to be called
 * once per test with the device wanted, and returns after 0.3 seconds of frames.
 */
#pragma once
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/arriving/PlayerTemplate.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/MainSceneUI.h"
#include "engine/physics/Collider.h"
#include "tests/support/engine/Stage.h"

// Somebody on a floor, with the interface of a room.
struct RoomScreen : testing::Test {
  Stage stage{StartQuelt};
  Node* player = nullptr;

  void Enter(DeviceManager::device device) {
    stage.Add("Device").Add<DeviceManager>([&](DeviceManager& manager) { manager.myDevice = device; });
    // The box is 1 high and centred at y = -0.5, so its top, where people stand, lies at y = 0.
    stage.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {40, 1, 40}); });
    Node& screen = stage.Add("Interface");
    screen.SetActive(false);  // as a scene is while it is built
    MainSceneUI::Build(screen);
    screen.SetActive(true);
    player = Templates::Make("PC/Player");
    PlayerNetworkSetup& setup = *player->Get<PlayerNetworkSetup>();
    // Set before the player is switched on, so that nothing on it runs with these flags still
    // unset.
    setup.mine = setup.avatarLoaded = true;
    setup.cam->node().SetActive(true);
    player->SetActive(true);
    stage.Run(0.3);
  }
};
