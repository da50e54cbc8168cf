/*
 * Hooks the templates into the start of the program: before the first scene it adds the tool that
 * opens and closes the recipes, then boots the recipes and the scene templates.
 */
#include "app/interface/focus/EditMode.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/making/templates/QueltSceneTemplates.h"
#include "app/room/QueltSharedHud.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltSharedHud;

void StartMakingTemplates(Start& start) {
  start.BeforeFirstScene([] {
    RoomTools::Add({.id = "Ideas",
                    .group = RoomTool::Group::Rail,
                    .icon = "lightbulb",
                    .tip = "ideas.open.tip",
                    .press = [] { QueltRecipes::IsOpen() ? QueltRecipes::Close() : QueltRecipes::Open(); },
                    .shown = &EditMode::IsOn,
                    .lit = &QueltRecipes::IsOpen,
                    .wrist = {.row = RoomTool::OnWrist::Row::None, .label = "ideas.word"}});
    QueltRecipes::Boot();
    QueltSceneTemplates::Boot();
  });
}
