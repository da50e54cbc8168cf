/*
 * Builds the nodes of the laboratory's glass objects and ties their actions to code. Register
 * hands LabKinds a builder for each of the five kinds, then the actions of tubes, beakers and
 * bottles, mostly with a test that says when the action can be used. The builders hang drawn parts
 * from one plan and add components: LabContainer holds the contents that the tests read, LabLiquid
 * draws them.
 */
#include "app/lab/glass/Glassware.h"

#include "app/lab/glass/BottleLabel.h"
#include "app/lab/glass/LabLiquid.h"
#include "app/lab/glass/LabPour.h"
#include "app/lab/glass/LabStopper.h"
#include "app/space/looks/DrawnPlan.h"
#include "engine/physics/Collider.h"

namespace Quelt::Interactables {

namespace {

DrawnPlan& Plan() {
  static PerRun<DrawnPlan> plan{DrawnPlan("lab/glass.json")};
  return plan;
}

// LabContainer goes on before LabLiquid, whose OnCreate looks for it on the node.
void FillGlass(Node& root) {
  root.Add<Collider>();  // as large as the glass that is chosen
  root.Add<LabContainer>();
  root.Add<LabLiquid>();
}

void FillTube(Node& root) {
  // Starts hidden. LabLiquid::Shape finds it by this name, fits it to the tube and shows it if
  // "stopper" is set.
  Plan().Hang(root, "Bung").SetActive(false);
  FillGlass(root);
}

void FillBottle(Node& root) {
  FillGlass(root);
  Plan().Hang(root, "Dropper").SetLocalPosition(Up * LabVessel::For("bottle", "").top);
  BottleLabel::AddTo(root);
}

void FillStopper(Node& root) {
  Plan().Hang(root, "Delivery");
  root.AddChild("Stopper_GasOut").SetLocalPosition({0.066f, 0.012f, 0});
  root.Add<Collider>([](Collider& box) { box.SetBox({0.028f, 0.015f, 0}, {0.08f, 0.055f, 0.02f}); });
  root.Add<LabStopper>();
}

// Tubes settle into its places, see LabSlots.
void FillRack(Node& root) {
  constexpr int Places = 6;
  // Bottom is also the upper face of the lowest box below, so the places lie on the base.
  constexpr float Apart = 0.03f, Bottom = 0.013f;  // metres
  Plan().Hang(root, "Rack");
  for (int i = 0; i < Places; ++i) {
    // Centres the row: (0 - 2.5) * 0.03 puts the first place at -0.075 m, (5 - 2.5) * 0.03 the
    // last at 0.075 m.
    const float aside = (static_cast<float>(i) - (Places - 1) / 2.0f) * Apart;
    root.AddChild("Rack_Slot_" + std::to_string(i + 1)).SetLocalPosition({aside, Bottom, 0});
  }
  // As it is drawn: between its rails, one can point at the tubes.
  constexpr std::pair<Vector3, Vector3> Parts[]{{{0, 0.0065f, 0}, {0.21f, 0.013f, 0.062f}},
                                                {{0, 0.072f, 0.023f}, {0.21f, 0.01f, 0.012f}},
                                                {{0, 0.072f, -0.023f}, {0.21f, 0.01f, 0.012f}},
                                                {{0.1f, 0.04f, 0}, {0.01f, 0.08f, 0.062f}},
                                                {{-0.1f, 0.04f, 0}, {0.01f, 0.08f, 0.062f}}};
  for (const auto& [middle, size] : Parts) root.Add<Collider>([&](Collider& box) { box.SetBox(middle, size); });
}

// Needs a node that FillGlass has filled: there is no check for null, and stoppers and racks get
// no container.
LabContainer& GlassOf(const LabObject& lab) { return *lab.node().Get<LabContainer>(); }
bool IsFilled(const LabObject& lab) { return GlassOf(lab).Volume() > 0.01; }

}  // namespace

void Glassware::Register() {
  LabKinds::Build("tube", &FillTube);
  LabKinds::Build("beaker", &FillGlass);
  LabKinds::Build("bottle", &FillBottle);
  LabKinds::Build("stopper", &FillStopper);
  LabKinds::Build("rack", &FillRack);
  for (const char* kind : {"tube", "beaker"}) {
    LabKinds::Run(kind, "pour", [](LabObject& lab) { LabPour::Begin(lab, false); }, &IsFilled);
    LabKinds::Run(kind, "add", &LabPour::AskWhat,
                  [](const LabObject& lab) { return GlassOf(lab).ParticipantMayAdd(); });
    LabKinds::Run(kind, "shake", [](LabObject& lab) { GlassOf(lab).Shake(); }, &IsFilled);
    // Asks the mix and not IsFilled, which looks at the volume alone: solids can be left with
    // hardly any liquid.
    LabKinds::Run(
        kind, "empty", [](LabObject& lab) { GlassOf(lab).Empty(); },
        [](const LabObject& lab) { return !GlassOf(lab).Mix().Empty(); });
  }
  LabKinds::Run(
      "bottle", "pour", [](LabObject& lab) { LabPour::Begin(lab, false); },
      [](const LabObject& lab) { return lab.Bool("pour") && IsFilled(lab); });
  LabKinds::Run("bottle", "drop", [](LabObject& lab) { LabPour::Begin(lab, true); });
}

}  // namespace Quelt::Interactables
