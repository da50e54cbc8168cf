/*
 * Makes the lab's devices known while the program loads: how each kind is built, which tiles the
 * toolbox offers for the chair and the whiteboard, and what the devices need to run. The
 * instruments are built in a loading step as well, but started only after the first scene.
 */
#include "app/activity/seats/QueltSeat.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/lab/devices/LabBench.h"
#include "app/lab/devices/LabCounter.h"
#include "app/lab/devices/LabDice.h"
#include "app/lab/devices/LabInstruments.h"
#include "app/lab/devices/LabWhiteboard.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/looks/DrawnPlan.h"
#include "app/space/nodes/UseWords.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;
using Quelt::Creator::CreatorEdit;
using Quelt::Creator::QueltSeat;
using Quelt::Creator::SeatBlock;
using Quelt::Whiteboard::QueltWhiteboard;

namespace {

constexpr const char *Chair = "SittingChair", *Board = "Object 2";  // stored elements name them

DrawnPlan& Things() {
  static PerRun<DrawnPlan> things{DrawnPlan("lab/devices.json")};
  return things;
}

void FillChair(Node& root) {
  Things().Hang(root, "chair");
  // The middle lies at half the height, 0.42 of 0.84, so the box stands on the ground of the node.
  root.Add<Collider>([](Collider& box) { box.SetBox({0, 0.42f, 0}, {0.46f, 0.84f, 0.52f}); });
}

void FillBoard(Node& root) {
  constexpr Vector2 Face{1.8f, 1.2f};  // metres
  Things().Hang(root, "whiteboard");
  QueltWhiteboard::Build(root, Face).node().SetLocalPosition({0, 1.42f, -0.002f});
  // In depth the box reaches from 0.005 to 0.035, so the drawing face at -0.002 lies 7 mm outside
  // it.
  root.Add<Collider>([](Collider& box) { box.SetBox({0, 1.02f, 0.02f}, {1.92f, 2.04f, 0.03f}); });
  // LabWhiteboard looks for its board below this node in OnCreate, so the board has to be built
  // before.
  root.Add<LabWhiteboard>();
}

void AddTile(const char* id, const char* icon, const char* key, const char* address) {
  // The lambda keeps the bare pointers, so key and address must outlive the tile, as literals and
  // constants do. The name is looked up at each placing, not when the tile is added.
  ToolboxTiles::Add({.id = id, .icon = icon, .key = key, .place = [key, address](CreatorEdit::Spot spot) {
                       return PrefabPhotonSpawnManager::Place(address, Quelt::UI::QueltLoc::Get(key),
                                                              {spot.place, Quaternion::Around(Up, spot.heading), One});
                     }});
}

// People can sit on a new chair at once, and so can all who come later.
void AddChair() {
  // The template, its seat and the tile find each other by the same name, so all three must use
  // Chair.
  ElementTemplates::AddAt(Chair, &FillChair);
  SeatBlock seat;
  seat.Add({.p = {0, 0.45f, 0.02f}, .key = {}});
  ElementTemplates::StartWith(Chair, QueltSeat::Kind, Record::ToTree(seat, Record::Blocks));
  AddTile("chair", "chair", "lab.gen.chair", Chair);
}

}  // namespace

void StartLabDevices(Start& start) {
  start.Loaded([] {
    LabKinds::Build("bench", [](Node& root) { root.Add<LabBench>(); });
    LabKinds::Build("counter", [](Node& root) { root.Add<LabCounter>(); });
    LabKinds::Build("dice", [](Node& root) { root.Add<LabDice>(); });
    UseWords::Add("dice", "use.dice");
    LabKinds::Build("whiteboard", &FillBoard);
    AddTile("whiteboard", "draw", "lab.gen.whiteboard", Board);
    AddChair();
    LabCounter::Start();
    LabDice::Start();
    LabWhiteboard::Start();
  });
  start.Loaded(&BuildInstruments);
  start.AfterFirstScene(&StartInstruments);
}
