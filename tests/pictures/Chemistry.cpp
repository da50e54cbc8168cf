/*
 * Sets glassware on a lab table, adds substances by script and saves pictures at chosen moments,
 * then does the same for the studio where substances and reactions are edited. The table pictures
 * share one table, so glass that has been photographed is moved far below it before the next set
 * is built.
 */
#include "app/interface/screen/DeviceManager.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/studio/LabStudio.h"
#include "tests/pictures/LabTable.h"

using namespace Quelt::Interactables;

PICTURE("chemistry") {
  LabTable table;
  if (!table.Come()) return;

  // From pH 1 to 13, each with some indicator.
  std::vector<Ref<Node>> tubes;
  for (int ph = 1; ph <= 13; ++ph) {
    // pH 7 stands in the middle and each step takes 0.055 to the side, so pH 1 is at -0.33 and pH
    // 13 at 0.33.
    LabContainer& tube = table.Glass("tube", {0.055f * static_cast<float>(ph - 7), 0, 0}, "water", 16);
    tubes.emplace_back(tube.node());
    // 16 * ions / 0.1 is the amount of acid or base: pH 1 and pH 13 need all 16, pH 3 only 0.16.
    // Water then makes up what is missing to 16, so its share must be worked out after Fill.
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
  // The other places have y 0, so the table's height is taken off the mouth's to measure the
  // stopper's place in the same way.
  table.Put("stopper", soda.Mouth() - Up * LabTable::High);
  table.Look({0.03f, 0.24f, -0.62f}, 14);
  table.Save("lab-before.png");
  soda.Add("vinegar", 3, LabContainer::As::Script);
  copper.Add("naoh", 20, LabContainer::As::Script);
  table.Save("lab-milky.png", 1.5);
  table.Save("lab-settled.png", 6);
  for (LabContainer* glass : {&lime, &copper}) glass->node().SetPosition({0, -5, 0});

  LabContainer& hot = table.Glass("beaker", {0, 0, -0.2f}, "water", 150);
  table.Look({0, 0.16f, -0.62f}, 14);
  table.mila.Run(1);
  // These calls heat the water with no time run between them. The 12 rounds after them heat and
  // run in turn, 3 seconds in all, so that the boiling can be seen moving.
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
  Picture::Save(mila.stage, "lab-studio");
  if (DeviceManager::IsMobile()) return;  // phones are sent to a computer
  LabStudio::EditSubstance({.id = "sub_1", .name = Quelt::Creator::LocText("Blood orange"), .conc = 0.2f});
  Picture::Save(mila.stage, "lab-substance");
  LabStudio::Open(LabStudio::Page::Reactions);
  Picture::Save(mila.stage, "lab-reactions");
  LabStudio::EditReaction({.id = "rx_1",
                           .name = Quelt::Creator::LocText("Pink foam"),
                           .uses = {{"vinegar", 1}, {"water", 1}},
                           .solid = "#F2F2F2"});
  Picture::Save(mila.stage, "lab-reaction");
  // The editor of the reaction was open, and the Try button clicked next is in the list.
  LabStudio::Open(LabStudio::Page::Reactions);
  mila.stage.Click("copper_hydroxide/Try");
  Picture::Save(mila.stage, "lab-try");
}
