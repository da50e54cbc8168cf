#include "app/lab/chemistry/LabChem.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/glass/LabContainer.h"
#include "app/lab/studio/LabStudio.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;

namespace {

// A table in the studio, and an eye before it.
struct Table {
  static constexpr float High = 0.9f;
  Visitor mila;
  Ref<Camera> eye;

  bool Come() {
    Picture::SetSize({1280, 720});
    if (!mila.EnterStudio()) return false;
    Node& top = mila.stage.Add("Top");
    top.SetLocalPose({0, High - 0.02f, 0}, {}, {1.6f, 0.04f, 0.8f});
    top.Add<MeshRenderer>([](MeshRenderer& drawn) {
      drawn.SetMesh(Mesh::Box());
      auto white = Material::Of("Standard/Lit");
      white->SetColor({0.93f, 0.91f, 0.87f});
      drawn.SetMaterial(white);
    });
    eye = mila.stage.Add("Eye").Add<Camera>([](Camera& camera) {
      camera.depth = 10;
      camera.near = 0.02f;
      camera.fieldOfView = 36;
    });
    return true;
  }
  Node& Put(const char* kind, Vector3 place) {
    auto made = PrefabPhotonSpawnManager::Place(LabKinds::Get(kind)->prefab, kind, {place + Up * High, {}, One});
    mila.Until([&] { return made.Done(); });
    made.Result()->node().SetPosition(place + Up * High);
    return made.Result()->node();
  }
  LabContainer& Glass(const char* kind, Vector3 place, const char* substance, double ml) {
    auto& glass = *Put(kind, place).Get<LabContainer>();
    glass.Fill(substance, ml);
    return glass;
  }
  void Look(Vector3 from, float down) {
    eye->node().SetLocalPose(from + Up * High, Quaternion::Around(Right, down), One);
  }
  void Save(const char* file, double after = 1) {
    mila.Run(after);
    Frames::Picture().SavePng(Picture::Path(file));
  }
};

}  // namespace

PICTURE("chemistry") {
  Table table;
  if (!table.Come()) return;

  // From pH 1 to 13, each with some indicator.
  std::vector<Ref<Node>> tubes;
  for (int ph = 1; ph <= 13; ++ph) {
    LabContainer& tube = table.Glass("tube", {0.055f * static_cast<float>(ph - 7), 0, 0}, "water", 16);
    tubes.emplace_back(tube.node());
    const double ions = std::pow(10, ph < 7 ? -ph : ph - 14);
    if (ph != 7) tube.Fill(ph < 7 ? "hcl" : "naoh", 16 * ions / 0.1);
    tube.Add("water", 16 - tube.Volume(), LabContainer::As::Script);
    tube.Add("indicator", 0.6, LabContainer::As::Script);
  }
  table.Look({0, 0.14f, -0.75f}, 5);
  table.Save("lab-ph.png");
  for (const Ref<Node>& tube : tubes) tube->SetPosition({0, -5, 0});

  // Carbon dioxide goes through the hose: limewater turns milky. Copper hydroxide does it by itself.
  LabContainer& soda = table.Glass("tube", {-0.12f, 0, 0}, "na2co3", 12);
  LabContainer& lime = table.Glass("beaker", {-0.054f, 0, 0}, "limewater", 60);
  table.Glass("beaker", {0.06f, 0, 0}, "water", 60);
  LabContainer& copper = table.Glass("beaker", {0.16f, 0, 0}, "cuso4", 60);
  table.Put("bottle", {0.24f, 0, 0});
  table.Put("stopper", {}).SetPosition(soda.Mouth());
  table.Look({0.03f, 0.24f, -0.62f}, 14);
  table.Save("lab-before.png");
  soda.Add("vinegar", 3, LabContainer::As::Script);
  copper.Add("naoh", 20, LabContainer::As::Script);
  table.Save("lab-milky.png", 0.5);
  table.Save("lab-settled.png", 7);
  for (LabContainer* glass : {&lime, &copper}) glass->node().SetPosition({0, -5, 0});

  LabContainer& hot = table.Glass("beaker", {0, 0, -0.2f}, "water", 150);
  table.Look({0, 0.16f, -0.62f}, 14);
  for (int i = 0; i < 3000; ++i) hot.Heat(200, 0.5f, 0.25f);
  for (int i = 0; i < 12; ++i) {
    hot.Heat(200, 0.18f, 0.25f);
    table.mila.Run(0.25);
  }
  table.Save("lab-boiling.png", 0.1);
}

PICTURE("lab-studio") {
  Visitor mila;
  Picture::SetSize({1280, 900});
  if (!mila.EnterStudio()) return;
  LabStudio::Open();
  Picture::Save(mila.stage, "lab-studio.png");
  LabStudio::EditSubstance({.id = "sub_1", .name = Quelt::Creator::LocText("Blood orange"), .conc = 0.2f});
  Picture::Save(mila.stage, "lab-substance.png");
  LabStudio::Open(LabStudio::Page::Reactions);
  Picture::Save(mila.stage, "lab-reactions.png");
  LabStudio::EditReaction({.id = "rx_1",
                           .name = Quelt::Creator::LocText("Pink foam"),
                           .uses = {{"vinegar", 1}, {"water", 1}},
                           .solid = "#F2F2F2"});
  Picture::Save(mila.stage, "lab-reaction.png");
  LabStudio::Open(LabStudio::Page::Reactions);
  mila.stage.Click("copper_hydroxide/Try");
  Picture::Save(mila.stage, "lab-try.png");
}
