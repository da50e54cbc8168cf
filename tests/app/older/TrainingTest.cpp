// Practice sessions and training targets that people keep on their device.
#include "app/backend/session/PersonMemory.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/UserData.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/older/training/DeviceFile.h"
#include "app/older/training/ScrollField.h"
#include "app/older/training/TargetsCreator.h"
#include "app/older/training/TargetsUIManager.h"
#include "app/older/training/TargetsUiLoader.h"
#include "app/older/training/TrainingModeLoading.h"
#include "app/older/training/TrainningModeSaver.h"
#include "app/older/training/TranningObject.h"
#include "base/data/Files.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

namespace {

using namespace Quelt::Editing;

struct TrainingTest : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  // The names are set once the scene is there. The building's begins with "../../", which mustn't
  // turn up in the path of the saved file.
  void Enter(const char* mode) {
    ASSERT_TRUE(space.Enter());
    SceneData::instance->modeName = mode;
    SceneData::instance->tpName = "../../The studio";
    SceneData::instance->sceneName = "Morning";
  }
  // An element that doesn't exist stands nowhere, so the answer is false and Until can go on
  // asking. Positions may differ by less than 0.01.
  static bool StandsAt(std::string_view id, Vector3 place) {
    const RuntimeMadeObject* element = RuntimeMadeObject::WithId(id);
    return element && (element->node().position() - place).Length() < 0.01f;
  }
  // What a person could read below a node, label by label: hidden and empty ones are left out.
  std::vector<std::string> Texts(std::string_view under) {
    std::vector<std::string> texts;
    for (Label* label : space.stage.Find(under).AllBelow<Label>())
      if (label->node().shown() && !label->text().empty()) texts.push_back(label->text());
    return texts;
  }
  bool Says(std::string_view under, std::string_view text) { return std::ranges::count(Texts(under), text) > 0; }
  void Write(const std::string& field, std::string_view text) {
    auto* typed = space.stage.Find(field).Below<TextField>();
    typed->SetText(text);
  }
};

// After saving, one thing is moved and another deleted. Loading brings both back as a single entry
// of the history, so one undo takes away the whole load and not half of it.
TEST_F(TrainingTest, WhatWasKeptComesBackAsOneStep) {
  Enter("Trainning Mode");
  EXPECT_FALSE(TrainingModeLoading::IsOffered());
  const Vector3 before = space.Element("11").node().position();
  const size_t count = RuntimeMadeObject::All->size();
  TrainningModeSaver::OnClickSaveBtn();
  ASSERT_TRUE(TrainingModeLoading::IsOffered());
  EXPECT_EQ(TrainingModeLoading::getListOfObjects().size(), count);
  EXPECT_TRUE(DeviceFile::Path("TrainingSaves").starts_with(Files::Data() + "/TrainingSaves/"));
  EXPECT_EQ(DeviceFile::Path("TrainingSaves").find(".."), std::string::npos);

  space.Move("11", before + Vector3{3, 0, 0});
  space.Element("12").OnClickDelete();
  ASSERT_TRUE(space.Until([&] { return !RuntimeMadeObject::WithId("12"); }));
  EditHistory& history = QueltEditPresenter::Ensure().History();
  // Moving and deleting belong to the history too. They get a second to arrive there before the
  // entries are counted.
  space.stage.Run(1);
  const size_t entries = history.UndoCount();
  TrainingModeLoading::Instance->OnClickLoadAll();
  TrainingModeLoading::Instance->OnClickLoadAll();  // a double click loads once
  ASSERT_TRUE(space.Until([&] { return history.UndoCount() > entries; }));
  EXPECT_EQ(RuntimeMadeObject::All->size(), count);
  EXPECT_TRUE(StandsAt("11", before));
  EXPECT_TRUE(RuntimeMadeObject::WithId("12"));
  EXPECT_EQ(history.UndoCount(), entries + 1);

  // Leads to the state before loading, not to the saved one: 11 is 3 away again and 12 is gone.
  EXPECT_EQ(history.Undo(), EditHistoryOutcome::Applied);
  EXPECT_TRUE(
      space.Until([&] { return StandsAt("11", before + Vector3{3, 0, 0}) && !RuntimeMadeObject::WithId("12"); }));

  UserData::Instance->id = "9999";  // the next person at this device
  EXPECT_FALSE(TrainingModeLoading::IsOffered());
}

// It has another number on each visit.
TEST(TrainingVisits, TheBuildingStandsThereOnce) {
  Visitor mila;
  const auto enter = [&] {
    mila.Row(mila.FindScene("Morning in the studio")).startOfflineDirectly();
    return mila.Arrive() && mila.Appear();
  };
  ASSERT_TRUE(enter());
  TrainningModeSaver::OnClickSaveBtn();
  ASSERT_TRUE(mila.GoHome() && enter());
  const size_t things = RuntimeMadeObject::All->size();
  ASSERT_TRUE(TrainingModeLoading::IsOffered());
  // Matching by number alone would take the saved building for something missing and put up a
  // second one. The count of things shows that it was recognised.
  TrainingModeLoading::Instance->OnClickLoadAll();
  mila.Run(3);
  EXPECT_EQ(RuntimeMadeObject::All->size(), things);
}

// Saved while editing was allowed, loaded without that right. 11 goes back to its place, but 12
// isn't made again, since that would add something to the scene.
TEST_F(TrainingTest, WhoMayNotEditOnlyPutsThingsBack) {
  Enter("Trainning Mode");
  TrainningModeSaver::OnClickSaveBtn();
  const Vector3 before = space.Element("11").node().position();
  space.Move("11", before + Vector3{3, 0, 0});
  space.Element("12").OnClickDelete();
  ASSERT_TRUE(space.Until([&] { return !RuntimeMadeObject::WithId("12"); }));
  UserData::Instance->isAdmin = UserData::Instance->isCurrentSceneOwner = false;
  EXPECT_FALSE(TrainingModeLoading::IsOffered()) << "others may be here";
  SceneData::instance->roomMode = SceneData::Solo;
  ASSERT_TRUE(TrainingModeLoading::IsOffered());
  TrainingModeLoading::Instance->OnClickLoadAll();
  EXPECT_TRUE(space.Until([&] { return StandsAt("11", before); }));
  // 12 could still come late, so its absence is checked only after two more seconds.
  space.stage.Run(2);
  EXPECT_FALSE(RuntimeMadeObject::WithId("12"));
}

TEST_F(TrainingTest, AnAdministratorWritesTargetsThatTheRoomReads) {
  Enter("Trainning Mode");
  EXPECT_FALSE(TargetsCreator::MayWrite());
  UserData::Instance->isAdmin = true;
  ASSERT_TRUE(TargetsCreator::MayWrite());
  TargetsUIManager& editor = TargetsCreator::Instance->node().Need<TargetsUIManager>();
  // Opens the editor only when it is closed. After a refusal it is still open with the draft in
  // it, and the texts are then written over.
  const auto begin = [&](const char* title, const char* minutes) {
    if (!editor.IsOpen()) {
      TargetsCreator::Instance->onClickCreateTarget();
      editor.onClickAddTarget();
    }
    Write("Target/targets.name", title);
    Write("Target/targets.time", minutes);
  };
  const auto addStep = [&](const char* title, const char* about, const char* minutes) {
    editor.onClickAddStep();
    Write("Step/targets.step.name", title);
    Write("Step/targets.step.description", about);
    Write("Step/targets.time", minutes);
    editor.onClickSaveStep();
  };
  begin("", "5");
  editor.onClickSaveTarget();
  EXPECT_TRUE(Says("QueltTargets", "Target title is a mandatory field"));
  // The comma is read as a decimal sign: the time comes back as 2.5 further down.
  begin("Light the burner", "2,5");
  editor.onClickSaveTarget();
  EXPECT_TRUE(Says("QueltTargets", "You have to add at least 1 step"));
  addStep("Open the tap", "", "1");
  EXPECT_TRUE(Says("QueltTargets", "Step description is a mandatory field"));
  // The step refused for its missing description isn't kept; only these two are listed later.
  addStep("Open the tap", "Turn it left.", "0.5");
  addStep("Strike a match", "Away from you.", "1");
  editor.onClickSaveTarget();
  ASSERT_FALSE(editor.IsOpen());

  begin("Light the burner", "1");
  addStep("Again", "The same.", "1");
  // The name is taken, so even a proper step doesn't help. The draft stays open, which the next
  // press needs to put it at risk.
  editor.onClickSaveTarget();
  EXPECT_TRUE(Says("QueltTargets", "A target with this name already exists"));

  // Nobody loses what they have written by a press on the wrong button.
  editor.onClickAddTarget();
  EXPECT_TRUE(Quelt::UI::QueltPopup::IsOpen());
  Quelt::UI::QueltPopup::Close();
  space.stage.Run(0.1);
  EXPECT_EQ(space.stage.Find("Target/targets.name").Below<TextField>()->text(), "Light the burner");
  editor.closeMenu();
  TargetsCreator::Instance->onClickCreateTarget();

  // One that is kept can be picked, as the beginning of another.
  auto* list = space.stage.Find("QueltTargets").Below<ScrollField>();
  list->loadAllTargets();
  // Just one, as the second draft of this name was never kept.
  ASSERT_EQ(list->list().options().size(), 1u);
  list->list().SetValue(0);
  EXPECT_EQ(list->list().caption->text(), "Light the burner");
  EXPECT_EQ(space.stage.Find("Target/targets.time").Below<TextField>()->text(), "2.5");
  // Picking fills in name and time but brings no steps. The message about steps proves that,
  // although the name is taken as well.
  editor.onClickSaveTarget();
  EXPECT_TRUE(Says("QueltTargets", "You have to add at least 1 step")) << "its steps stay with it";
  editor.closeMenu();

  SceneData::instance->modeName = "Learning Mode";
  QueltEditPresenter::Ensure().Session().SetEditing(false);  // makers at work aren't disturbed
  ASSERT_TRUE(TargetsCreator::MayShow());
  TargetsCreator::Instance->onClickLoadObjects();
  ASSERT_TRUE(space.Until([] { return TargetsUiLoader::IsShown(); }));
  // Two rows for the target and three for each step, in the order they were added: 2 + 2 × 3 = 8.
  // A time of 1 is given in the singular, 0.5 and 2.5 in the plural.
  const std::vector<std::string> rows{"Target: Light the burner",    "Time: 2.5 Minutes",
                                      "Step 1: Open the tap",        "Description: Turn it left.",
                                      "Estimated time: 0.5 Minutes", "Step 2: Strike a match",
                                      "Description: Away from you.", "Estimated time: 1 Minute"};
  EXPECT_EQ(Texts("QueltTargetList/Card/Body"), rows);

  // What was added since replaces the list that people see.
  TargetsCreator::Instance->SaveTarget(TargetsCreator::makeTarget("Put it out", 1, {}));
  TargetsCreator::Instance->onClickLoadObjects();
  EXPECT_TRUE(space.Until([&] { return Texts("QueltTargetList/Card/Body").size() == rows.size() + 2; }));
}

// Whatever a program says of its user, the room knows who is an administrator.
TEST_F(TrainingTest, TheRoomHearsOfTargetsFromAdministratorsAlone) {
  // The service grants only the right to play, while isAdmin in the program says otherwise. The
  // room must go by the first.
  space.service.letsOnlyPlay = true;
  Enter("Learning Mode");
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  UserData::Instance->isAdmin = true;
  TargetsCreator::Instance->SaveTarget(TargetsCreator::makeTarget("Obey", 1, {}));
  TargetsCreator::Instance->onClickLoadObjects();
  // Runs for the full 2 seconds when all is well, since the targets must not turn up at any moment
  // of them.
  EXPECT_FALSE(space.Until([] { return TargetsUiLoader::Instance->HasTargets(); }, 2));
}

// Dots, slashes, underscores and apostrophes become codes, "/" for instance %2F, so a name can't
// lead into another folder. Letters such as é, spaces, digits and "-" stay readable.
TEST(DeviceFile, NamesLeadNowhereElse) {
  EXPECT_EQ(DeviceFile::SafeName("../a_b.c"), "%2E%2E%2Fa%5Fb%2Ec");
  EXPECT_EQ(DeviceFile::SafeName("L'été 1-2"), "L%27été 1-2");
  const std::string longName(500, 'x');
  // 500 characters are brought down to 100 bytes at most. The two names differ only at their very
  // end, so cutting alone would make them one file.
  EXPECT_LE(DeviceFile::SafeName(longName).size(), 100u);
  EXPECT_NE(DeviceFile::SafeName(longName), DeviceFile::SafeName(longName + "y"));
}

}  // namespace
