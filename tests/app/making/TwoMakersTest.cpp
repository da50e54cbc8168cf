// Two creators furnish the same space, each with a program of their own.
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/SceneSaver.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/nodes/ElementText.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"

namespace {

// Runs one maker in this process and the other in a program of its own, which obeys commands sent
// as text. The usual path is that both enter, each changes something, the test waits until the
// news has crossed, one side or both save, and what is stored is compared with what both did.
// Changes and saves of one side also move the count of unsaved changes on the other. The space is
// made before the other device, which needs its address and its scene.
struct TwoMakers : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  OtherDevice other{space.service.address(), space.scene};
  std::string There(const std::string& command) { return other.Ask(command, space); }
  // Asks again and again, so it fits questions such as read and changes, but not deeds, which
  // would be done anew with each try.
  bool Comes(const std::string& command, const std::string& answer) {
    return space.Until([&] { return There(command) == answer; }, 15);
  }
  // Answers gone for a missing element, as the other program does; an element that is there must
  // have a text below it.
  static std::string Words(const char* id) {
    RuntimeMadeObject* element = RuntimeMadeObject::WithId(id);
    return element ? element->node().Below<ElementText>()->label->text() : "gone";
  }
  static size_t Changes() { return QueltSceneChanges::Ensure().Count(); }
  void Meet() {
    ASSERT_TRUE(space.Enter());
    ASSERT_EQ(There("enter"), "there");
  }
};

// Whoever saves, saves what both did; then neither has anything left to save.
TEST_F(TwoMakers, OneSavesForBoth) {
  Meet();
  There("write 11 Hello");
  space.Move("12", {5, 1, 0});
  ASSERT_TRUE(space.Until([] { return Words("11") == "Hello" && Changes() == 2; }));
  // The save that follows is made by the other program, so the test waits until that one counts
  // both changes, its own words and the move from here.
  ASSERT_TRUE(Comes("changes", "2"));
  EXPECT_EQ(There("save"), "saved");
  EXPECT_TRUE(space.Until([] { return Changes() == 0; })) << Changes();
  EXPECT_TRUE(Comes("changes", "0"));
  const TP saved = space.Saved();
  EXPECT_EQ(saved.Textes[0].Text, "Hello");
  EXPECT_EQ(saved.Lumieres[0].PositionX, "5");
  EXPECT_TRUE(space.KeepAll()) << "there is nothing to ask, and nothing to save";
}

// What one of them changes in the moment after their own save is no older state that the other's save may put back.
TEST_F(TwoMakers, ASaveKeepsWhatTheOtherHasChangedSinceTheirs) {
  Meet();
  for (const std::string& last : {"one", "two"}) {
    SpaceVisit::Element("11").Tell("UpdateTextMessage", "before " + last);
    ASSERT_TRUE(Comes("read 11", "before " + last));
    // Saved here with the old words; the new ones follow and reach the other before it saves. Its
    // save must leave "one" stored, not the "before one" that was saved from here.
    ASSERT_TRUE(space.KeepAll());
    SpaceVisit::Element("11").Tell("UpdateTextMessage", last);
    ASSERT_TRUE(Comes("read 11", last));
    EXPECT_EQ(There("save"), "saved");
    EXPECT_EQ(There("read 11"), last);
    EXPECT_EQ(Words("11"), last);
    EXPECT_EQ(space.Saved().Textes[0].Text, last);
  }
}

TEST_F(TwoMakers, BothDeleteTheSame) {
  Meet();
  other.Tell("delete 13");
  space.Element("13").OnClickDelete();
  ASSERT_TRUE(space.Until([&] { return other.Answered() && !RuntimeMadeObject::WithId("13"); }));
  other.Answer();
  EXPECT_TRUE(Comes("read 13", "gone"));
  EXPECT_EQ(There("save"), "saved");
  EXPECT_TRUE(space.KeepAll());
  EXPECT_EQ(space.Saved().Documents.size(), 1u);
  EXPECT_TRUE(space.Until([] { return Changes() == 0; }));
}

// A deletes, B joins, A is killed, B saves.
TEST_F(TwoMakers, WhoComesLaterSavesWhatAKilledProgramDeleted) {
  ASSERT_EQ(There("enter"), "there");
  There("delete 13");
  There("write 11 Hello");
  ASSERT_TRUE(space.Enter());
  // The other has never saved, so its two changes can be stored only by this program, which has to
  // be in the room before the other goes.
  other.Kill();
  ASSERT_TRUE(space.Until([] { return Words("11") == "Hello" && Changes() == 2; })) << Changes();
  EXPECT_TRUE(space.KeepAll());
  const TP saved = space.Saved();
  EXPECT_EQ(saved.Documents.size(), 1u);
  EXPECT_EQ(saved.Textes[0].Text, "Hello");
}

// Undo takes back what one has placed, unless somebody else has worked on it since.
TEST_F(TwoMakers, UndoLeavesWhatTheOtherHasWorkedOn) {
  Meet();
  const auto place = [&](float x) {
    auto copying = SpaceVisit::Element("12").CloneObjectAt({x, 1, 4});
    EXPECT_TRUE(space.Until([&] { return copying.Done(); }) && copying.Result());
    const std::string& id = copying.Result()->Get<RuntimeMadeObject>()->objectApiID;
    // The copy is there before its id is. The reference lets the wait see the id arrive, and the
    // return copies it, since undo may remove the element.
    EXPECT_TRUE(space.Until([&] { return !id.empty(); }));
    space.Until([] { return false; }, 1);  // it is one thing to undo
    return std::string(id);
  };
  const std::string mine = place(3), ours = place(4);
  space.Move(ours, {5, 1, 0});
  ASSERT_TRUE(Comes("read " + ours, "there"));
  There("move " + ours + " 7");
  ASSERT_TRUE(space.Until([&] { return std::abs(SpaceVisit::Element(ours).node().position().x - 7) < 0.01f; }));
  // Three things to undo, the latest first: the move of ours, its placing, and the placing of
  // mine. Ours has been moved to 7 by the other since, so it stays; mine goes.
  for (int i = 0; i < 3; ++i) {
    QueltEditPresenter::Ensure().UndoOnce();
    space.Until([] { return false; }, 1);
  }
  EXPECT_TRUE(RuntimeMadeObject::WithId(ours));
  EXPECT_TRUE(space.Until([&] { return !RuntimeMadeObject::WithId(mine); }));
}

// The line to the room is down, but not the one over which she saves. What the other has saved meanwhile isn't on her
// screen yet, and stays saved.
TEST_F(TwoMakers, SavingWithoutTheRoomUndoesNothing) {
  Meet();
  const auto withoutRoom = [&](const std::function<bool()>& holds) {
    return space.Until([&] {
      RoomClient& client = Multiplayer::Client();
      // The program finds its way back to the room by itself, so the line is broken at every
      // check, and holds counts only while it is out of the room.
      if (client.state() != RoomClient::State::Idle) client.line()->Break();
      return !Multiplayer::InRoom() && holds();
    });
  };
  ASSERT_TRUE(withoutRoom([] { return true; }));
  for (const char* deed : {"move 12 6", "write 11 Hello", "delete 13", "save"}) other.Ask(deed);
  space.Move("11", {7, 1, 0});
  // Twice, because the second save starts from what the first has left, while the screen here
  // still shows the old state.
  for (int i = 0; i < 2; ++i) {
    Task<bool> saving = SceneSaver::Instance->SaveNow();
    ASSERT_TRUE(withoutRoom([&] { return saving.Done(); }));
    EXPECT_TRUE(saving.Result());
    EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
  }
  const auto isRight = [&] {
    const TP saved = space.Saved();
    // Element 11 is merged from both: its words come from the other, its position from here.
    return saved.Lumieres[0].PositionX == "6" && saved.Textes[0].Text == "Hello" && saved.Textes[0].PositionX == "7" &&
           saved.Documents.size() == 1;
  };
  EXPECT_TRUE(isRight());
  ASSERT_TRUE(space.Until([] { return Multiplayer::InRoom() && !RuntimeMadeObject::WithId("13"); }));
  EXPECT_TRUE(space.Until([] { return Words("11") == "Hello" && Changes() == 0; })) << Words("11") << Changes();
  EXPECT_TRUE(Comes("changes", "0"));
  EXPECT_TRUE(space.KeepAll());
  EXPECT_TRUE(isRight());
}

// Both press the button at once, while both go on.
TEST_F(TwoMakers, BothSaveAtOnce) {
  Meet();
  for (int round = 0; round < 3; ++round) {
    const std::string words = "Round " + std::to_string(round);
    There("write 11 " + words);
    space.Move("12", {static_cast<float>(round + 1), 1, 0});
    // Tell returns without waiting for the answer, so KeepAll runs while the other may still be
    // saving.
    other.Tell("save");
    EXPECT_TRUE(space.KeepAll());
    ASSERT_TRUE(space.Until([&] { return other.Answered(); }, 60));
    EXPECT_EQ(other.Answer(), "saved");
    EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
    const TP saved = space.Saved();
    EXPECT_EQ(saved.Textes[0].Text, words);
    EXPECT_EQ(saved.Lumieres[0].PositionX, std::to_string(round + 1));
    EXPECT_EQ(saved.Textes.size() + saved.Lumieres.size() + saved.Documents.size(), 4u) << "nothing is doubled";
    EXPECT_TRUE(space.Until([] { return Changes() == 0; })) << Changes();
    EXPECT_TRUE(Comes("changes", "0"));
  }
}

}  // namespace
