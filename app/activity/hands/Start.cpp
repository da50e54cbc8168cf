/*
 * Hooks the handling of items into the program's start. The item blocks are registered when
 * loading is done, while everything else waits for the first scene. After that, conditions for
 * busy hands are added, the wrist menu gets the bag and the hunt status, and the components for
 * input, hands and bag are put on nodes of the kept scene.
 */
#include "app/activity/hands/ItemBagHud.h"
#include "app/activity/hands/ItemBlocks.h"
#include "app/activity/hands/ItemGiving.h"
#include "app/activity/hands/QueltItemHands.h"
#include "app/activity/hands/QueltItemInput.h"
#include "app/activity/hunts/HuntCard.h"
#include "app/activity/seats/QueltSitting.h"
#include "app/room/RoomTool.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

void StartActivityHands(Start& start) {
  start.Loaded(&RegisterItemBlocks);
  start.AfterFirstScene(&ItemGiving::Boot);
  start.AfterFirstScene([] {
    // Sitting goes into both lists, as each way of holding asks its own. A thing held by
    // QueltFlatGrab is added only to the list of the item hands.
    QueltItemRoom::HandsBusy->Add([] { return QueltFlatGrab::Held() != nullptr; });
    QueltItemRoom::HandsBusy->Add(&QueltSitting::IsSitting);
    QueltFlatGrab::HandsBusy->Add(&QueltSitting::IsSitting);
    ApiObjectGrabbable::Fixed->Add([](const Node& thing) { return thing.Get<QueltItem>() != nullptr; });
  });
  start.AfterFirstScene([] {
    RoomTools::Add({.id = "items_bag",
                    .group = RoomTool::Group::Wrist,
                    .icon = "inventory_2",
                    .label = "items.bag.title",
                    .press = &ItemBagHud::OpenSheet,
                    .shown = &ItemBagHud::Wanted});
    QueltWristMenu::AddStatus("items.hunt", "search", &HuntCard::OnWrist);
  });
  start.AfterFirstScene([] {
    Scenes::Kept().Add("QueltItemInput").Add<QueltItemInput>();
    Scenes::Kept().Add("QueltItemHands").Add<QueltItemHands>();
    Scenes::Kept().Add("QueltItemBag").Add<ItemBagHud>();
  });
}
