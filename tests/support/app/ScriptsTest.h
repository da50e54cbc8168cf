/*
 * Extends RoomsTest with the steps into a scene that has scripts. Pages go to the service by Keep;
 * EnterWorld then opens the scene, and EnterScripts adds the PageManager and waits until its pages
 * are in step.
 */
#pragma once
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/PlainWorld.h"
#include "tests/support/app/RoomsTest.h"

// Several programs in the room of one scene, whose pages are known.
struct ScriptsTest : RoomsTest {
  // Has to match the sceneID that the RoomsTest constructor sets and the "scene:42" that guests
  // join by default.
  static constexpr int TheScene = 42;
  const std::string SceneNumber = std::to_string(TheScene);

  void Keep(const UnifiedPageDocument& page) { PlainWorld::KeepPage(backend.service, TheScene, page); }
  Ref<SceneMaker> EnterWorld() {  // without its scripts
    Enter();
    Ref<SceneMaker> maker = PlainWorld::Open(stage);
    maker->UseDetails({});
    EXPECT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    return maker;
  }
  void EnterScripts() {
    EnterWorld()->node().Need<PageManager>();
    ASSERT_TRUE(Until([] { return PhotonCobblenewSync::Instance->IsInStep(); }));
  }
  std::string There(OtherDevice& device, const std::string& command) { return device.Ask(command, *this); }
};
