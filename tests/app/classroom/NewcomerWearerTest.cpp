// A newcomer takes the island's tour in a headset, by doing what its cards say.
#include "app/interface/notices/QueltToasts.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/headset/TeleportArc.h"
#include "app/people/pointing/QueltSight.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "tests/support/app/Newcomer.h"
#include "tests/support/app/OnPanel.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Tutorial;

namespace {

// Plays the newcomer by setting the headset's state and letting time run. Turning has two parts,
// the rig's own and the head's in aside, and the hands are placed by the latter.
struct WithHands final : Newcomer {
  Wearer& wearer;
  // References into the wearer's headset, bound through the member above, which therefore has to
  // be declared first.
  Controller &left = wearer.headset.hand(Hand::Left), &right = wearer.headset.hand(Hand::Right);
  float aside = 0;  // to which the head is turned, in degrees
  explicit WithHands(Wearer& one) : Newcomer(one), wearer(one) {}

  // Remembers the side but not the tilt, so Look(aside) raises the eyes again without turning the
  // head.
  void Look(float toSide, float down = 0) {
    aside = toSide;
    wearer.headset.now.head.rotation = Quaternion::Euler({down, aside, 0});
    who.Run(0.1);
  }
  // Takes any of the controller's buttons by pointer to member, and always ends with it released,
  // even if it was held before.
  void Hold(Controller& hand, auto Controller::* button) {
    hand.*button = 1;
    who.Run(0.15);
    hand.*button = 0;
    who.Run(0.2);
  }
  void Push(Controller& hand, Vector2 way, double seconds) {
    hand.stick = way;
    who.Run(seconds);
    hand.stick = {};
    who.Run(0.1);
  }
  float Heading() override { return wearer.Rig().Yaw(); }
  // Beyond 25 degrees the stick is flicked once, however wide the turn, so the caller has to look
  // at the heading again. Smaller turns go to the head, up to 60 to a side: from 50, another 20
  // ends at 60.
  void TurnBy(float degrees) override {
    constexpr float Step = 25, Most = 60;  // degrees: less than that one turns one's head
    if (std::abs(degrees) > Step) return Push(right, {std::copysign(1.0f, degrees), 0}, 0.1);
    Look(std::clamp(aside + degrees, -Most, Most));
  }
  // Whether to run is ignored; the stick is pushed all the way in both cases.
  void Go(double seconds, bool) override { Push(left, {0, 1}, seconds); }
  void GoAndJump() override {
    left.stick = {0, 1};
    who.Run(0.4);
    Hold(right, &Controller::primary);
    who.Run(0.7);
    left.stick = {};
  }
  Vector3 HandPlace() { return wearer.Rig().RightHand()->position(); }
  // Puts the hand before the chest on the side the head is turned to and lets a moment pass, so
  // that HandPlace gives the new place. Only then is the ray aimed from there.
  void PointAt(Vector3 place) {
    right.position = Quaternion::Around(Up, aside) * Vector3{0.2f, 1.2f, 0.35f};  // before the chest
    who.Run(0.05);
    wearer.Reach(Hand::Right, HandPlace(), place);
    who.Run(0.3);
  }
  void PressAt(Vector3 place) {
    PointAt(place);
    Hold(right, &Controller::trigger);
  }
  void PressTile(std::string_view name) {
    // The middle of two opposite corners is the middle of the tile, wherever its own origin lies.
    const auto corners = who.stage.Shown(name).Get<Box>()->Corners();
    PressAt((corners[0] + corners[2]) / 2);
  }

  void Use(Vector3 at) override {
    // A copy, as the card may change while the steps below let time run.
    const std::string line = Line();
    if (line == "tut_vr_06_sit") {
      Look(aside, 45);  // at the seat right before them
      who.Run(0.7);
      Hold(right, &Controller::primary);
      Look(aside);
    } else if (line == "tut_vr_10_grab") {
      PointAt(QueltSight::DrawnArea(&TourIsland::Piece("TUT_Lantern")->node()).center());
      // Stays closed after this returns, so that the lantern is carried until the line about
      // placing it opens the hand.
      right.grip = 1;
    } else if (line == "tut_vr_11_place") {
      const Vector3 above = at + Up * 1.2f;
      // Holds the hand 1.2 above the goal, pointing level and away from the head, and waits before
      // letting go, so that the lantern has come along.
      wearer.Reach(Hand::Right, above, above + AlongGround(above - wearer.Rig().Head()->node().position()));
      who.Run(0.5);
      right.grip = 0;
    } else if (line == "tut_vr_13_menu") {
      Hold(left, &Controller::menu);
    } else {
      PressAt(line == "tut_vr_12_switch" ? TourIsland::Piece("TUT_Switch")->node().position() + Up * 0.95f : at);
    }
  }
  // Raises and lowers the hand until the arc leads to the light.
  void Teleport(Vector3 goal) {
    // Turns first, because the hand's place and the way to the goal are taken once and kept for
    // every angle.
    TurnTo(goal);
    const Vector3 hand = HandPlace(), flat = AlongGround(goal - hand).Unit();
    // Zero degrees is level and 30 points 0.87 ahead and 0.5 up. Where the arc leads nowhere the
    // answer is 100, which is no less than nearest at its start, so such an angle is never chosen.
    const auto aim = [&](float degrees) {
      const float angle = degrees * ToRadians;
      wearer.Reach(Hand::Right, hand, hand + flat * std::cos(angle) + Up * std::sin(angle));
      who.Run(0.05);
      const auto there = wearer.Rig().node().Below<TeleportArc>()->goal();
      return there ? FlatDistance(*there, goal) : 100;
    };
    right.stick = {0, 1};
    float nearest = 100, best = 0;
    // Tries 21 angles from -60 to 40. The best is noted before nearest is lowered, or the
    // comparison would never hold.
    for (float up = -60; up <= 40; up += 5) {
      const float away = aim(up);
      if (away < nearest) best = up;
      nearest = std::min(away, nearest);
    }
    // The loop ended at 40 degrees, so the hand has to go back to the best angle before the stick
    // is let go, which is what sets off the jump.
    aim(best);
    right.stick = {};
    who.Run(1);
  }
  void LookAtWrist() {
    Look(aside, 30);
    const Node& eyes = wearer.Rig().Head()->node();
    // The controller's place is given in the space of the rig's offset, so the point 0.4 before
    // the eyes is brought there from the world. Look comes first, since it moves the eyes.
    left.position = wearer.Rig().Origin()->offset->world().Inverse().Point(eyes.position() + eyes.forward() * 0.4f);
    left.rotation = Quaternion::Around(Up, aside + 90);
    who.Run(1);
  }
  // The card lies wholly beside the open window, as the wearer sees them.
  bool CardIsClear() {
    const Camera& eyes = *Camera::Main();
    const auto across = [&](const Box& box) {
      // Begins inside out, so that the first corner sets both ends.
      Vector2 span{1e9f, -1e9f};
      for (const Vector3 corner : box.Corners()) {
        const float x = eyes.ToScreen(corner).x;
        span = {std::min(span.x, x), std::max(span.y, x)};
      }
      return span;
    };
    const Vector2 card = across(*who.stage.Shown("QueltTourCardVR/Card").Get<Box>());
    const Node& close = who.stage.Shown("Head/Close");
    const float right = eyes.ToScreen(OnPanel(close)).x, middle = eyes.ToScreen(PanelMiddle()).x;
    // The close button marks the right edge, and the left one is mirrored about the middle: with
    // 500 and 800 it is at 200. The card must begin beyond 800 or end before 200.
    return card.x > right || card.y < 2 * middle - right;
  }
  static Vector3 PanelMiddle() { return QueltVirtualScreen::Instance->Panel()->node().position(); }
  bool Does(const std::string& line) override {
    if (line == "tut_vr_02_turn") {
      // Two flicks with a pause between them, since the stick has to come back before it counts
      // again.
      for (int i = 0; i < 2; ++i) Push(right, {1, 0}, 0.2);
    } else if (line == "tut_vr_03_teleport") {
      // Aims 3 to the side of the light, to see that a jump elsewhere is enough.
      Teleport(TourIsland::Anchor(Now().beacon)->position + Right * 3);  // the words say nothing of the light
    } else if (line == "tut_vr_05_crouch") {
      // Down with the first press and up again with the second.
      for (int i = 0; i < 2; ++i) {
        Hold(right, &Controller::secondary);
        who.Run(0.7);
      }
    } else if (line == "tut_vr_07_stand") {
      who.Run(2);
      Hold(right, &Controller::primary);
    } else if (line == "tut_vr_09_viewer") {
      EXPECT_TRUE(who.Until([&] { return CardIsClear(); }, 3)) << "the picture hides what the card says";
      PressAt(OnPanel(who.stage.Shown("Head/Close")));
    } else if (line == "tut_vr_14a_micpick") {
      // The order matters: each press brings up what the next one looks for, and the second
      // between them gives it time to appear.
      for (const char* part : {"Row3/Settings", "settings.microphone/Dropdown", "Item 1: Webcam"}) {
        PressTile(part);
        who.Run(1);
      }
    } else if (line == "tut_vr_14_mic") {
      for (int i = 0; i < 3 && Line() == line; ++i) {
        PressTile("Row1/mic");
        Leaves(line, 2);
      }
    } else if (line == "tut_vr_16_watch") {
      Hold(left, &Controller::menu);
      who.Run(1);
      LookAtWrist();
    } else {
      return false;
    }
    return true;
  }
};

// The trigger opens pictures and offers seats only from nearby, and the grip reaches no farther than an arm.
TEST(NewcomerTest, IsToldInAHeadsetWhyAPressDidNothing) {
  Wearer mila;
  WithHands newcomer(mila);
  newcomer.Enter();
  if (testing::Test::HasFatalFailure()) return;
  const auto isTold = [&] {
    // Fetched by its key, so that the check holds in whichever language the app speaks.
    const std::string words = Quelt::UI::QueltLoc::Get("interact.comeCloser");
    return mila.Until(
        [&] {
          return mila.stage.Has("QueltToasts") &&
                 std::ranges::any_of(mila.stage.Find("QueltToasts").AllBelow<Label>(false),
                                     [&](const Label* label) { return label->text() == words; });
        },
        3);
  };
  // Stands at an offset from the anchor and faces back to it. With {0, 0, 3} the way is along -z,
  // which makes a heading of half a turn.
  const auto stand = [&](const char* anchor, Vector3 beside) {
    const Vector3 way = beside * -1;
    mila.Rig().TeleportTo(TourIsland::Anchor(anchor)->position + beside, std::atan2(way.x, way.z) / ToRadians);
    mila.Run(0.7);
  };
  const Vector3 seat = TourIsland::Anchor("Chair")->position + Up * 0.45f,
                picture = TourIsland::Anchor("Painting")->position,
                ahead = Quaternion::Around(Up, TourIsland::Anchor("Chair")->heading) * Forward;
  // The anchor hangs at the picture's height, so 1.75 is taken off to stand on the ground.
  stand("Painting", {0, -1.75f, 4});
  newcomer.PressAt(picture);
  EXPECT_TRUE(isTold());
  // Cleared away, or the old notice would answer for the next press, which should bring the same
  // words.
  Quelt::UI::QueltToasts::DismissAll();
  mila.Run(1);
  stand("LanternTable", {0, 0, 3});
  newcomer.PointAt(QueltSight::DrawnArea(&TourIsland::Piece("TUT_Lantern")->node()).center());
  newcomer.Hold(newcomer.right, &Controller::grip);
  EXPECT_TRUE(isTold());
  Quelt::UI::QueltToasts::DismissAll();
  mila.Run(1);
  stand("Chair", ahead * 3.4f);
  newcomer.PressAt(seat);
  EXPECT_TRUE(isTold());
  // The same press as before from 1 and not 3.4 ahead, so the distance is what makes the
  // difference.
  stand("Chair", ahead);
  newcomer.PressAt(seat);
  EXPECT_TRUE(mila.Until([&] { return mila.Rig().SeatedOnChair(); }, 5)) << "with the hand as with a mouse";
}

TEST(NewcomerTest, ReachesInAHeadsetWhatTheyStandBefore) {
  Wearer mila;
  WithHands newcomer(mila);
  newcomer.Enter();
  if (testing::Test::HasFatalFailure()) return;
  const auto stand = [&](const char* anchor, Vector3 beside) {
    const Vector3 way = beside * -1;
    mila.Rig().TeleportTo(TourIsland::Anchor(anchor)->position + beside, std::atan2(way.x, way.z) / ToRadians);
    mila.Run(0.7);
  };
  stand("LanternTable", {0, 0, 1.5f});
  newcomer.PointAt(QueltSight::DrawnArea(&TourIsland::Piece("TUT_Lantern")->node()).center());
  // Held rather than pressed, because the lantern has to be in the hand while Until looks.
  newcomer.right.grip = 1;
  EXPECT_TRUE(mila.Until(&TourLearner::LanternHeld, 2)) << "over the table";
  newcomer.right.grip = 0;
  ASSERT_TRUE(newcomer.SkipTo("tut_vr_06_sit"));
  // The minus puts them 2.5 behind the chair, facing its back.
  stand("Chair", Quaternion::Around(Up, TourIsland::Anchor("Chair")->heading) * Forward * -2.5f);
  mila.Run(1);  // who walks past a seat doesn't mean it
  newcomer.PressAt(TourIsland::Anchor("Chair")->position + Up * 0.3f);
  EXPECT_TRUE(mila.Until([&] { return mila.Rig().SeatedOnChair(); }, 5)) << "from behind its back";
  // Stands up again before going on, as the next place is reached on foot.
  newcomer.Hold(newcomer.right, &Controller::primary);
  ASSERT_TRUE(newcomer.SkipTo("tut_vr_08_enlarge"));
  // About 2.76 from the picture's middle along the ground, from 1.9 aside and 2 before it; from 4
  // the other test is told to come closer.
  stand("Painting", {1.9f, -1.75f, 2});
  newcomer.PressAt(TourIsland::Anchor("Painting")->position);
  EXPECT_TRUE(mila.Until(&ViewImageOnClickManager::IsOpen, 3)) << "its frame is near, and its middle far";
}

TEST(NewcomerTest, TakesTheTourInAHeadset) {
  Wearer mila;
  WithHands newcomer(mila);
  newcomer.Enter();
  if (!testing::Test::HasFatalFailure()) newcomer.TakeAll();
}

}  // namespace
