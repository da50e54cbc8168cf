/*
 * Makes counters and dice something one can place: templates that fill a new element, tiles in the
 * toolbox, the script blocks, and an entry that makes a new counter from a dropdown. A template's
 * name ties these together, since tile and dropdown hand it to Place, which has the element
 * spawned from it. FillCounter and FillDie put the shapes, the collider and the working components
 * on the root.
 */
#include "app/activity/counters/CounterBlocks.h"
#include "app/activity/counters/CounterVariable.h"
#include "app/activity/counters/DiceRoller.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/looks/DrawnPlan.h"
#include "app/space/nodes/ElementText.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// Stored elements name these templates.
constexpr const char *Counter = "CounterVariable", *Die = "Dice";

DrawnPlan& Things() {
  static PerRun<DrawnPlan> things{DrawnPlan("counters/things.json")};
  return things;
}

void FillCounter(Node& root) {
  constexpr float Middle = 0.185f, Before = 0.03f;  // metres
  Things().Hang(root, "counter");
  // The centre is half the height up, 0.16 of 0.32, so the box stands on the root.
  root.Add<Collider>([](Collider& box) { box.SetBox({0, 0.16f, 0}, {0.46f, 0.32f, 0.06f}); });
  ElementText& number = ElementText::Build(root);
  number.node().SetLocalPosition({0, Middle, -Before});
  number.SetColor({0.98f, 0.8f, 0.35f, 1});
  root.Add<CounterVariable>([&](CounterVariable& counter) { counter.valueDisplay = number; });
}

void FillDie(Node& root) {
  constexpr float Half = 0.05f;  // metres
  Node& holder = root.AddChild("Die");
  // The lift of half an edge belongs to the holder: DiceRoller sets the die's own height anew in
  // each frame of a roll and brings it back to 0.
  holder.SetLocalPosition({0, Half, 0});
  Node& die = Things().Hang(holder, "die");
  root.Add<Collider>([&](Collider& box) { box.SetBox({0, Half, 0}, One * (2 * Half)); });
  root.Add<CounterVariable>();  // holds what was rolled, once a script links it to a variable
  // The drawn die turns while the collider on the root keeps still.
  root.Add<DiceRoller>([&](DiceRoller& roller) { roller.dice = die; });
}

Task<Ref<RuntimeMadeObject>> Place(const char* address, const char* key, CreatorEdit::Spot spot) {
  return PrefabPhotonSpawnManager::Place(address, Quelt::UI::QueltLoc::Get(key),
                                         {spot.place, Quaternion::Around(Up, spot.heading), One});
}

void AddTile(const char* id, const char* icon, const char* key, const char* address) {
  // The lambda keeps key and address as pointers, so both must outlive the tile, as literals do.
  ToolboxTiles::Add({.id = id,
                     .icon = icon,
                     .key = key,
                     .place = [key, address](CreatorEdit::Spot spot) { return Place(address, key, spot); },
                     .standsOnTables = true});
}

}  // namespace

void StartActivityCounters(Start& start) {
  start.Loaded([] {
    ElementTemplates::AddAt(Counter, &FillCounter);
    ElementTemplates::AddAt(Die, &FillDie);
    RegisterCounterBlocks();
    AddTile("counter", "numbers", "counters.counter", Counter);
    AddTile("die", "casino", "counters.die", Die);
    (*ChoiceField::makers)["scene_objects.counter"] = {
        "counters.new", Action<>([] { Place(Counter, "counters.counter", RoomyFloor::NewSpot()).Forget(); })};
  });
  start.AfterFirstScene(&DiceRoller::Boot);
}
