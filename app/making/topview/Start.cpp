#include "app/making/editing/EditBar.h"
#include "app/making/topview/QueltTopView.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartMakingTopview(Start& start) {
  start.BeforeFirstScene([] {
    Scenes::Kept().Add("QueltTopView").Add<QueltTopView>();
    Quelt::Editing::EditBar::Add({.name = "TopView",
                                  .group = Quelt::Editing::EditBar::Group::View,
                                  .icon = "map",
                                  .key = "edit.topView",
                                  .press = Action<>(&QueltTopView::Toggle),
                                  .lit = &QueltTopView::Active});
  });
}
