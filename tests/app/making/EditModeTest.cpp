// A creator changes a space while others are in it.
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/network/Multiplayer.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ElementText.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Editing;

namespace {

// Two people in one room: the creator's lamp, and a second view of the same lamp on lena's client.
// What arrives at hers is kept in seen, so a test can tell what was really sent from what only
// changed here.
struct EditModeTest : ElementsTest {
  Guest* lena = nullptr;
  Own<RoomView> hers;  // the lamp, as lena has it
  Vector3 seen;        // where she sees it
  QueltEditTarget* lamp = nullptr;

  // Has to run first in each test of this fixture, as lamp, lena and hers are empty until then.
  void Begin() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    lamp = QueltEditTarget::Find("12");
    ASSERT_TRUE(lamp);
    lena = &Come("lena");
    hers = Make<RoomView>(*lena->client);
    hers->SetTaking(RoomView::Taking::RoomAnswers);
    hers->Reading.Listen(lena, [this](StreamReader& values, const SentBy&) {
      // The first byte says what follows. Only with its lowest bit set does a position come next;
      // otherwise seen keeps the last one heard.
      if (values.Next<uint8_t>() & 1) seen = values.Next<Vector3>();
    });
    // Both views share one network id, which makes them the same object to the room. It is given
    // last, when the listener is already in place.
    hers->SetId(lamp->node().Get<NetView>()->id());
    session().SetEditing(true);
    // Moved directly and not through the history, so this is where the first undo ends: x is 0,
    // and the distances below count from there.
    lamp->MoveTo({{0, 0, 5}, {}, One});
    session().Select(lamp, Clock::RealTime());
    stage.Run(0.1);
  }
  QueltEditPresenter& mode() { return QueltEditPresenter::Ensure(); }
  EditSession& session() { return mode().Session(); }
  // On the arm that points to the right, so many metres along it.
  Vector2 Arm(float metres) {
    // Worked out from where the lamp is now, so a point asked for after a move lies elsewhere on
    // the screen.
    const Vector3 at = QueltViewer::Camera()->ToScreen(lamp->node().position() + Right * metres);
    return {at.x, at.y};
  }
  // Until things are as the room has told them, not as they were only wished here.
  void HearRoom() {
    // A condition that never holds makes Until wait its whole time.
    Until([] { return false; }, 0.2);
    stage.Run(1.2);
  }
  bool ToastSaid(const char* key) {
    // Before the first toast there may be nothing to search, which counts as not said.
    if (!stage.Has("QueltToasts")) return false;
    // The labels hold the translated text, so the key is looked up before comparing.
    return std::ranges::any_of(stage.Find("QueltToasts").AllBelow<Label>(false),
                               [&](const Label* label) { return label->text() == Quelt::UI::QueltLoc::Get(key); });
  }
  bool SheSees(float x) {
    return Until([&] { return std::abs(seen.x - x) < 0.01f; }, 5);
  }
};

TEST_F(EditModeTest, WhatIsDraggedIsSeenUndoneAndHandedOver) {
  Begin();
  // Both points are taken before the drag, while the lamp stands still. They lie one metre apart
  // along the arm, hence the 1 expected for x afterwards.
  const Vector2 from = Arm(0.5f), to = Arm(1.5f);
  stage.MoveMouse(from);
  stage.HoldMouse(true);
  stage.MoveMouse(Lerp(from, to, 0.5f));
  // The line drops while it is in the creator's hands.
  Multiplayer::Client().line()->Break();
  // The break has to be noticed first. Otherwise the next wait for the room could be met by the
  // old connection.
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  stage.MoveMouse(to);
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  stage.HoldMouse(false);
  stage.Frame();
  EXPECT_NEAR(lamp->node().position().x, 1, 0.02f);
  EXPECT_TRUE(SheSees(lamp->node().position().x)) << seen.x;
  // One step takes back the whole drag, from 1 to 0, although it came in two moves with a lost
  // line between them.
  mode().UndoOnce();
  EXPECT_TRUE(SheSees(0)) << seen.x;

  // Somebody else takes it: it is no longer selected here, and undone as soon as it is ours again.
  hers->AskForIt();
  ASSERT_TRUE(Until([&] { return !lamp->HasAuthority() && !session().Selection(); }));
  // The lamp is lena's now, so this first redo can only ask for it. The second one, once it is
  // ours, puts it back to 1.
  mode().RedoOnce();
  ASSERT_TRUE(Until([&] { return lamp->HasAuthority(); }));
  mode().RedoOnce();
  EXPECT_TRUE(SheSees(1)) << seen.x;
}

TEST_F(EditModeTest, WhatSomebodyHoldsIsNotDeleted) {
  Begin();
  hers->AskForIt();
  ASSERT_TRUE(Until([&] { return !lamp->HasAuthority(); }));
  hers->Hold(true);
  // Gives the hold time to get through the room before the deletion is tried.
  Until([] { return false; }, 0.2);
  RuntimeMadeObject& element = lamp->element();
  EditActions::Delete({Ref<RuntimeMadeObject>(element)});
  // The mark is set at once, before the room has answered, and is taken back when the room
  // refuses.
  EXPECT_TRUE(element.beingDeleted);
  ASSERT_TRUE(Until([&] { return !element.beingDeleted; }, 5));
  EXPECT_TRUE(Until([&] { return ToastSaid("edit.authority.not_yours"); }, 2));
  hers->Hold(false);
  Until([] { return false; }, 0.2);
  EditActions::Delete({Ref<RuntimeMadeObject>(element)});
  EXPECT_TRUE(Until([&] { return ToastSaid("feedback.deleted"); }, 5));
  EXPECT_FALSE(QueltEditTarget::Find("12"));
}

TEST_F(EditModeTest, ChangesReachTheRoomAndCanBeUndone) {
  Begin();
  EditObjectState before = lamp->State();
  // Gravity and kinematic are set to the opposite of what comes next, so that both really change.
  // This state is applied past the history, which makes it the one the undo must return to.
  before.Physics.UsesGravity = false;
  before.Physics.IsKinematic = true;
  lamp->ApplyState(before);
  HearRoom();
  EditObjectState next = before;
  next.Identity.Name = "Sign";
  next.Identity.IsLocked = true;
  next.Physics = next.Physics.WithMass(7);
  next.Physics.UsesGravity = true;
  next.Physics.IsTrigger = next.Physics.IsKinematic = false;
  next.Appearance.IsVisible = false;
  next.Transform = next.Transform.WithPivot({0, -0.5f, 0});
  // Name, lock, physics, visibility and pivot go out as one entry, so a single undo brings all of
  // them back.
  session().EditAll(next);
  EXPECT_EQ(lamp->State(), next);
  HearRoom();
  // Compared again after the room has spoken: an answer that lost or altered a block would show up
  // here.
  EXPECT_EQ(MultiEditPolicy::Changed(lamp->State(), next), EditStateBlocks::None);
  EXPECT_EQ(lamp->element().myName, "Sign");
  const Vector3 place = lamp->node().position();
  lamp->MoveTo({{9, 9, 9}, {}, One});
  EXPECT_EQ(lamp->node().position(), place) << "it is locked";
  EditTransformWriter hand;
  // A locked thing can be grabbed but doesn't follow. What was written stays equal to what was
  // grabbed, and nothing is pushed, so the undo below still meets the edit above.
  hand.Begin(lamp);
  hand.Apply({{9, 9, 9}, {}, One});
  EXPECT_EQ(hand.Written().Position, hand.Grabbed.Position) << "nothing to undo";
  hand.End();
  mode().UndoOnce();
  HearRoom();
  EXPECT_EQ(MultiEditPolicy::Changed(lamp->State(), before), EditStateBlocks::None);
}

// The words stay where they are; the point around which they turn goes.
TEST_F(EditModeTest, APivotIsDraggedWithoutMovingWhatIsSeen) {
  Begin();
  const Task<Ref<Node>> copy = QueltEditTarget::Find("11")->element().CloneObjectAt({0, 0, 5});
  ASSERT_TRUE(Until([&] { return copy.Done(); }));
  auto* words = copy.Result()->Get<QueltEditTarget>();
  // The size of the words is needed for half further down, and reading it before it is there would
  // fail.
  ASSERT_TRUE(Until([&] { return words->RestBounds().has_value(); }));
  words->MoveTo({{0, 0, 5}, {}, One});
  session().Select(words, Clock::RealTime());
  ASSERT_TRUE(Until([&] { return words->CanWrite(); }));
  stage.Run(1.5);  // the view may turn to them
  // Hides the fixture's seen. This is the node below that carries the text: it must stay in place
  // while the node above it moves with the pivot.
  const Node& seen = words->node().Below<ElementText>()->node();
  const Vector3 place = seen.position();
  // A pivot is a share of the size, from -0.5 to 0.5. At 0.5 it sits on the right edge, half a
  // width from the middle: words 2 metres wide would have their node moved to x = 1.
  const float half = words->RestBounds()->size().x / 2;
  Vector3 heard;
  // Stands at lena's end and notes the pivot that the call brings, to show that it reached the
  // room too.
  struct Ear : Object {
    Vector3* heard;
    void Pivot(float x, float y, float z) { *heard = {x, y, z}; }
  };
  auto ear = Make<Ear>();
  ear->heard = &heard;
  auto theirs = Make<RoomView>(*lena->client);
  theirs->calls.Add("RPC_SetPivot", ear.Get(), &Ear::Pivot);
  theirs->SetId(words->node().Get<NetView>()->id());

  session().SetPivotFreeMove(true);
  // Arm measures from lamp, so it has to point to the words from here on.
  lamp = words;
  stage.MoveMouse(Arm(0.5f));
  stage.HoldMouse(true);
  // Far beyond the edge on purpose, as the pivot must stop at 0.5.
  stage.MoveMouse(Arm(5));
  EXPECT_EQ(words->State().Transform.Pivot, Vector3()) << "only when it is let go";
  stage.HoldMouse(false);
  stage.Run(0.1);
  EXPECT_EQ(words->State().Transform.Pivot, (Vector3{0.5f, 0, 0}));
  EXPECT_NEAR(words->node().position().x, half, 0.01f);
  EXPECT_NEAR(seen.position().x, place.x, 0.01f);
  EXPECT_TRUE(Until([&] { return heard == Vector3{0.5f, 0, 0}; }, 5));
  HearRoom();
  mode().UndoOnce();
  HearRoom();
  EXPECT_NEAR(words->node().position().x, 0, 0.01f);
  EXPECT_NEAR(seen.position().x, place.x, 0.01f);
}

// The camera comes back to the person, who doesn't turn away from what they have just changed.
TEST_F(EditModeTest, APanelThatOpensLaterDoesNotHideWhatIsSelected) {
  using namespace Quelt::UI;
  Begin();
  // Lets the view come to rest, so that a later turn is due to the panel.
  stage.Run(2);
  const auto isSeen = [&] {
    return EditPointerOverUi::ShowsWorld(QueltViewer::Camera()->ToScreen(lamp->node().position()));
  };
  ASSERT_TRUE(isSeen());
  // Anchors are shares of the screen, so the pixel is divided by the width. The panel becomes a
  // strip of full height, a fifth of the screen wide, with the lamp behind its middle.
  const float at = QueltViewer::Camera()->ToScreen(lamp->node().position()).x / Screen::Size().x;
  Image& panel = QueltUIFactory::Panel(Quelt::Creator::CreatorUI::Canvas("Panel"), "Card", ColorRole::Surface, 0);
  panel.box().SetAnchors({at - 0.1f, 0}, {at + 0.1f, 1}).SetOffsetMin({}).SetOffsetMax({});
  ScreenPieces::Add(panel.box());
  stage.Frame();
  EXPECT_FALSE(isSeen());
  stage.Run(1.5);
  EXPECT_TRUE(isSeen());

  // Its handles count, too.
  const auto tip = [&] { return stage.Find("EditGizmo").Need<EditGizmoView>().ReadPoints().Tips[0]; };
  // Half as wide as before and over the tip alone. The lamp itself stays visible, so only the
  // covered handle can make the view turn.
  const float across = tip().x / Screen::Size().x;
  panel.box().SetAnchors({across - 0.05f, 0}, {across + 0.05f, 1}).SetOffsetMin({}).SetOffsetMax({});
  stage.Frame();
  ASSERT_TRUE(isSeen());
  EXPECT_FALSE(EditPointerOverUi::ShowsWorld({tip().x, tip().y, 1}));
  stage.Run(1.5);
  EXPECT_TRUE(isSeen());
  EXPECT_TRUE(EditPointerOverUi::ShowsWorld({tip().x, tip().y, 1}));
}

TEST(EditModeInASpace, WhoEndsItLooksOnAtTheSame) {
  OwnSpace space{ElementsTest::Level()};
  ASSERT_TRUE(space.Enter());
  Node& eye = QueltViewer::Camera()->node();
  const float before = eye.rotation().ToEuler().y;
  eye.SetRotation(Quaternion::Euler({10, before + 130, 0}));
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  space.Until([] { return false; }, 1);
  // Wrapped, since angles start again after a full turn: from 300 to 70 is -230, which is the same
  // as 130. The wide margin allows for small movement, but not for a turn back.
  EXPECT_NEAR(WrapDegrees(eye.rotation().ToEuler().y - before), 130, 20);
  const float after = eye.rotation().ToEuler().y;
  // On, off, on, off: it ends as it began, and small turns would add up over the rounds.
  for (int i = 0; i < 4; ++i) {
    QueltEditPresenter::Ensure().Session().SetEditing(i % 2 == 0);
    space.Until([] { return false; }, 1);
  }
  EXPECT_NEAR(WrapDegrees(eye.rotation().ToEuler().y - after), 0, 3);
}

}  // namespace
