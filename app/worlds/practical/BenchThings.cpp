/*
 * Builds the things of the bench by name: a table gives the tag and a fill function, which adds
 * the drawn parts and a collider and, where needed, places, a mouth, liquid and behaviour. Make
 * hangs the new node hidden below the bench, fills it and then switches it on. Lengths are metres
 * from the origin of the thing, with negative z towards the learner. Racks and machines offer the
 * places that BenchPlace searches; what can be moved carries an object control.
 */
#include "app/worlds/practical/BenchThings.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/lab/glass/GlassShapes.h"
#include "app/space/looks/DrawnPlan.h"
#include "app/space/nodes/ElementText.h"
#include "app/worlds/practical/BenchMachines.h"
#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "app/worlds/practical/SDK_Chimie_Posesaver.h"
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"
#include "app/worlds/practical/SDK_Chimie_Tubeessai.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"
#include "app/worlds/practical/SDK_ObjectControl.h"
#include "engine/interface/canvas/Box.h"
#include "engine/physics/Collider.h"

using Quelt::Interactables::GlassShapes;
using Quelt::Interactables::LabVessel;
using Quelt::Interactables::LiquidCut;
using namespace Quelt::UI;

namespace {

const Quaternion ToLearner = Quaternion::Around(Up, 180);

// Its front turned towards the learner.
Node& Draw(Node& parent, const std::string& object, const Json& swap = {}) {
  // Static, so that the plan isn't built anew for each thing drawn.
  static PerRun<DrawnPlan> plan{DrawnPlan("practical/things.json")};
  Node& made = parent.AddChild(object);
  // Only the drawing is turned. Places, mouths and colliders hang on the thing itself and keep its
  // axes.
  made.SetLocalRotation(ToLearner);
  for (const DrawnPlan::Part& part : plan.Get().Of(object, swap)) {
    made.AddChild("Part").Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(part.mesh);
      renderer.SetMaterial(part.material);
    });
  }
  return made;
}

void AddArea(Node& node, Vector3 size, float above = 0) {
  // The box is centred half its height above `above`, so its underside lies there. For the
  // pipette, 0.2 high and 0.02 up, the centre is at 0.12 and the box reaches from 0.02 to 0.22.
  node.Add<Collider>([&](Collider& area) { area.SetBox(Up * (above + size.y / 2), size); });
}

void AddPlace(Node& node, Vector3 at, BenchPlace::Fits fits = BenchPlace::Tubes) {
  node.AddChild("Place").SetLocalPosition(at);
  // The last child is the place just added, so no other child may be added between these two
  // lines.
  node.children().back()->Add<BenchPlace>([&](BenchPlace& place) { place.fits = fits; });
}

void AddMouth(Node& node, Vector3 at) { node.AddChild("Mouth").SetLocalPosition(at); }

// Glass and the liquid in it.
void AddVessel(Node& node, const LabVessel& shape, float capacity) {
  // Glass and liquid get the same shape, so that the liquid fits the vessel drawn around it.
  LiquidCut::AddLayer(node, "Glass", 2, "Quelt/LabGlass").SetMesh(GlassShapes::Glass(shape, false, false));
  LiquidCut::AddLayer(node, "Liquid", 0).node().Add<SDK_Chimie_Wobble>([&](SDK_Chimie_Wobble& liquid) {
    liquid.shape = shape;
    liquid.Capacity = capacity;
  });
}

void MakeTube(Node& tube, float capacity) {
  constexpr float High = 0.088f;
  Draw(tube, "cap");
  Draw(tube, "cap open");
  // The shape takes a thousandth of the capacity: a tube of 1500 has 1.5 there, while its liquid
  // keeps 1500. Both numbers have to change together.
  AddVessel(tube, {0.0132f, 0.001f, High, capacity / 1000, true}, capacity);
  AddMouth(tube, Up * (High - 0.012f));
  AddArea(tube, {0.046f, 0.105f, 0.046f});
  tube.Add<SDK_ObjectControl>();
  // Both caps are drawn above as children of their own; the tube itself starts out open.
  tube.Add<SDK_Chimie_Tubeessai>([](SDK_Chimie_Tubeessai& made) { made.isOpen = true; });
  tube.Add<SDK_Chimie_Posesaver>();
}

// The spout stands in a hole of its rack.
void MakeColumn(Node& column) {
  constexpr float High = 0.1f;
  Draw(column, "column foot");
  // The same ratio as in a tube, written out: 0.8 in the shape and 800 for the liquid.
  AddVessel(column, {0.0132f, 0.017f, High, 0.8f, false}, 800);
  AddMouth(column, Up * (High - 0.015f));
  AddArea(column, {0.046f, 0.11f, 0.046f});
  column.Add<SDK_ObjectControl>();
  column.Add<SDK_Chimie_Posesaver>();
}

void MakeTip(Node& tip) {
  Draw(tip, "tip");
  // No glass layer here: the wall of the tip comes from the plan, and only the liquid is added to
  // it.
  LiquidCut::AddLayer(tip, "Liquid", 0).node().Add<SDK_Chimie_Wobble>([](SDK_Chimie_Wobble& liquid) {
    liquid.shape = {0.0056f, 0.004f, 0.04f, 1, false};
    liquid.Capacity = 1000;
  });
  AddMouth(tip, Up * 0.02f);
  AddArea(tip, {0.03f, 0.05f, 0.03f});
  // A bare hand leaves them where they are: the pipette takes them.
  tip.Add<SDK_ObjectControl>([](SDK_ObjectControl& made) { made.allowed = {&made, [](bool& may) { may = false; }}; });
}

void MakePipette(Node& pipette, std::string_view colour) {
  // Any colour but these two gives blue, also the empty one that Make has by default.
  const char* accent = colour == "Gris" ? "#A9A49B" : colour == "Jaune" ? "#F0B548" : "#4E7FB8";
  Draw(pipette, "pipette", {{"accent", accent}});
  AddArea(pipette, {0.036f, 0.2f, 0.04f}, 0.02f);
  Node& grip = pipette.AddChild("Grip");
  grip.SetLocalPose(Up * 0.14f, Quaternion::Around(Right, 30), One);  // its tip points down before the hand
  ElementText& scale = ElementText::Build(pipette);
  scale.node().SetLocalPosition({0, 0.13f, -0.0165f});
  scale.SetSize(0.065f);
  scale.SetColor({0.2f, 0.22f, 0.26f, 1});
  pipette.Add<SDK_ObjectControl>([&](SDK_ObjectControl& made) {
    // Matches the places of the stand. With the default, Tubes, the pipette would look for a hole
    // in a rack.
    made.fits = BenchPlace::Pipettes;
    made.grip = grip;
  });
  auto& made = pipette.Add<SDK_Chimie_PipetteAction>([&](SDK_Chimie_PipetteAction& action) {
    action.ColorPipette = colour;
    action.scale = scale;
  });
  // Using the pipette throws off its tip. The control has to be added before this line, as Get
  // looks it up on the node.
  pipette.Get<SDK_ObjectControl>()->Used.Listen(&made, &SDK_Chimie_PipetteAction::Remove_Embout);
  pipette.Add<SDK_Chimie_Posesaver>();
}

// The first one hangs at the right.
void MakePipetteStand(Node& stand) {
  constexpr float Apart = 0.06f;  // metres
  Draw(stand, "pipette stand");
  AddArea(stand, {0.24f, 0.02f, 0.1f});
  // Three places, 6 cm apart and 7 cm up, which take pipettes only.
  for (const float x : {Apart, 0.0f, -Apart}) AddPlace(stand, {x, 0.07f, -0.012f}, BenchPlace::Pipettes);
}

void MakeCycler(Node& cycler) {
  Draw(cycler, "cycler");
  // The lid is drawn below a node of its own at the top of the far side, so turning that node
  // swings the lid about its edge and not about the middle of the machine.
  Node& hinge = cycler.AddChild("Hinge");
  hinge.SetLocalPosition({0, 0.13f, 0.13f});
  Draw(hinge, "cycler lid");
  AddArea(cycler, {0.22f, 0.13f, 0.28f});
  for (const float x : {-0.036f, 0.036f}) {
    // Two by two gives four holes, the nearer pair at z 0.02 and the farther at 0.08.
    for (const float z : {0.02f, 0.08f}) AddPlace(cycler, {x, 0.085f, z});
  }
  cycler.Add<SDK_Chimie_Thermocycleur>([&](SDK_Chimie_Thermocycleur& made) { made.lid = hinge; });
  // Comes after the machine is added, because the reference is taken from the node.
  BenchMachines::OpenOnUse(*cycler.Get<SDK_Chimie_Thermocycleur>());
}

void MakeBurner(Node& burner) {
  Draw(burner, "burner");
  // The flame is a separate node, so that the burner can be given it apart from its body.
  Node& flame = Draw(burner, "flame");
  AddArea(burner, {0.11f, 0.2f, 0.11f});
  // One place on either side, 9 cm out and 8 cm towards the learner. That is clear of the
  // collider, which ends 5.5 cm from the middle.
  for (const float x : {-0.09f, 0.09f}) AddPlace(burner, {x, 0, -0.08f});
  burner.Add<SDK_Chimie_BecBusen>([&](SDK_Chimie_BecBusen& made) { made.Lumiere = flame; });
  BenchMachines::LightOnUse(*burner.Get<SDK_Chimie_BecBusen>());
}

void MakeBin(Node& bin) {
  Draw(bin, "bin");
  AddMouth(bin, Up * 0.09f);  // low, so that one sees what stands behind it
  AddArea(bin, {0.13f, 0.11f, 0.13f});
  bin.Add<SDK_ObjectControl>();
  bin.Add<SDK_Chimie_Posesaver>();
}

// On a phone, a larger one leans against the rack: paper, as all that things say of themselves there.
void AddSign(ElementText& label) {
  constexpr float Unit = 0.0005f;  // metres: fine enough for round corners
  constexpr Vector2 Plate{184, 76};
  // The sign is laid out in units and then scaled: a plate of 184 by 76 becomes 9.2 by 3.8 cm. The
  // font sizes and margins below are in those units too.
  label.node().SetLocalPose({0, 0.021f, -0.038f}, Quaternion::Around(Right, 35), One * Unit);
  label.node().Need<Box>().SetSize(Plate);
  label.node().Add<QueltPaper>().window = true;
  label.SetColor(QueltPaper::At(label.node(), ColorRole::TextPrimary));
  label.label->SetWrap(true).SetAutoSize(8, 43).SetMargins({.left = 8, .right = 8});
  Image& plate = QueltUIFactory::Panel(label.node(), "Plate", ColorRole::Background, 12);
  // The paper must not catch a tap that is meant for what lies behind it.
  plate.pointerTarget = false;
  plate.box().SetSize(Plate);
  plate.node().SetIndex(0);
}

void MakeRack(Node& rack) {
  Draw(rack, "rack");
  AddArea(rack, {0.074f, 0.045f, 0.046f});
  AddPlace(rack, Up * 0.036f);
  ElementText& label = ElementText::Build(rack);
  // The sign replaces the small label, so the metre-sized layout below is left out on a phone.
  if (QueltPhoneSize::IsPhone()) return AddSign(label);
  label.node().Need<Box>().SetSize({13, 6});
  label.node().SetLocalPosition({0, 0.022f, -0.0258f});
  label.SetColor({0.2f, 0.22f, 0.26f, 1});
  label.label->SetWrap(true).SetAutoSize(0.8f, 4.3f);
}

}  // namespace

// Names are compared exactly, capitals included. "Pipette" isn't in the table because its function
// also needs the colour, which the common signature of the others has no room for.
Node* BenchThings::Make(Node& bench, std::string_view name, std::string_view colour) {
  const struct {
    std::string_view name;
    const char* tag;
    void (*fill)(Node& made);
  } kinds[]{{"portoire", "", &MakeRack},
            {"portoireextracteur", "", &MakeRack},
            {"eppendorf15", "TubeEssaie15", [](Node& made) { MakeTube(made, 1500); }},
            {"eppendorf20", "TubeEssaie2", [](Node& made) { MakeTube(made, 2000); }},
            {"extracteur", "Extract", &MakeColumn},
            {"embout", "embout", &MakeTip},
            {"Thermocycleur", "", &MakeCycler},
            {"source", "", &MakeBurner},
            {"Poubelle", "Poubelle", &MakeBin},
            {"generateurObjet", "",
             [](Node& made) {
               Draw(made, "tip box");
               AddArea(made, {0.045f, 0.055f, 0.07f});
             }},
            {"PipetteStand", "", &MakePipetteStand},
            {"Centrifugeuse", "",
             [](Node& made) {
               Draw(made, "centrifuge");
               AddArea(made, {0.28f, 0.2f, 0.28f});
             }},
            {"Four", "",
             [](Node& made) {
               Draw(made, "oven");
               AddArea(made, {0.3f, 0.3f, 0.28f});
             }},
            {"Vortex", "", [](Node& made) {
               Draw(made, "vortex");
               AddArea(made, {0.13f, 0.1f, 0.13f});
             }}};
  const auto kind = std::ranges::find(kinds, name, &std::remove_cvref_t<decltype(kinds[0])>::name);
  // Leaves before a node is made, so an unknown name adds nothing to the bench.
  if (kind == std::end(kinds) && name != "Pipette") return nullptr;
  // Hidden while its parts are added one by one, and switched on when it is complete.
  Node& made = bench.AddHiddenChild(std::string(name));
  if (kind == std::end(kinds)) {
    MakePipette(made, colour);
  } else {
    // Racks and most machines have an empty tag; tubes, column, tip and bin are told apart by
    // theirs.
    made.tag = kind->tag;
    kind->fill(made);
  }
  made.SetActive(true);
  return &made;
}
