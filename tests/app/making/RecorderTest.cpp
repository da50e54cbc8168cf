// What was changed of elements can be taken back, whoever changed it and in whatever way.
#include "app/backend/session/UserData.h"
#include "app/making/editing/ObjectsEditor.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/space/elements/ElementText.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/ElementsTest.h"

namespace {

using namespace Quelt::Editing;

struct RecorderTest : ElementsTest {
  Ref<EditHistory> history;
  RuntimeMadeObject& Element(const char* id) { return *RuntimeMadeObject::WithId(id); }
  std::string Words() { return Element("11").node().Below<ElementText>()->label->text(); }
  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    QueltEditPresenter& mode = QueltEditPresenter::Ensure();
    mode.Session().SetEditing(true);
    history = mode.History();
  }
  bool Entries(size_t count) {
    return Until([&] { return history->UndoCount() == count; }, 5);
  }
};

TEST_F(RecorderTest, ChangesOfAMomentAreOneEntryThatOthersCanOutdate) {
  Open();
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  Element("11").Tell("RPC_Set_Object_Mass", 5.0f);
  Element("12").Play("RPC_SetMeshRenderer", false);  // play is not undone
  ASSERT_TRUE(Entries(1));
  Element("11").SetElementBlob(R"({"volume":0.5})");
  ASSERT_TRUE(Entries(2));

  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return Element("11").CurrentProps().empty(); }));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return Words() == "Welcome"; }));
  EXPECT_EQ(history->Redo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return Words() == "Hello"; }));
  {
    QueltEditRecorder::Quietly somebodyElse;
    Element("11").Tell("UpdateTextMessage", std::string("Newer"));
  }
  ASSERT_TRUE(Until([&] { return Words() == "Newer"; }));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::AllStale);
  EXPECT_EQ(Words(), "Newer");
}

TEST_F(RecorderTest, WhatWasPlacedOrDeletedGoesAndComesBack) {
  Open();
  Element("12").OnClickDelete();
  ASSERT_TRUE(Entries(1));
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId("12"); }));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId("12"); }));
  EXPECT_EQ(Element("12").myName, "Lamp");
  EXPECT_EQ(history->Redo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId("12"); }));

  Element("11").CloneObjectAt({5, 0, 5}).Forget();
  ASSERT_TRUE(Entries(2));
  ASSERT_EQ(Ids().size(), 3u);
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return Ids().size() == 2; }));

  QueltEditRecorder::Instance->BeginGroup();
  Element("11").OnClickDelete();
  Element("13").OnClickDelete();
  QueltEditRecorder::Instance->EndGroup();
  ASSERT_TRUE(Entries(2));
  ASSERT_TRUE(Until([&] { return Ids().empty(); }));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_TRUE(Until([&] { return RuntimeMadeObject::WithId("11") && RuntimeMadeObject::WithId("13"); }));
}

TEST_F(RecorderTest, TheBarOfToolsChangesWhatIsSelected) {
  UserData::Instance->isAdmin = true;
  Open();
  ObjectsEditor::Build(stage.Add("Tools"));
  EditSession& session = QueltEditPresenter::Ensure().Session();
  session.Select(QueltEditTarget::Find("12"), Clock::RealTime());
  stage.Run(0.1);
  auto press = [&](const std::string& chip) { stage.Click("Tools/ToolsPanel/" + chip); };
  press("RotateTool");
  EXPECT_EQ(session.Tool(), EditTool::Rotate);
  press("GlobalMode");
  EXPECT_EQ(session.Space(), EditSpace::Global);
  press("Delete");
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId("12"); }));
  ASSERT_TRUE(Entries(1));
  stage.Run(0.1);
  press("Undo");
  EXPECT_TRUE(Until([&] { return RuntimeMadeObject::WithId("12"); }));
  press("GameMode");
  EXPECT_FALSE(session.IsEditing());
}

}  // namespace
