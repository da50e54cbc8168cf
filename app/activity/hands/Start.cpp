#include "app/activity/hands/ItemBagHud.h"
#include "app/activity/hands/ItemGiving.h"
#include "app/activity/hands/QueltItemHands.h"
#include "app/activity/hands/QueltItemInput.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

void StartActivityHands(Start& start) {
  start.AfterFirstScene(&ItemGiving::Boot);
  start.AfterFirstScene([] {
    Scenes::Kept().Add("QueltItemInput").Add<QueltItemInput>();
    Scenes::Kept().Add("QueltItemHands").Add<QueltItemHands>();
    Scenes::Kept().Add("QueltItemBag").Add<ItemBagHud>();
  });
}
