// What a creator changes in a space is there when anybody comes back.
#include "app/Start.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/making/saving/SceneSaver.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "app/settings/QueltSettingsPanel.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/physics/MovedInStep.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using Quelt::UI::QueltLoc, Quelt::UI::QueltPopup;

namespace {

// Changes a space as a creator would, saves it, and checks both what the service holds and what
// stands in the room afterwards. Most tests enter, make changes, wait until the list of unsaved
// changes has the expected length, save, and wait for the list to empty. Others write to the saved
// space directly, as if somebody had saved from another room, or make the service fail. Leaving,
// closing, autosave and the list itself are tried against the same rules: nothing is lost, doubled
// or overwritten unasked.
struct SavingTest : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  RuntimeMadeObject& Element(const char* id) { return OwnSpace::Element(id); }
  // Waits until the list has exactly this many entries, since changes reach it with a delay. When
  // it never does, the failure names each entry by id and the bits of what changed, which is
  // usually enough to see which change was missed or is too many.
  testing::AssertionResult Settles(size_t changes) {
    QueltSceneChanges& list = QueltSceneChanges::Ensure();
    if (space.Until([&] { return list.Count() == changes; }, 20)) return testing::AssertionSuccess();
    std::string said;
    for (const auto& entry : list.Entries()) said += " " + entry.Id + ":" + std::to_string(entry.What);
    return testing::AssertionFailure() << said;
  }
  // Reads the label in the room, not the record, so it shows whether a change has reached what
  // people see.
  std::string Words(const char* id) { return Element(id).node().Below<ElementText>()->label->text(); }
  // The authored position, not where the node happens to be. Rounding to hundredths lets tests
  // compare with ==: 8.998 counts as 9.
  float X(const char* id) { return std::round(QueltObjectRecord::AuthoredPose(Element(id)).Position.x * 100) / 100; }
  bool Says(const std::string& text) {
    // A lambda can't call itself by name, so it is handed to itself. An inactive node ends the
    // search for all that is below it: text that is hidden isn't said.
    auto look = [&](auto& look, Node& node) -> bool {
      auto* label = node.active() ? node.Get<Label>() : nullptr;
      return (label && label->text() == text) ||
             (node.active() && std::ranges::any_of(node.children(), [&](Node* child) { return look(look, *child); }));
    };
    return look(look, Scenes::Kept().top());
  }
};

TEST_F(SavingTest, EverythingIsAsItWasLeft) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(Settles(0));
  // Four changes come of this: 12 is moved, 11 is changed in three ways but counts once, 13 is
  // deleted and a copy of 12 is added.
  space.Move("12", {1, 2, 3});
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  Element("11").Tell("RPC_SetMeshRenderer", false);
  Element("11").SetPhotonName("The sign");
  Element("11").Play("UpdateTextColor", std::string("#0000FF"));  // play is never saved
  Element("13").OnClickDelete();
  auto copying = Element("12").CloneObjectAt({4, 1, 4});
  ASSERT_TRUE(space.Until([&] { return copying.Done(); }) && copying.Result());
  ASSERT_TRUE(Settles(4));
  // Kept as a string because the object goes with the room; only the id finds the copy again after
  // coming back.
  const std::string copy = copying.Result()->Get<RuntimeMadeObject>()->objectApiID;
  space.stage.Press(Key::LeftControl, Key::S);
  EXPECT_TRUE(Settles(0));
  EXPECT_EQ(RuntimeMadeObject::All->size(), 3u) << "nothing is placed again";

  ASSERT_TRUE(space.GoHome());
  // Without this the room could still be there with everything in it, and the test would say
  // nothing about what was saved.
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  EXPECT_EQ(RuntimeMadeObject::All->size(), 3u);
  EXPECT_FALSE(RuntimeMadeObject::WithId("13"));
  const auto lamp = QueltObjectRecord::AuthoredPose(Element("12"));
  EXPECT_LT(Distance(lamp.Position, {1, 2, 3}), 0.01f);
  // Only a position was given to the move, so the turn and the scale must come through the save
  // unchanged, for the lamp and for its copy.
  EXPECT_LT(Angle(lamp.Rotation, Quaternion::Euler({0, 30, 0})), 0.1f);
  EXPECT_NEAR(lamp.Scale.x, 1.5f, 0.001f);
  const auto second = QueltObjectRecord::AuthoredPose(Element(copy.c_str()));
  EXPECT_LT(Distance(second.Position, {4, 1, 4}), 0.01f);
  EXPECT_LT(Angle(second.Rotation, lamp.Rotation), 0.1f);
  EXPECT_NEAR(second.Scale.x, lamp.Scale.x, 0.001f);
  EXPECT_EQ(Element("11").node().Below<ElementText>()->label->text(), "Hello");
  EXPECT_FALSE(Element("11").isMeshVisible);
  EXPECT_EQ(Element("11").myName, "The sign");
  // The blue came through Play and must not be in the saved data, while the text, sent with Tell,
  // is.
  EXPECT_EQ(dynamic_cast<TPTexte&>(*Element("11").objectData).Couleur, "#FF0000");
  EXPECT_TRUE(Settles(0));
}

TEST_F(SavingTest, WhoeverSavesWhileWritingWritesOn) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(Settles(0));
  // Nothing is selected by hand here, so the inspector is told directly that 11 is the chosen one.
  Quelt::Creator::QueltInspectorTabs::chosen = [] { return RuntimeMadeObject::WithId("11"); };
  Element("11").SetElementBlob(R"({"info":{}})");
  space.stage.Run(0.5);
  Quelt::Creator::QueltInspectorTabs::Open("info");
  space.stage.Run(0.7);
  // A Ref and not a plain reference: if saving rebuilt the panel the field would be gone, and the
  // check further down would say so instead of reading a dead object.
  const Ref<TextField> title(space.stage.Shown("infoContainer").Below<TextField>(false));
  space.stage.Click(title->node());
  space.stage.Type("Mind the");
  space.stage.Press(Key::LeftControl, Key::S);
  // Checked at once, with the field still in focus: the shortcut has to take over unfinished text
  // before it saves.
  EXPECT_NE(Element("11").CurrentProps().find("Mind the"), std::string::npos);
  // A condition that is never true just lets the time pass. This gives saving the chance to
  // disturb the field before typing goes on.
  space.Until([] { return false; }, 1);
  EXPECT_TRUE(Settles(0)) << "what was written last isn't saved";
  space.stage.Type(" gap");
  ASSERT_TRUE(title);
  EXPECT_EQ(title->text(), "Mind the gap");
}

// Nobody was there for a while, but the room is still the same.
TEST_F(SavingTest, WhatWasMovedStaysThereInARoomThatIsKept) {
  ASSERT_TRUE(space.Enter());
  auto copying = Element("12").CloneObjectAt({4, 1, 4});
  ASSERT_TRUE(space.Until([&] { return copying.Done(); }) && copying.Result());
  space.Move("12", {1, 2, 3});
  // The copy and the moved lamp. The copy's id is read before leaving, as the object won't outlive
  // the room.
  ASSERT_TRUE(Settles(2));
  const std::string copy = copying.Result()->Get<RuntimeMadeObject>()->objectApiID;
  ASSERT_TRUE(space.KeepAll());
  space.Move(copy, {6, 1, 6});  // the last thing before leaving
  ASSERT_TRUE(space.GoHome());
  ASSERT_TRUE(space.Enter());
  // The one change is the copy moved after saving. The lamp was saved where it is, so finding it
  // in the kept room must not count as a change.
  EXPECT_TRUE(Settles(1)) << "nobody else has moved anything";
  const auto lamp = QueltObjectRecord::AuthoredPose(Element("12"));
  EXPECT_LT(Distance(lamp.Position, {1, 2, 3}), 0.01f);
  EXPECT_LT(Angle(lamp.Rotation, Quaternion::Euler({0, 30, 0})), 0.1f);
  EXPECT_NEAR(lamp.Scale.x, 1.5f, 0.001f);
  // The nodes are checked besides the authored poses, because the record could be right while the
  // thing stands somewhere else.
  EXPECT_LT(Distance(Element("12").node().position(), {1, 2, 3}), 0.01f);
  EXPECT_LT(Distance(Element(copy.c_str()).node().position(), {6, 1, 6}), 0.01f);
}

// A thing that travels is on its way when somebody else saves.
TEST_F(SavingTest, WhatPlayMovesOrHangsElsewhereIsSavedWhereItBelongs) {
  ASSERT_TRUE(space.Enter());
  const float before = X("11"), lamp = X("12");
  // Has to live until the last check: it is what marks the lamp as moved by play.
  MovedInStep moves(Element("12").node(), false);
  Element("11").Play("RPC_Set_Object_Parent", Element("12").node().Get<NetView>()->id());
  ASSERT_TRUE(space.Until([&] { return Element("11").HangsUnder(); }));
  // The node is now at 9, yet the authored place must stay as it was, both for the lamp and for
  // the sign that hangs under it. The list stays empty too.
  Element("12").node().SetPosition({9, 0, 0});
  space.Until([] { return false; }, 1);
  EXPECT_EQ(X("12"), lamp);
  EXPECT_EQ(X("11"), before);
  EXPECT_TRUE(Settles(0));
}

// One of each kind that the toolbox has.
TEST_F(SavingTest, WhateverIsPlacedComesBack) {
  // Plain values, copied out of each element, since the elements themselves are gone when the room
  // is left and the two states are compared.
  struct Thing {
    std::string name, kind;
    Vector3 place, size;
  };
  auto look = [] {
    std::map<std::string, Thing> all;
    for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
      // Marks of lights and places are as large as the viewer needs them.
      const bool isMark = element->mytype == "mylight" || element->node().Get<Quelt::Creator::QueltPoint>();
      const Bounds box = isMark ? Bounds() : EditBounds::TryMeasureWorld(element->node()).value_or(Bounds());
      all[element->objectApiID] = {element->myName, element->mytype, QueltObjectRecord::AuthoredPose(*element).Position,
                                   box.size()};
    }
    return all;
  };
  // The service needs its stock before entering, as the tiles placed below get their files from
  // there.
  space.service.Stock();
  ASSERT_TRUE(space.Enter());
  // A kind is the type of a tile together with which alternative its data holds, so two tiles of
  // one type with different data are both placed.
  std::set<std::pair<ToolBoxBTN::mytype, size_t>> kinds;
  size_t count = RuntimeMadeObject::All->size();
  // Goes through a copy of the list, because placing runs the whole program in between and the
  // list might change under the loop.
  for (const ToolBoxBTN& tile : std::vector<ToolBoxBTN>(ToolsGenerator::Instance->ObjectsInSpawnlist)) {
    // The insert comes last on purpose. A tile skipped for its name or feature then doesn't use up
    // its kind, and the next tile of that kind is still placed.
    if (tile.name == "Hills" || !tile.feature.empty() || !kinds.insert({tile.objtype, tile.data.index()}).second)
      continue;
    Task<Ref<RuntimeMadeObject>> made = TileSpawner::Place(tile);
    ASSERT_TRUE(space.Until([&] { return made.Done(); })) << tile.name;
    EXPECT_TRUE(made.Result()) << tile.name;
    ++count;
  }
  // Guards against a list so short that the rest would pass without having tried much.
  EXPECT_GE(kinds.size(), 7u);
  space.Until([] { return false; }, 2);  // they come from the service, and settle
  ASSERT_EQ(RuntimeMadeObject::All->size(), count);
  ASSERT_TRUE(space.KeepAll());
  ASSERT_TRUE(Settles(0));
  // Taken after saving and before leaving, so it describes the state that must come back.
  const std::map<std::string, Thing> before = look();
  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  space.Until([] { return false; }, 1);
  const std::map<std::string, Thing> after = look();
  EXPECT_EQ(after.size(), before.size());
  for (const auto& [id, was] : before) {
    SCOPED_TRACE(was.name + ", " + was.kind);
    ASSERT_TRUE(after.contains(id));
    const Thing& is = after.at(id);
    EXPECT_EQ(is.name, was.name);
    EXPECT_EQ(is.kind, was.kind);
    EXPECT_LT(Distance(is.place, was.place), 0.01f);
    // Along all axes together: the sign of a sound turns to the viewer.
    EXPECT_NEAR(is.size.Length(), was.size.Length(), 0.05f) << is.size.x << " " << was.size.x;
  }
  EXPECT_TRUE(Settles(0));
}

TEST_F(SavingTest, TheSurroundingsAreKeptWhereTheyWerePutAndGoForGood) {
  // The template has to be known before the space is entered, because the level below names it as
  // its surroundings.
  Templates::Add("TestPlace", [](Node& root) {
    root.Add<NetView>();
    ElementTemplates::MakeElement(root);
  });
  // Looked up anew each time: the surroundings are deleted and made again in this test, so a
  // pointer kept from before would be dead.
  auto place = [] {
    auto found = std::ranges::find_if(*RuntimeMadeObject::All, &RuntimeMadeObject::isSceneEnvironment);
    return found == RuntimeMadeObject::All->end() ? nullptr : *found;
  };
  TP level;
  level.environnementUnity.identifier = "TestPlace";
  level.environnementUnity.scaleX = level.environnementUnity.scaleY = level.environnementUnity.scaleZ = "1";
  space.Save(level);
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(place());
  ASSERT_TRUE(Settles(0));
  auto& target = *place()->node().Get<QueltEditTarget>();
  // Writing needs ownership first, and that arrives later. Moving before CanWrite is true could be
  // lost.
  target.Claim();
  ASSERT_TRUE(space.Until([&] { return target.CanWrite(); }));
  target.MoveTo({{5, 0, 0}, {}, One});
  ASSERT_TRUE(Settles(1));
  ASSERT_TRUE(space.KeepAll());
  EXPECT_TRUE(Settles(0));
  EXPECT_EQ(space.Saved().environnementUnity.positionX, "5");
  place()->OnClickDelete();
  ASSERT_TRUE(Settles(1));
  // Nobody waits for the task itself; the two waits below see its effect, first the thing and then
  // the empty list.
  QueltSceneChanges::Revert(QueltSceneChanges::Ensure().Entries()).Forget();
  ASSERT_TRUE(space.Until([&] { return place() != nullptr; }));
  ASSERT_TRUE(Settles(0));
  // Back at 5, the place that was saved last, and not at the one it had when the space was first
  // entered.
  EXPECT_EQ(place()->node().position().x, 5);
  place()->OnClickDelete();
  ASSERT_TRUE(Settles(1));
  ASSERT_TRUE(space.KeepAll());
  EXPECT_TRUE(Settles(0));
  // After the deletion is saved, the space names no surroundings at all, so they can't return with
  // the next visit.
  EXPECT_FALSE(space.Saved().environnementUnity.identifier);
}

// ---- others who save

TEST_F(SavingTest, WhatOthersSavedFromAnotherRoomIsTakenOver) {
  ASSERT_TRUE(space.Enter());
  // Changing a copy of what is saved and storing it again stands for somebody saving from a room
  // of their own. This room isn't told.
  TP theirs = space.Saved();
  theirs.Lumieres[0].PositionX = "9";
  theirs.Textes[0].PositionX = "8";
  // The second text is a copy with another randomNumber, which is the id it gets here: 77.
  theirs.Textes.push_back(theirs.Textes[0]);
  theirs.Textes[1].randomNumber = "77";
  space.Save(theirs);
  // Taken from the saved space, not from the room. The element still stands here until the save
  // brings the news.
  space.Delete("13");
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  // Only the change made here counts. The others' move, addition and deletion are not in the list.
  ASSERT_TRUE(Settles(1));
  ASSERT_TRUE(space.KeepAll());

  EXPECT_TRUE(space.Until([&] {
    return RuntimeMadeObject::WithId("77") && !RuntimeMadeObject::WithId("13") && X("12") == 9 && X("11") == 8;
  }));
  EXPECT_TRUE(Settles(0));
  const TP saved = space.Saved();
  EXPECT_EQ(saved.Textes.size(), 2u);
  // Both changed the same text, but not the same part of it: the words are from here and the
  // position from there. Neither may overwrite the other.
  EXPECT_EQ(saved.Textes[0].Text, "Hello");
  EXPECT_EQ(saved.Textes[0].PositionX, "8");
  EXPECT_EQ(saved.Lumieres[0].PositionX, "9");
}

// Without leaving: what isn't saved goes, and what others have saved comes.
TEST_F(SavingTest, TheSavedSpaceIsLoadedAgain) {
  ASSERT_TRUE(space.Enter());
  TP theirs = space.Saved();
  theirs.Lumieres[0].PositionX = "9";
  theirs.Textes.push_back(theirs.Textes[0]);
  theirs.Textes[1].randomNumber = "77";
  space.Save(theirs);
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  Element("12").CloneObjectAt({4, 1, 4}).Forget();
  Element("13").OnClickDelete();
  // The new text, the copy and the deletion. The save of the others adds nothing to the count.
  ASSERT_TRUE(Settles(3));
  Task<bool> loading = SceneSaver::Instance->LoadSaved();
  ASSERT_TRUE(space.Until([&] { return loading.Done(); }) && loading.Result());
  EXPECT_TRUE(space.Until([&] {
    return RuntimeMadeObject::WithId("77") && RuntimeMadeObject::WithId("13") && X("12") == 9 &&
           Words("11") == "Welcome";
  }));
  EXPECT_TRUE(Settles(0));
  // The three from the beginning and the 77 of the others. The copy made here was never saved, so
  // it is gone.
  EXPECT_EQ(RuntimeMadeObject::All->size(), 4u);
}

TEST_F(SavingTest, WhereBothChangedTheSameThePersonChooses) {
  ASSERT_TRUE(space.Enter());
  // Each round runs the same conflict to the other answer: confirming keeps our words, cancelling
  // takes theirs.
  for (const char* keeps : {"ConfirmButton", "CancelButton"}) {
    SCOPED_TRACE(keeps);
    const bool ours = keeps == std::string("ConfirmButton");
    TP theirs = space.Saved();
    // The name of the button makes the words differ from round to round, so the second round is a
    // real conflict again and not what was settled in the first.
    theirs.Textes[0].Text = std::string("Theirs") + keeps;
    space.Save(theirs);
    Element("11").Tell("UpdateTextMessage", std::string("Ours ") + keeps);
    ASSERT_TRUE(Settles(1));
    // The automatic save may finish, but it has to leave the disputed text as the others saved it
    // and put the question off.
    Task<bool> automatic = SceneSaver::Instance->SaveNow(true);
    ASSERT_TRUE(space.Until([&] { return automatic.Done(); }));
    EXPECT_FALSE(QueltPopup::IsOpen()) << "nobody is asked in the middle of their work";
    EXPECT_EQ(space.Saved().Textes[0].Text, theirs.Textes[0].Text);

    Task<bool> saving = SceneSaver::Instance->SaveNow();
    ASSERT_TRUE(space.Until([] { return QueltPopup::IsOpen(); }));
    space.stage.Run(0.5);
    space.stage.Click(std::string("QueltPopup/Blocker/Panel/Buttons/") + keeps);
    ASSERT_TRUE(space.Until([&] { return saving.Done(); }));
    const std::string kept = ours ? "Ours " + std::string(keeps) : *theirs.Textes[0].Text;
    EXPECT_EQ(space.Saved().Textes[0].Text, kept);
    // Checked for both answers: when theirs wins, it has to appear in the room as well, or the
    // next save would bring the conflict back.
    EXPECT_TRUE(space.Until([&] { return Words("11") == kept; }));
    EXPECT_TRUE(Settles(0));
  }
}

TEST_F(SavingTest, WhatWasRemovedHereAndChangedElsewhereGoesOnlyAfterAQuestion) {
  ASSERT_TRUE(space.Enter());
  Element("13").OnClickDelete();
  ASSERT_TRUE(Settles(1));
  TP theirs = space.Saved();
  theirs.Documents[0].PositionX = "7";
  space.Save(theirs);
  Task<bool> automatic = SceneSaver::Instance->SaveNow(true);
  ASSERT_TRUE(space.Until([&] { return automatic.Done(); }));
  // The removed one is still among the two saved documents, as the automatic save can't ask and
  // must not delete what somebody has just changed.
  EXPECT_EQ(space.Saved().Documents.size(), 2u);
  // Cancelling comes first because it brings the thing back and the round can be set up again;
  // confirming removes it for good and ends the loop.
  for (const char* answer : {"CancelButton", "ConfirmButton"}) {
    Task<bool> saving = SceneSaver::Instance->SaveNow();
    ASSERT_TRUE(space.Until([] { return QueltPopup::IsOpen(); })) << answer;
    space.stage.Run(0.5);
    space.stage.Click(std::string("QueltPopup/Blocker/Panel/Buttons/") + answer);
    ASSERT_TRUE(space.Until([&] { return saving.Done(); }));
    if (answer == std::string("ConfirmButton")) break;
    // With the deletion refused, the thing returns where the others have put it, at 7, and not
    // where it stood when it was deleted here.
    ASSERT_TRUE(space.Until([&] { return RuntimeMadeObject::WithId("13") && X("13") == 7; }));
    EXPECT_TRUE(Settles(0));
    Element("13").OnClickDelete();
    ASSERT_TRUE(Settles(1));
    // A new position makes the others' version newer than what this room has just taken over.
    // Otherwise there would be nothing to ask about in the second round.
    theirs.Documents[0].PositionX = "8";
    space.Save(theirs);
  }
  EXPECT_EQ(space.Saved().Documents.size(), 1u);
  EXPECT_TRUE(Settles(0));
}

// Whoever comes into a room that others have left knows what they changed there, and what not.
TEST_F(SavingTest, WhoComesLaterSavesWhatOthersLeft) {
  ASSERT_TRUE(space.Enter());
  Element("13").OnClickDelete();
  Element("12").Tell("RPC_SetMeshRenderer", false);
  // Both are left unsaved on purpose. The room stays alive and carries them over to the next
  // visit.
  ASSERT_TRUE(Settles(2));
  ASSERT_TRUE(space.GoHome());
  TP theirs = space.Saved();
  theirs.Textes[0].Text = "Newer";
  space.Save(theirs);
  ASSERT_TRUE(space.Enter());
  ASSERT_FALSE(RuntimeMadeObject::WithId("13")) << "the room is still there";
  // Longer than autosave needs, so an unwanted save would have happened by now.
  space.stage.Run(SceneSaver::AutoSaveSeconds + 5);
  EXPECT_EQ(space.Saved().Textes[0].Text, "Newer");
  EXPECT_TRUE(space.Saved().Lumieres[0].isMeshVisible) << "nobody's work is saved by those who only came to look";
  // Saving by hand is different: now the deletion and the hidden lamp left in the room are saved,
  // along with the text that changed outside in the meantime.
  ASSERT_TRUE(space.KeepAll());
  EXPECT_TRUE(space.Until([&] { return Words("11") == "Newer"; }));
  const TP saved = space.Saved();
  EXPECT_EQ(saved.Documents.size(), 1u) << "but for the one that stands nowhere";
  EXPECT_FALSE(saved.Lumieres[0].isMeshVisible);
  EXPECT_EQ(saved.Textes[0].Text, "Newer");
}

TEST_F(SavingTest, WhatSomebodyElseInTheRoomSavedIsNoChangeHere) {
  ASSERT_TRUE(space.Enter());
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  ASSERT_TRUE(Settles(1));
  TP theirs = space.Saved();
  theirs.Textes[0].Text = "Hello";
  space.Save(theirs);
  // This is what a save by somebody else in the same room looks like from here: the mark for 11 is
  // removed and the sign of a save is set. The words saved above are the same as those in the
  // room, so nothing is left to save.
  Multiplayer::Client().SetRoomProperties({{"quelt.before.11", nullptr}, {"quelt.saved", "by another"}});
  EXPECT_TRUE(Settles(0));
  // What was typed in that moment is still to be saved.
  Element("11").Tell("UpdateTextMessage", std::string("Hello again"));
  ASSERT_TRUE(Settles(1));
  ASSERT_TRUE(space.KeepAll());
  EXPECT_EQ(space.Saved().Textes[0].Text, "Hello again");
}

// ---- by itself

TEST_F(SavingTest, ItSavesByItselfButNotInTheMiddleOfADrag) {
  ASSERT_TRUE(space.Enter());
  const SceneSaver& saver = *SceneSaver::Instance;
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  auto& session = QueltEditPresenter::Ensure().Session();
  session.Select(QueltEditTarget::Find("12"), Clock::RealTime());
  ASSERT_TRUE(space.Until([] { return QueltEditTarget::Find("12")->CanWrite(); }));
  // Stops two seconds before the save is due. The key then stays down for five, so the due time
  // falls into the move.
  space.stage.Run(SceneSaver::AutoSaveSeconds - 2);
  space.stage.Hold(Key::Pad6);  // moves it as long as it is held
  space.stage.Run(5);
  EXPECT_TRUE(QueltEditPresenter::Ensure().IsHolding());
  EXPECT_FALSE(saver.isSaving());
  // The text was ready to be saved all the time; only the move holds it back.
  EXPECT_EQ(space.Saved().Textes[0].Text, "Welcome");
  space.stage.Hold(Key::Pad6, false);
  // As soon as the key is up the save that is overdue begins, without another full wait.
  ASSERT_TRUE(space.Until([&] { return saver.isSaving(); }, 5));
  // Whoever leaves now waits until it is done.
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  EXPECT_TRUE(Says(QueltLoc::Get("hud.leaveAfterSave")));
  ASSERT_TRUE(space.Until([] { return Scenes::Active().name == "HomeScene"; }));
  EXPECT_EQ(space.Saved().Textes[0].Text, "Hello");
}

TEST_F(SavingTest, WhoWantsToSaveByHandIsLeftAloneInEachSpace) {
  ASSERT_TRUE(space.Enter());
  SceneSaver::Instance->OnSetAutoSave(false);
  // The choice is made before leaving and tested after coming back, so it has to be kept for this
  // space and not just in the saver of the first visit.
  ASSERT_TRUE(space.GoHome() && space.Enter());
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  space.stage.Run(SceneSaver::AutoSaveSeconds + 5);
  EXPECT_EQ(space.Saved().Textes[0].Text, "Welcome");
  // Turning off autosave must not touch saving by hand, which still has the change to save.
  ASSERT_TRUE(space.KeepAll());
  EXPECT_EQ(space.Saved().Textes[0].Text, "Hello");
}

TEST_F(SavingTest, WhoClosesTheProgramIsAskedToSaveFirst) {
  ASSERT_TRUE(space.Enter());
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  ASSERT_TRUE(Settles(1));
  Application& program = Application::Now();
  program.AskToClose();
  ASSERT_TRUE(space.Until([] { return QueltPopup::IsOpen(); }, 5));
  EXPECT_FALSE(program.quitting);
  space.stage.Run(0.5);
  // Escape answers neither yes nor no: the question goes, the program stays open and the change
  // stays unsaved, ready for the next round.
  space.stage.Press(Key::Escape);
  space.stage.Run(0.5);
  EXPECT_FALSE(QueltPopup::IsOpen() || program.quitting) << "Escape stays in the room";

  // The first round meets a broken service, and the end of each round mends it for the next. The
  // program may quit only in the second.
  space.service.When("/scenes/saveObjects", MoodyService::Broken);
  for (const bool works : {false, true}) {
    program.AskToClose();
    ASSERT_TRUE(space.Until([] { return QueltPopup::IsOpen(); }, 5));
    space.stage.Run(0.5);
    space.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
    // The result isn't used, because in the first round the wait is expected to run out; the check
    // below judges both.
    space.Until([&] { return program.quitting; }, 10);
    EXPECT_EQ(program.quitting, works) << "nobody loses what can't be saved";
    space.service.When("/scenes/saveObjects", MoodyService::Well);
  }
  EXPECT_EQ(space.Saved().Textes[0].Text, "Hello");
  // The flag belongs to the application, not to this test, so it is put back before the space is
  // taken down.
  program.quitting = false;
}

// ---- what goes wrong

TEST_F(SavingTest, ALineThatBreaksInTheMiddleLosesAndDoublesNothing) {
  // Enough changes that a save takes several requests. With only a few, there would be no middle
  // in which the line could break.
  constexpr size_t Many = 200;
  TP level = ElementsTest::Level();
  for (size_t i = 0; i < Many; ++i) {
    level.Textes.push_back(level.Textes[0]);
    // Each copy gets an id of its own, from 10000000 to 10000199; with the same id they wouldn't
    // count as separate things.
    level.Textes.back().randomNumber = std::to_string(10000000 + i);
  }
  space.Save(level);
  ASSERT_TRUE(space.Enter());
  for (size_t i = 0; i < Many; ++i)
    Element(std::to_string(10000000 + i).c_str()).Tell("UpdateTextMessage", std::string("Changed"));
  ASSERT_TRUE(Settles(Many));
  const int before = space.service.Asked("/scenes/saveObjects");
  Task<bool> saving = SceneSaver::Instance->SaveNow();
  // The third request is out when the service goes away, so some parts have arrived and others
  // have not.
  ASSERT_TRUE(space.Until([&] { return space.service.Asked("/scenes/saveObjects") >= before + 3; }));
  space.service.Leave();
  ASSERT_TRUE(space.Until([&] { return saving.Done(); }));
  EXPECT_FALSE(saving.Result());
  space.stage.Run(1);
  const size_t left = QueltSceneChanges::Ensure().Count();
  // Partly saved means partly: what arrived has left the list, and what didn't is still in it. 0
  // or 200 here would mean that the break missed the middle.
  EXPECT_TRUE(left > 0 && left < Many) << left;
  space.service.Return();
  ASSERT_TRUE(space.Until([] { return Multiplayer::InRoom(); }));
  ASSERT_TRUE(space.KeepAll());
  EXPECT_TRUE(Settles(0));
  const TP saved = space.Saved();
  // The 200 and the one they were copied from. More would mean that parts were sent twice and
  // added again, fewer that some were lost.
  EXPECT_EQ(saved.Textes.size(), Many + 1);
  EXPECT_EQ(std::ranges::count(saved.Textes, std::string("Changed"), &TPTexte::Text), static_cast<long>(Many));
}

// Work goes on while the service takes its time.
TEST_F(SavingTest, WhatChangesWhileItIsSavedIsSavedNext) {
  ASSERT_TRUE(space.Enter());
  Element("11").Tell("UpdateTextMessage", std::string("First"));
  ASSERT_TRUE(Settles(1));
  // A silent service keeps the save open, which gives the second change time to arrive while the
  // first is on its way.
  space.service.When("/scenes/saveObjects", MoodyService::Silent);
  Task<bool> saving = SceneSaver::Instance->SaveNow();
  const int before = space.service.Asked("/scenes/saveObjects");
  ASSERT_TRUE(space.Until([&] { return space.service.Asked("/scenes/saveObjects") > before; }));
  Element("11").Tell("UpdateTextMessage", std::string("Second"));
  space.Until([] { return false; }, 8);
  space.service.When("/scenes/saveObjects", MoodyService::Well);
  ASSERT_TRUE(space.Until([&] { return saving.Done(); }) && saving.Result());
  // The save carries the state it began with. The later words must neither slip into it nor be
  // marked as saved by it, so one change is left.
  EXPECT_EQ(space.Saved().Textes[0].Text, "First");
  EXPECT_TRUE(Settles(1));
  EXPECT_TRUE(space.KeepAll());
  EXPECT_EQ(space.Saved().Textes[0].Text, "Second");
  EXPECT_EQ(Words("11"), "Second");
}

TEST_F(SavingTest, WhoSavesAgainAndAgainIsNeverAskedWhoseOwnChangeCounts) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(Settles(0));
  for (int i = 1; i <= 12; ++i) {
    SCOPED_TRACE(i);
    // Long words that differ in their last digits, so every round is a new change with a lot to
    // send.
    Element("11").Tell("UpdateTextMessage", std::string(20000, 'a') + std::to_string(i));
    Task<bool> saving = SceneSaver::Instance->SaveLatest();
    // No button is pressed anywhere in this test. If a question came up, the save would wait for
    // an answer and the time would run out.
    ASSERT_TRUE(space.Until([&] { return saving.Done(); }, 20));
    EXPECT_TRUE(saving.Result());
  }
}

TEST_F(SavingTest, PeopleReadWhyItIsNotSaved) {
  ASSERT_TRUE(space.Enter());
  for (const auto& [mood, why] : std::initializer_list<std::pair<MoodyService::Mood, const char*>>{
           {MoodyService::Broken, "tools.saveWhy.partial"}, {MoodyService::Page, "tools.saveWhy.partial"}}) {
    // The number of the mood makes the words new in each round, or the second one would have no
    // change to save.
    Element("11").Tell("UpdateTextMessage", "Words " + std::to_string(mood));
    ASSERT_TRUE(Settles(1));
    space.service.When("/scenes/saveObjects", mood);
    EXPECT_FALSE(space.KeepAll());
    EXPECT_TRUE(Says(QueltLoc::Get("tools.saveFailed", {QueltLoc::Get(why, {0, 1})}))) << why;
    // A failed save leaves the change in the list, so the same change can be saved as soon as the
    // service is well again.
    EXPECT_TRUE(Settles(1)) << "nothing is lost";
    space.service.When("/scenes/saveObjects", MoodyService::Well);
    EXPECT_TRUE(space.KeepAll());
  }
  // A line that drops twice is tried again, and what arrived all the same isn't doubled.
  Element("11").CloneObjectAt({5, 0, 5}).Forget();
  ASSERT_TRUE(Settles(1));
  space.service.When("/scenes/saveObjects", MoodyService::Dropped, 2);
  EXPECT_TRUE(space.KeepAll());
  // The text and its copy. Three would mean that a request had arrived before the line dropped and
  // was added again on the next try.
  EXPECT_EQ(space.Saved().Textes.size(), 2u);
}

// ---- the list

TEST_F(SavingTest, TheListShowsWhatIsUnsavedAndTakesItBack) {
  ASSERT_TRUE(space.Enter());
  auto& list = QueltSceneChanges::Ensure();
  space.Move("12", {1, 2, 3});
  Element("13").OnClickDelete();
  Element("11").CloneObjectAt({4, 1, 4}).Forget();
  ASSERT_TRUE(Settles(3));
  using Kind = QueltSceneChanges::Kind;
  // The list has its own order, not that of the work: the copy was made last but stands first,
  // then the changed lamp, then the deleted thing.
  EXPECT_EQ(list.Entries()[0].Kind, Kind::Added);
  EXPECT_EQ(list.Entries()[1].What, QueltObjectRecord::PoseOnly);
  // The thing is no longer in the room, but its entry still knows what it was called.
  EXPECT_EQ(list.Entries()[2].Name, "Hills");
  space.stage.Run(0.5);
  space.stage.Click("ToolsPanel/SceneState");
  space.stage.Run(0.5);
  EXPECT_TRUE(QueltSceneChangesPanel::IsOpen() && Says(QueltLoc::Get("scene.changes.many", {3})));
  space.stage.Click("ShowInScene");
  EXPECT_TRUE(space.stage.Has("RemovedPin"));
  // The pin belongs to the open list. The first press closes the list and takes the pin away, the
  // second brings both back.
  for (const bool open : {false, true}) {
    space.stage.Click("ToolsPanel/SceneState");
    space.stage.Run(0.5);
    EXPECT_EQ(space.stage.Has("RemovedPin"), open);
  }
  space.stage.Click("Revert");
  space.stage.Run(0.5);
  space.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_TRUE(Settles(0));
  EXPECT_TRUE(RuntimeMadeObject::WithId("13"));
  EXPECT_FALSE(space.stage.Has("RemovedPin"));
  // Taking back touched three things, yet a single undo brings all three changes back into the
  // list.
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(Settles(3)) << "taking back can be undone, as one step";
}

TEST(SceneChangesTest, EachChangeIsNamed) {
  Stage stage(StartQuelt);
  using Panel = QueltSceneChangesPanel;
  using Record = QueltObjectRecord;
  QueltSceneChanges::Entry entry{.Kind = QueltSceneChanges::Kind::Changed};
  entry.What = Record::Moved | Record::Settings;
  // The keys stand in for the bare word of settings: one with a name in the texts is shown by that
  // name, as Scene fog, and one without is shown as it is.
  entry.Keys = {"look", "block.sceneFog"};
  EXPECT_EQ(Panel::Detail(entry), "Moved, look, Scene fog");
  entry.What = Record::Solid | Record::Settings;
  // The key says the same as the Solid bit, so it is left out and one phrase remains.
  entry.Keys = {"collider"};
  EXPECT_EQ(Panel::Detail(entry), "Solid or not") << "nothing is said twice";
  EXPECT_EQ(QueltSceneChanges::Tidy("Chair (Clone) "), "Chair");
  // Long names are cut, here from 50 letters to 40, so that an entry stays short.
  EXPECT_EQ(QueltSceneChanges::Tidy(std::string(50, 'a')).size(), 40u);
}

TEST_F(SavingTest, ATourThatLeadsAwayAsksWhetherToSave) {
  constexpr const char* Yes = "QueltPopup/Blocker/Panel/Buttons/ConfirmButton";
  ASSERT_TRUE(space.Enter());
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  ASSERT_TRUE(Settles(1));
  Quelt::UI::QueltSettingsPanel::Open();
  space.stage.Run(0.5);
  space.stage.Click("Tours/HomeTour/Start");
  space.stage.Run(0.5);
  EXPECT_TRUE(Says(QueltLoc::Get("hud.leaveTitle")));
  space.stage.Click(Yes);
  // Both questions use the same button path. Waiting for the words of the second makes sure that
  // the next click doesn't hit the first one again.
  ASSERT_TRUE(space.Until([&] { return Says(QueltLoc::Get("scene.leave.one")); }));
  space.stage.Run(0.5);
  space.stage.Click(Yes);
  EXPECT_TRUE(space.Until([] { return Scenes::Active().name == "HomeScene"; }));
  EXPECT_EQ(space.Saved().Textes[0].Text, "Hello");
}

TEST_F(SavingTest, WhoLeavesIsAskedWhetherToSave) {
  ASSERT_TRUE(space.Enter());
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  ASSERT_TRUE(Settles(1));
  space.stage.Click("UpperMenu/Home");
  EXPECT_TRUE(space.Until([&] { return Says(QueltLoc::Get("scene.leave.one")); }));
  space.stage.Run(0.5);
  space.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  // Here saving is asked first and leaving second, the other way round than with a tour. The words
  // are already saved when the second question appears.
  ASSERT_TRUE(space.Until([&] { return Says(QueltLoc::Get("scene.leaveRoom.title")); }));
  EXPECT_EQ(space.Saved().Textes[0].Text, "Hello");
  space.stage.Run(0.5);
  space.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_TRUE(space.Until([] { return Scenes::Active().name == "HomeScene"; }));
}

TEST_F(SavingTest, WhoIsDoneWithEditingHasSaved) {
  ASSERT_TRUE(space.Enter());
  auto& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  ASSERT_TRUE(Settles(1));
  // Putting the pencil away is what saves here. The test never calls the saver, and the wait is
  // shorter than a save that had to be asked for by hand.
  session.SetEditing(false);
  EXPECT_TRUE(space.Until([&] { return space.Saved().Textes[0].Text == "Hello"; }, 10));
  EXPECT_FALSE(space.stage.Has("Toast")) << "nobody's play is interrupted for it";
}

TEST_F(SavingTest, WhoSavesByHandSeesOnThePencilThatSomethingIsNotSaved) {
  ASSERT_TRUE(space.Enter());
  // Has to come first: with autosave on, ending the edit would save the change and there would be
  // nothing to mark.
  SceneSaver::Instance->OnSetAutoSave(false);
  auto& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  ASSERT_TRUE(space.Until([&] { return Words("11") == "Hello"; }));
  // The dot may not exist yet, so Has is asked first and Find runs only when there is something to
  // find.
  const auto isMarked = [&] { return space.stage.Has("Edit/Dot") && space.stage.Find("Edit/Dot").shown(); };
  EXPECT_FALSE(isMarked()) << "the bar of tools says it";
  session.SetEditing(false);
  EXPECT_TRUE(space.Until(isMarked, 5));
  EXPECT_FALSE(space.stage.Has("Toast")) << "nobody's play is interrupted for it";
  QueltSceneChangesPanel::SaveShortcut();
  EXPECT_TRUE(space.Until([&] { return !isMarked(); }, 20));
  EXPECT_EQ(space.Saved().Textes[0].Text, "Hello");
}

TEST_F(SavingTest, WhoDoesNotWantToSaveIsNotAskedAgainAtHome) {
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  Element("13").OnClickDelete();
  ASSERT_TRUE(Settles(1));
  Task<bool> mayGo = UnsavedWork::MayGo();
  ASSERT_TRUE(space.Until([] { return QueltPopup::IsOpen(); }));
  space.stage.Run(0.5);
  // Cancelling here means going without saving. The answer still lets the person go, and it has to
  // be remembered on the way home.
  space.stage.Click("QueltPopup/Blocker/Panel/Buttons/CancelButton");
  ASSERT_TRUE(space.Until([&] { return mayGo.Done(); }) && mayGo.Result());
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  // The wait is meant to run out: for five seconds no second question may appear, and by then the
  // home scene has to be there.
  EXPECT_FALSE(space.Until([&] { return Says(QueltLoc::Get("scene.leave.one")); }, 5));
  EXPECT_EQ(Scenes::Active().name, "HomeScene");
}

}  // namespace
