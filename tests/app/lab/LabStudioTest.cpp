// Substances and reactions that makers invent: drafts, what is kept, and what goes along with a scene.
#include "app/lab/card/HazardSign.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/studio/LabLibrary.h"
#include "app/lab/studio/LabReactionEditor.h"
#include "app/lab/studio/LabStudio.h"
#include "app/lab/studio/LabTry.h"
#include "app/lab/studio/SubstanceEditor.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Interactables;
using Quelt::Creator::LocText;

namespace {

// Keeps invented substances and reactions through LabLibrary, reads them back by id from
// LabSubstances, and drives the editor windows that change them. An editor is asked for through
// LabStudio first; Open then lets the stage run for 0.3 seconds before it looks the window up and
// returns the editor inside it. An editor works on a draft, so the tests compare that draft with
// what LabSubstances holds.
struct LabStudioTest : SignedIn {
  template <class Editor>
  Editor& Open(const char* window) {
    stage->Run(0.3);
    return *Scenes::Find(window)->Below<Editor>();
  }
};

TEST_F(LabStudioTest, TheNewestVersionWins) {
  SubstanceDef ink{.id = "sub_ink", .name = LocText("Ink"), .conc = 0.2f};
  EXPECT_TRUE(Wait(LabLibrary::Save(ink)));
  ink.conc = 0.5f;
  EXPECT_TRUE(Wait(LabLibrary::Save(ink)));
  EXPECT_EQ(LabSubstances::Get("sub_ink")->conc, 0.5f);
  EXPECT_TRUE(Wait(LabLibrary::Save(
      ReactionDef{.id = "rx_ink", .name = LocText("Ink fades"), .uses = {{"sub_ink", 1}, {"vinegar", 1}}})));

  // On another day.
  LabSubstances::SetMine(std::vector<SubstanceDef>());
  // The libraries are emptied as well as the list of own substances, so that the amounts checked
  // below come from what was stored and not from what Save left in memory.
  LabLibrary::Substances().Reset();
  LabLibrary::Reactions().Reset();
  LabLibrary::Load();
  ASSERT_TRUE(Until([] { return LabLibrary::MineRead(); }));
  EXPECT_EQ(std::ranges::distance(LabLibrary::Substances().Mine()), 1) << "one document, not one for each save";
  ASSERT_TRUE(LabSubstances::Get("sub_ink"));
  EXPECT_EQ(LabSubstances::Get("sub_ink")->conc, 0.5f);
  EXPECT_TRUE(LabSubstances::Reaction("rx_ink"));
}

TEST_F(LabStudioTest, OnlySaveCounts) {
  ASSERT_TRUE(Wait(LabLibrary::Save(SubstanceDef{.id = "sub_a", .name = LocText("A")})));
  LabStudio::EditSubstance(*LabSubstances::Get("sub_a"));
  auto& editor = Open<SubstanceEditor>("QueltLabSubstance");
  // The draft is changed but never saved, so opening the studio again must leave the boiling point
  // at 100, which the substance had without being given one.
  editor.draft.boil = 60;
  LabStudio::Open();
  EXPECT_EQ(LabSubstances::Get("sub_a")->boil, 100);

  LabStudio::EditSubstance(*LabSubstances::Get("sub_a"));
  auto& again = Open<SubstanceEditor>("QueltLabSubstance");
  again.draft.acidity = LabChem::AcidityFor(6.9f);
  again.draft.name = {};
  stage->Click("common.save");
  stage->Run(0.5);
  EXPECT_EQ(LabSubstances::Get("sub_a")->acidity, 0) << "it has no name";
}

TEST_F(LabStudioTest, AReactionKeepsWhatTheEditorDoesNotShow) {
  LabStudio::EditReaction({.id = "rx_3",
                           .uses = {{"hcl", 1}, {"cuso4", 2}, {"naoh", 3}},
                           .makes = {{"nacl", 2}, {"acetate", 1}},
                           .minTemp = 35});
  const ReactionDef result = Open<LabReactionEditor>("QueltLabReaction").Result();
  EXPECT_EQ(Record::Write(result.uses), R"({"hcl":1.0,"cuso4":2.0,"naoh":3.0})");
  EXPECT_EQ(Record::Write(result.makes), R"({"nacl":2.0,"acetate":1.0})");
  EXPECT_EQ(result.minTemp, 35);
}

TEST_F(LabStudioTest, EachDangerHasASignOfItsOwn) {
  std::set<std::string> signs;
  // Each sign is written down as its sprite names and letters. The set drops equal descriptions,
  // so two hazards that look alike would make it smaller than the list.
  for (const char* code : SubstanceEditor::Hazards) {
    Node& row = Scenes::Active().Add("Row");
    HazardSign::Add(row, code);
    std::string drawn;
    for (const Image* piece : row.AllBelow<Image>()) drawn += piece->sprite() ? piece->sprite()->name + " " : "";
    for (const Label* piece : row.AllBelow<Label>()) drawn += piece->text();
    signs.insert(drawn);
  }
  EXPECT_EQ(signs.size(), SubstanceEditor::Hazards.size());
}

TEST_F(LabStudioTest, GasIsLedInWhenOneTriesAReaction) {
  LabTry::Run(*LabSubstances::Reaction("limewater_milky"));
  stage->Run(0.3);
  EXPECT_TRUE(stage->Has("lab.try.solid"));
}

}  // namespace
