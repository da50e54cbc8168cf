// What was changed of elements can be taken back, whoever changed it and in whatever way.
#include <set>

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/EditGroupMove.h"
#include "app/making/editing/ObjectsEditor.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/marks/QueltSelectionLabel.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/nodes/ElementText.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/ElementsTest.h"

namespace {

using namespace Quelt::Editing;

struct RecorderTest : ElementsTest {
  // Null until `Open` has taken it from the presenter.
  Ref<EditHistory> history;
  // The element must exist, as the result of the search is used directly. After a deletion or an
  // undo, wait for `WithId` first.
  RuntimeMadeObject& Element(const char* id) { return *RuntimeMadeObject::WithId(id); }
  std::string Words() { return Element("11").node().Below<ElementText>()->label->text(); }
  void Open() {
    Enter();
    Furnish();
    // Editing is switched on only once the scene has loaded. The tests count entries from an empty
    // history, so nothing of the loading may end up in it.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    QueltEditPresenter& mode = QueltEditPresenter::Ensure();
    mode.Session().SetEditing(true);
    history = mode.History();
  }
  // Changes reach the history a little later than they are made, so this waits for the exact
  // count. Waiting also separates changes: what follows belongs to the next entry.
  bool Entries(size_t count) {
    return Until([&] { return history->UndoCount() == count; }, 5);
  }
};

TEST_F(RecorderTest, ChangesOfAMomentAreOneEntryThatOthersCanOutdate) {
  Open();
  // Two changes without a frame between them are gathered into one entry.
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  Element("11").Tell("RPC_Set_Object_Mass", 5.0f);
  Element("12").Play("RPC_SetMeshRenderer", false);  // play is not undone
  ASSERT_TRUE(Entries(1));
  // The first entry is already written, so this change gets one of its own and is the first to be
  // undone.
  Element("11").SetElementBlob(R"({"volume":0.5})");
  ASSERT_TRUE(Entries(2));

  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  // The outcome is known at once, but the element follows later, so every effect is waited for.
  ASSERT_TRUE(Until([&] { return Element("11").CurrentProps().empty(); }));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return Words() == "Welcome"; }));
  EXPECT_EQ(history->Redo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return Words() == "Hello"; }));
  {
    // While this object lives, changes are not recorded, which makes the next one look like
    // another person's. The braces end it before the undo.
    QueltEditRecorder::Quietly somebodyElse;
    Element("11").Tell("UpdateTextMessage", std::string("Newer"));
  }
  ASSERT_TRUE(Until([&] { return Words() == "Newer"; }));
  // The entry left "Hello" behind but finds "Newer". It is out of date, and undoing it must not
  // overwrite the newer text.
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::AllStale);
  EXPECT_EQ(Words(), "Newer");
}

TEST_F(RecorderTest, WhatIsChangedJustBeforeEditingEndsCanBeUndoneLater) {
  Open();
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  // The change is still waiting to become an entry at this point. Ending the editing has to write
  // it down, not drop it, and the undo works without editing being on.
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  ASSERT_TRUE(Entries(1));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_TRUE(Until([&] { return Words() == "Welcome"; }));
}

TEST_F(RecorderTest, WhatWasPlacedOrDeletedGoesAndComesBack) {
  Open();
  Element("12").OnClickDelete();
  ASSERT_TRUE(Entries(1));
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId("12"); }));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  // It returns under its old id, which the redo below relies on to delete it again.
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId("12"); }));
  EXPECT_EQ(Element("12").myName, "Lamp");
  EXPECT_EQ(history->Redo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId("12"); }));

  Element("11").CloneObjectAt({5, 0, 5}).Forget();
  // The deletion of the lamp, redone, is the first entry and the copy the second. With 11 and 13
  // still there, the copy makes three.
  ASSERT_TRUE(Entries(2));
  ASSERT_EQ(Ids().size(), 3u);
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  ASSERT_TRUE(Until([&] { return Ids().size() == 2; }));

  // Between these two calls everything goes into one entry. The undone copy left one entry, so the
  // two deletions bring the count to 2, not 3, and a single undo returns both.
  QueltEditRecorder::Instance->BeginGroup();
  Element("11").OnClickDelete();
  Element("13").OnClickDelete();
  QueltEditRecorder::Instance->EndGroup();
  ASSERT_TRUE(Entries(2));
  ASSERT_TRUE(Until([&] { return Ids().empty(); }));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_TRUE(Until([&] { return RuntimeMadeObject::WithId("11") && RuntimeMadeObject::WithId("13"); }));
}

TEST_F(RecorderTest, WhatCameBackCanBeUndoneFurther) {
  Open();
  QueltEditTarget& lamp = *QueltEditTarget::Find("12");
  const EditPose before = lamp.Pose(), after{{3, 1, 2}, before.Rotation, before.Scale};
  lamp.MoveTo(after);
  // The move is pushed by hand, since `MoveTo` alone leaves no entry: with the deletion there are
  // two.
  history->Push(Make<EditTransformCommand>(std::vector{EditTransformStep{Ref<IEditTarget>(&lamp), before, after}}));
  Element("12").OnClickDelete();
  ASSERT_TRUE(Entries(2));
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId("12"); }));
  // The first undo brings the lamp back, the second has to move it, with no wait between them. The
  // move was recorded for the object that has since been deleted, so it must reach the one that
  // took its place.
  for (int i = 0; i < 2; ++i) QueltEditPresenter::Ensure().UndoOnce();
  const auto stands = [&](Vector3 place) {
    return Until([&] {
      // Looked up afresh each time, because the reference from the start of the test belongs to
      // the deleted lamp.
      const auto* now = QueltEditTarget::Find("12");
      return now && Distance(now->Pose().Position, place) < 0.01f;
    });
  };
  EXPECT_TRUE(stands(before.Position));
  QueltEditPresenter::Ensure().RedoOnce();
  EXPECT_TRUE(stands(after.Position));
}

// What play does to a thing after it was moved, as when it falls, is no change of somebody else's. Each step goes back,
// however often it fell between them.
TEST_F(RecorderTest, WhatFellAfterItWasMovedGoesBack) {
  Open();
  QueltEditTarget &words = *QueltEditTarget::Find("11"), &lamp = *QueltEditTarget::Find("12");
  EditSession& session = QueltEditPresenter::Ensure().Session();
  const Vector3 lampStood = lamp.Pose().Position, stood = words.Pose().Position;
  // Does what a drag by hand does, in its order: select, begin, follow to the new place, finish.
  // What `Finish` returns is one entry.
  const auto move = [&](QueltEditTarget& thing, Vector3 to) {
    session.Select(&thing, Clock::RealTime());
    EditGroupMove hand;
    hand.Begin(session);
    const EditPose from = thing.Pose();
    hand.Follow(thing, from, {to, from.Rotation, from.Scale});
    history->Push(hand.Finish());
  };
  move(lamp, {7, 1, 2});
  for (const float height : {3.0f, 5.0f}) {
    move(words, {3, height, 2});
    // Marks the coming change of place as the doing of play; then the thing drops to height 0.
    // Without the mark the entry could not tell this from somebody else's move.
    words.node().Get<QueltNetworkTransform>()->MarkDisplaced();
    words.node().SetPosition({3, 0, 2});
    stage.Run(0.1);
  }
  ASSERT_EQ(history->UndoCount(), 3u);
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  // The second move began on the ground, at height 0, yet its undo leads to height 3, where the
  // first move had put the thing. Falls between the steps do not count.
  EXPECT_LT(Distance(words.Pose().Position, {3, 3, 2}), 0.01f);
  words.node().Get<QueltNetworkTransform>()->MarkDisplaced();
  words.node().SetPosition({3, 0, 2});
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_LT(Distance(words.Pose().Position, stood), 0.01f);
  // The lamp was moved first, so its entry comes last. It shows that the falls of the other thing
  // did not disturb older entries.
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_LT(Distance(lamp.Pose().Position, lampStood), 0.01f);
}

TEST_F(RecorderTest, SwitchingItsPropertiesLeavesAPlacedThingOnesOwn) {
  Open();
  Element("12").CloneObjectAt({5, 0, 5}).Forget();
  ASSERT_TRUE(Entries(1));
  RuntimeMadeObject* copy = nullptr;
  for (RuntimeMadeObject* one : RuntimeMadeObject::All.Get()) {
    // The copy has an id that is not known beforehand, so it is found as the one that is none of
    // the three furnished elements.
    if (!std::ranges::count(std::array{"11", "12", "13"}, one->objectApiID)) copy = one;
  }
  ASSERT_TRUE(copy);
  EditSession& session = QueltEditPresenter::Ensure().Session();
  session.Select(copy->node().Get<QueltEditTarget>(), Clock::RealTime());
  stage.Run(6);  // its placing is no longer on its way
  session.EditEach([](EditObjectState& state) { state.Physics.IsTrigger = !state.Physics.IsTrigger; });
  CatchUp();
  stage.Run(0.5);
  // The first undo takes back the switched property, the second the placing. The second must not
  // be refused as out of date because the copy's properties have changed in the meantime.
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  CatchUp();
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_TRUE(Until([&] { return Ids().size() == 3; }));
}

TEST_F(RecorderTest, WhatAScriptHungUnderAThingComesBackWithIt) {
  Open();
  // Done as play, so it makes no entry, and the deletion below is the only one.
  Element("12").Play("RPC_Set_Object_Parent", Element("11").node().Get<NetView>()->id());
  ASSERT_TRUE(Until([&] { return Element("12").HangsUnder() == &Element("11"); }));
  Element("11").OnClickDelete();
  ASSERT_TRUE(Entries(1));
  // Deleting 11 takes 12 along, as it hangs under it: of three, only 13 remains. The one undo has
  // to bring back both.
  ASSERT_TRUE(Until([&] { return Ids().size() == 1; }));
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_TRUE(Until([&] { return Ids().size() == 3; }));
}

TEST_F(RecorderTest, CopiesAreOneEntry) {
  Open();
  Node& top = stage.Add("Top");
  top.Add<Canvas>();
  QueltSelectionLabel::Build(top);
  EditSession& session = QueltEditPresenter::Ensure().Session();
  const Vector3 place = QueltEditTarget::Find("12")->Pose().Position;
  for (const char* id : {"11", "12"}) session.ToggleSelect(QueltEditTarget::Find(id), Clock::RealTime());
  stage.Hold(Key::LeftControl, true);
  // Two selected things become two more, 3 + 2 = 5, in one entry, and two things are selected
  // afterwards.
  stage.Press(Key::D);
  stage.Hold(Key::LeftControl, false);
  ASSERT_TRUE(Entries(1));
  ASSERT_EQ(Ids().size(), 5u);
  ASSERT_EQ(session.SelectionCount(), 2u);
  const Box& plate = *stage.Find("SelectionLabel").Get<Box>();
  stage.Frame();
  // The label is compared over two frames in a row: if it avoided its own plate, it would jump to
  // and fro.
  const Vector2 stands = plate.anchoredPosition();
  stage.Frame();
  EXPECT_EQ(plate.anchoredPosition(), stands) << "it makes way for itself";
  // A copy of the lamp must stand where the lamp does, not beside it.
  EXPECT_TRUE(std::ranges::any_of(RuntimeMadeObject::All.Get(), [&](RuntimeMadeObject* one) {
    return one->objectApiID != "12" && one->mytype == "mylight" && Distance(one->node().position(), place) < 0.01f;
  }));
  stage.Press(Key::Delete);
  ASSERT_TRUE(Entries(2));
  // The first undo brings back what was deleted, the second takes the copies away, perhaps before
  // they have arrived. Only the three furnished elements may remain, and both steps can be redone.
  for (int i = 0; i < 2; ++i) QueltEditPresenter::Ensure().UndoOnce();  // quicker than things come back
  ASSERT_TRUE(Until([&] { return Ids().size() == 3; }));
  EXPECT_EQ(history->RedoCount(), 2u);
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
  // This chip is hidden until the further tools are opened, so it can be pressed only after that.
  EXPECT_FALSE(stage.Find("Tools/ToolsPanel/GlobalMode").active());
  press("MoreTools");
  stage.Run(0.5);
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

TEST_F(RecorderTest, AFeatureHasAChipThatFitsIntoEveryWindow) {
  Screen::Set({1920, 1080});
  UserData::Instance->isAdmin = true;
  Open();
  ObjectsEditor::Build(stage.Add("Tools"));
  int presses = 0, count = 0;
  // The chip keeps asking these functions, which refer to the local counters. Changing `count` or
  // `presses` is therefore enough to change what it shows.
  RoomTools::Add({.id = "SceneState",
                  .group = RoomTool::Group::Saving,
                  .icon = "save",
                  .label = "edit.exit",
                  .press = [&] { ++presses; },
                  .lit = [&] { return presses == 1; },
                  .badge = [&] { return count; }});
  stage.Run(0.1);
  const auto bar = [&]() -> Box& { return *stage.Find("ToolsPanel").Get<Box>(); };
  const Node &chip = stage.Find("SceneState"), &exit = stage.Find("ToolsPanel/GameMode");
  EXPECT_EQ(chip.index() + 2, exit.index()) << "a line stands between them";
  // A count of 0 shows no badge; 3 shows the number.
  EXPECT_FALSE(stage.Find("SceneState/Badge").active());
  count = 3;
  stage.Click("SceneState");
  stage.Run(0.5);
  // One press makes `presses` 1, the only value for which the chip is lit.
  EXPECT_EQ(presses, 1);
  EXPECT_TRUE(stage.Find("SceneState").Get<EditChip>()->isOn());
  EXPECT_EQ(stage.Find("SceneState/Badge").Below<Label>()->text(), "3");
  EXPECT_TRUE(stage.Find("SceneState").Child("Words"));

  Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Larger);
  stage.Run(0.5);
  EXPECT_TRUE(stage.Find("SceneState").Child("Words")) << "tools for things make room while none is chosen";
  EXPECT_FALSE(stage.Find("ToolsPanel/MoveTool").active());
  // The bar may be scaled down to fit, so its width is multiplied by its scale before it is
  // compared with the window.
  EXPECT_LT(bar().width() * bar().node().localScale().x, stage.Find("Tools").Get<Box>()->width());
  stage.Click("SceneState");
  EXPECT_EQ(presses, 2);
  // The size is set for the whole interface, not for this stage, so it is put back for the tests
  // that follow.
  Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Normal);
}

TEST_F(RecorderTest, OnAPhoneTheWordsOfAllToolsCanBeRead) {
  using Quelt::UI::QueltPhoneSize;
  Screen::Set({1600, 720});
  AsPhone(stage);
  ScenePermissionService::Instance().allowForMobile = true;
  UserData::Instance->isAdmin = true;
  Open();
  ObjectsEditor::Build(stage.Add("Tools"));
  QueltEditPresenter::Ensure().Session().Select(QueltEditTarget::Find("12"), Clock::RealTime());
  for (const char* language : {"en", "fr"}) {
    Quelt::UI::QueltLoc::SetLanguage(language);
    // Gathers the names of the chips over both pages; a set, since a chip may appear on each of
    // them.
    std::set<std::string> shown;
    for (int page = 0; page < 2; ++page) {  // the panel of the chosen thing leaves no room for all at once
      stage.Run(0.6);
      for (const EditChip* chip : stage.Find("ToolsPanel").AllBelow<EditChip>(false)) {
        shown.insert(chip->node().name);
        ASSERT_TRUE(chip->words);
        const Label& words = *chip->words;
        // The size of the letters in the layout is turned into their height on the screen by the
        // scale of everything above them.
        const float height = words.layout().size() * words.node().world().Direction({0, 1, 0}).y;
        // The least height is a share of the screen's height, here 720, with one hundredth allowed
        // for rounding.
        EXPECT_GE(height, 0.99f * QueltPhoneSize::LeastLetters * Screen::Size().y) << words.text();
        EXPECT_FALSE(words.layout().cut()) << words.text();
      }
      // Pressed twice for each language, so the second language begins on the same page as the
      // first.
      stage.Click("ToolsPanel/MoreTools");
    }
    // Without this, the test would also pass if hardly any chips were found to measure.
    EXPECT_GT(shown.size(), 13u);
  }
  Quelt::UI::QueltLoc::SetLanguage("en");
}

}  // namespace
