/*
 * Sets up the map before the first scene, on a kept node, and adds its button to the room tools.
 * The button also shows while the map is open, so it can be closed there.
 */
#include "app/making/editing/EditBar.h"
#include "app/making/topview/QueltTopView.h"
#include "app/room/RoomTool.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartMakingTopview(Start& start) {
  start.BeforeFirstScene([] {
    Scenes::Kept().Add("QueltTopView").Add<QueltTopView>();
    RoomTools::Add({.id = "TopView",
                    .group = RoomTool::Group::View,
                    .icon = "map",
                    .label = "edit.topView",
                    .press = &QueltTopView::Toggle,
                    .shown = [] { return QueltTopView::Active() || Quelt::Editing::EditBar::ForSpace(); },
                    .lit = &QueltTopView::Active});
  });
}
