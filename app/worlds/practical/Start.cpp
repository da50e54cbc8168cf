/*
 * Registers the practical's scene and the tool button that opens and closes its menu. Both are
 * entered in callbacks handed to Loaded, while the nodes are made only when BuildPractical runs
 * for a scene. The button looks the menu up through SDK_Chimie_Main each time instead of keeping a
 * pointer.
 */
#include "app/home/lists/SpacesForOne.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/WorldScene.h"
#include "app/worlds/practical/BenchView.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"
#include "app/worlds/practical/SDK_Chimie_Menu.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using Quelt::UI::QueltSharedHud;

namespace {

void BuildPractical(Scene& scene) {
  BuildReadyMadeSpace(scene, "laboratory");
  Node& main = scene.Add("Main");
  // The menu has to share a node with SDK_Chimie_Main, because Menu() looks for it there.
  main.Add<SDK_Chimie_Menu>();
  main.Add<BenchView>();
  main.Add<SDK_Chimie_Main>();
}

SDK_Chimie_Menu* Menu() {
  const SDK_Chimie_Main* main = SDK_Chimie_Main::Instance.Get();
  // Null without a running practical, which is what hides the button.
  return main ? main->node().Get<SDK_Chimie_Menu>() : nullptr;
}

}  // namespace

void StartWorldsPractical(Start& start) {
  start.Loaded([] {
    Scenes::Add(SDK_Chimie_Main::Scene, &BuildPractical);
    SpacesForOne::Scenes->insert(SDK_Chimie_Main::Scene);
  });
  start.Loaded([] {
    RoomTools::Add({.id = "Practical",
                    .group = RoomTool::Group::Rail,
                    .icon = "science",
                    .label = "practical.tip",
                    .press =
                        [] {
                          if (SDK_Chimie_Menu* menu = Menu()) menu->Toggle();
                        },
                    .shown = [] { return Menu() != nullptr; },
                    .lit = [] { return Menu() && Menu()->IsOpen(); },
                    .inPlay = true,
                    .wrist = {.label = "practical.word"}});
  });
}
