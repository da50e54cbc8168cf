/*
 * Hooks the block editor into the program. What is registered on loading are kinds of fields, menu
 * entries and checks that other parts call later; the editor itself comes into being with each
 * room's scene. Before the first scene, the script lights begin to listen and the button that
 * opens the editor joins the room's tools.
 */
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/ScriptLights.h"
#include "app/blocks/workspace/canvas/BlockMenu.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using Quelt::UI::QueltSharedHud;

void StartBlocksWorkspace(Start& start) {
  start.Loaded([] {
    BlockFields::Add<ChoiceField>();
    BlockFields::Add<TypedField>();
    BlockFields::Add<ColourField>();
    BlockFields::Add<AudienceField>();
    BlockMenu::AddBasics();
    BlockMenu::Add(&CommandsManager::AddToMenu);
    QueltEditPresenter::covered->Add(&CommandsManager::Covers);
    QueltSpawnDock::Covered->Add(&CommandsManager::Covers);  // it would stand before the room beside the blocks
    PageHolds::Add(&CommandsManager::Hold);
    // Each scene gets a CommandsManager of its own, on a fresh node.
    AddToRooms([](Scene& scene) { scene.Add("CobbleEditor").Add<CommandsManager>(); });
  });
  start.BeforeFirstScene([] {
    ScriptLights::Boot();
    // Press, shown and lit are passed as functions, so their answers are fetched when needed and
    // not fixed here.
    RoomTools::Add({.id = "Events",
                    .group = RoomTool::Group::Rail,
                    .icon = "bolt",
                    .tip = "flow.open.tip",
                    .press = &CommandsManager::Toggle,
                    .shown = &CommandsManager::MayOpen,
                    .lit = &CommandsManager::EditorShown,
                    .wrist = {.row = RoomTool::OnWrist::Row::None, .label = "flow.title"}});
  });
}
