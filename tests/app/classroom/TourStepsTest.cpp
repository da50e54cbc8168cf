// What the steps of the island's tour teach, done as people do it.
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/classroom/tours/BlockLesson.h"
#include "app/classroom/tours/QueltTourSwitch.h"
#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/classroom/tours/steps/SharedSteps.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/headset/QueltXRMoves.h"
#include "app/people/moving/PlayerMovement.h"
#include "tests/support/app/OnIsland.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Tutorial;

namespace {

// Walks through all steps. What a card speaks of must be there, or a renamed button would end the lesson.
void ExpectAllThatIsSpokenOf(OnIsland& island, std::vector<TourStep> steps) {
  std::set<std::string> shown;
  // The count ends a tour that goes round in circles, and the size checked at the end catches one
  // that is over at once: then the loop wouldn't run and nothing would have been looked at.
  for (int count = 0; island.Line() != "tut_all_finish" && count < 60; ++count) {
    const std::string line = island.Line();
    const auto step = std::ranges::find(steps, line, &TourStep::line);
    ASSERT_NE(step, steps.end()) << line;
    if (step->hud) EXPECT_TRUE(island.who.Until([&] { return !step->hud().empty(); }, 3)) << line;
    shown.insert(line);
    // This step is done instead of skipped, so the ones after it are met with editing switched on.
    if (line == "tut_pc_19_edit")
      QueltEditPresenter::Instance->Session().SetEditing(true);
    else
      island.Skip();
    ASSERT_TRUE(island.who.Until([&] { return island.Line() != line; }, 20)) << line;
  }
  EXPECT_GT(shown.size(), 12u);
}

TEST(TourSteps, SpeakOfWhatIsThere) {
  Visitor mila;
  OnIsland island{mila};
  island.Enter();
  // An ASSERT that fails inside Enter leaves Enter and not this test, so the failure has to be
  // asked for before going on.
  if (testing::Test::HasFatalFailure()) return;
  const Own<TourLearner> learner = Make<TourLearner>();
  ExpectAllThatIsSpokenOf(island, SharedSteps::Computer(*learner));
}

TEST(TourSteps, OnAPhoneTheySpeakOfItsSticksAndButtons) {
  // The device has to be ordered before the visitor is made and kept until the end, so that the
  // app starts up as on a phone.
  const OrderedDevice phone(DeviceManager::MOBILE);
  Visitor mila;
  if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  OnIsland island{mila};
  island.Enter();
  if (testing::Test::HasFatalFailure()) return;
  EXPECT_EQ(OnIsland::Line(), "tut_mob_01_look");
  const Own<TourLearner> learner = Make<TourLearner>();
  ExpectAllThatIsSpokenOf(island, SharedSteps::Phone(*learner));
}

// Does what the card points at, until the lamp is lit by a script.
struct FirstScript : testing::Test {
  Visitor mila;
  // Made after mila, whom it refers to, and gone before her: members are built in this order and
  // destroyed in reverse.
  OnIsland island{mila};

  void SetUp() override {
    island.Enter();
    if (HasFatalFailure()) return;
    // A fatal failure in SetUp keeps the test body from running, so both tests may count on this
    // step being reached.
    ASSERT_TRUE(island.SkipTo("tut_pc_29_events"));
  }
  // The middle of the first box, taken from two opposite corners: (100, 200) and (300, 260) give
  // (200, 230).
  static Vector2 Middle(const BlockLesson::Boxes& boxes) {
    Expect(!boxes.empty(), "Nothing is pointed at");
    const auto corners = boxes.front()->Corners();
    return {(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2};
  }
  // The way is asked for again after the wait: what it points at may have moved, and a box taken
  // earlier would send the click to the old place.
  void Click(const std::function<BlockLesson::Boxes()>& way) {
    mila.Until([&] { return !way().empty(); }, 5);
    mila.Run(0.6);  // it may glide into view
    mila.stage.ClickAt(Middle(way()));
    mila.Run(0.3);
  }
  // The press is handed to the switch directly, but where the pointer is still counts: over a
  // button of the interface the switch ignores it, as the next test shows. The default keeps it in
  // a corner.
  void PressSwitch(Vector2 pointer = {1, 1}) {
    RuntimeMadeObject* device = TourIsland::Piece("TUT_Switch");
    mila.stage.MoveMouse(pointer);
    device->node().Get<QueltTourSwitch>()->OnPointer(PointerTarget::Press);
  }
};

TEST_F(FirstScript, LightsTheLamp) {
  constexpr std::string_view OnPress = "trigger_selection_on_mouse", ShowOrHide = "appearance_inverse_visibility";
  CommandsManager::Toggle();
  mila.Run(1.5);
  for (const auto& [block, piece, drag] :
       {std::tuple{OnPress, "TUT_Switch", "tut_pc_30_when"}, {ShowOrHide, "TUT_LampPost", "tut_pc_31_then"}}) {
    const auto way = [&] { return BlockLesson::PaletteWay(block); };
    if (!BlockLesson::PaletteShows(block)) Click(way);
    ASSERT_TRUE(island.Comes(drag));
    EXPECT_FALSE(BlockLesson::OnPage(block));
    mila.Run(0.6);
    const auto corners = way().front()->Corners();
    // A little inside the corner of the block: 8 to the right and 16 down, as y grows upwards.
    const Vector2 from{corners[1].x + 8, corners[1].y - 16};
    const BlockView* first = BlockLesson::OnPage(OnPress);
    Vector2 to{700, 420};
    if (first) {
      // The block was grabbed 8 and -16 from its corner, so the same offset puts its corner on the
      // lower edge of the first. In the stack's coordinates, with the first at (0, 0) and 40 high,
      // the pointer goes to (8, -56) and the new block starts at (0, -40).
      const Vector3 below =
          first->stack->node().world().Point({first->corner.x + 8, first->corner.y - first->size.y - 16, 0});
      to = {below.x, below.y};
    }
    mila.stage.Drag(from, to);
    ASSERT_TRUE(mila.Until([&] { return BlockLesson::OnPage(block) != nullptr; }, 5));
    const auto pick = [&, piece] { return BlockLesson::PickWay(BlockLesson::OnPage(block), piece); };
    if (!BlockLesson::Picked(BlockLesson::OnPage(block), piece)) {
      mila.Run(2);
      // PickWay points at the closed list first and then at the entry in it, so the same function
      // serves both clicks.
      Click(pick);  // opens the list
      ASSERT_FALSE(BlockLesson::OpenList().empty());
      Click(pick);
    }
    EXPECT_TRUE(BlockLesson::Picked(BlockLesson::OnPage(block), piece));
  }
  EXPECT_TRUE(BlockLesson::Below(BlockLesson::OnPage(ShowOrHide), BlockLesson::OnPage(OnPress)));
  ASSERT_TRUE(island.Comes("tut_pc_32_run"));
  CommandsManager::Instance->Execute();
  ASSERT_TRUE(island.Comes("tut_pc_32b_close"));
  CommandsManager::Instance->Close();
  ASSERT_TRUE(island.Comes("tut_pc_33_try"));
  EXPECT_FALSE(TourLearner::LampShown());
  PlayerMovement::Instance()->changeMyPosition(TourIsland::Anchor("Switch")->position + Up * 0.05f);
  mila.Run(0.5);
  mila.stage.HoldMouse(true);
  PressSwitch();
  mila.Run(1);
  EXPECT_FALSE(TourLearner::LampShown()) << "scripts answer once the button is let go";
  mila.stage.HoldMouse(false);
  WorldPointerListener* script = TourIsland::Piece("TUT_Switch")->node().Get<WorldPointerListener>();
  ASSERT_TRUE(script);
  script->UseFromPrompt();
  mila.Run(0.3);
  EXPECT_TRUE(TourLearner::LampShown());  // by the script: the switch itself waits longer
  mila.Run(1);
  EXPECT_TRUE(TourLearner::LampShown());  // and then leaves it as it is
}

// Nothing answers the switch then but itself.
TEST_F(FirstScript, GivenUpLeavesASwitchThatWorks) {
  PressSwitch();
  mila.Run(1);
  EXPECT_FALSE(TourLearner::LampShown());  // that is what one is about to learn
  CommandsManager::Toggle();
  // Opening the page moves the tour on; closing it without a script jumps over the steps that
  // build one.
  ASSERT_TRUE(mila.Until([] { return OnIsland::Line() != "tut_pc_29_events"; }, 10));
  CommandsManager::Instance->Close();
  ASSERT_TRUE(island.Comes("tut_pc_33_try"));
  int presses = 0;
  QueltTourSwitch::Pressed->Listen(Action<>([&presses] { ++presses; }));
  PressSwitch(mila.stage.Reach("ToolRail/Events"));
  EXPECT_EQ(presses, 0) << "it stands behind the button";
  PressSwitch();
  EXPECT_TRUE(mila.Until([] { return TourLearner::LampShown(); }, 3));
  EXPECT_TRUE(island.Comes("tut_all_finish"));
}

TEST(HeadsetSteps, AreOverOnceTheyWereDone) {
  Wearer mila;
  OnIsland island{mila};
  island.Enter();
  if (testing::Test::HasFatalFailure()) return;
  EXPECT_EQ(OnIsland::Line(), "tut_vr_01_walk");
  const auto leap = [&](const char* anchor) {
    mila.Rig().TeleportTo(TourIsland::Anchor(anchor)->position, 0);
    mila.Run(0.1);
  };
  leap("Ring1");
  ASSERT_TRUE(island.Comes("tut_vr_02_turn"));
  const auto turn = [&](float push) {
    for (const float by : {push, 0.0f}) {
      mila.headset.hand(Hand::Right).stick = {by, 0};
      mila.Run(0.2);
    }
  };
  // Turning to one side leaves the card where it is; the step ends once the other side was tried
  // as well.
  turn(1);
  mila.Run(1.5);
  EXPECT_EQ(OnIsland::Line(), "tut_vr_02_turn");
  turn(-1);
  ASSERT_TRUE(island.Comes("tut_vr_03_teleport"));
  mila.Run(0.5);
  leap("Ring2");
  ASSERT_TRUE(island.Comes("tut_vr_04_jump"));
  leap("Platform");
  ASSERT_TRUE(island.Comes("tut_vr_05_crouch"));
  const auto press = [&] {
    for (const bool held : {true, false}) {
      mila.headset.hand(Hand::Right).secondary = held;
      mila.Run(0.2);
    }
  };
  // One press leaves the step open; it takes the second to end it.
  press();
  mila.Run(1);
  EXPECT_EQ(OnIsland::Line(), "tut_vr_05_crouch");
  press();
  EXPECT_TRUE(island.Comes("tut_vr_06_sit"));
  ASSERT_TRUE(island.SkipTo("tut_vr_16_watch"));
  EXPECT_TRUE(island.SkipTo("tut_all_finish"));
}

}  // namespace
