// What somebody lets go of comes to rest on something.
#include "app/classroom/props/ObjectGrabCopy.h"
#include "app/classroom/props/QueltPropDispenser.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/app/Wearer.h"

namespace {

// A thing that can't be measured gives empty bounds instead of stopping the test.
Bounds Area(const Node& thing) { return EditBounds::TryMeasureWorld(thing).value_or(Bounds()); }

// What a hand in a headset takes out of a box falls, and may go from one hand to the other.
TEST(PiecesInHands, FallAndChangeHands) {
  Wearer mila;
  ASSERT_TRUE(mila.EnterReadyMade("Studio") && mila.Appear());
  // The virtual screen has to be gone before the hands are put to work.
  ASSERT_TRUE(mila.Until([] { return !QueltVirtualScreen::Instance->IsShowing(); }, 30));
  const auto holds = [&](Hand side) { return mila.Rig().Holds(side); };
  // Sets how far the hand is closed, 1 for shut and 0 for open, and gives the world half a second
  // to act on it.
  const auto grip = [&](Hand side, float way) {
    mila.headset.hand(side).grip = way;
    mila.Run(0.5);
  };
  const Vector3 box = ObjectGrabCopy::Kit->front()->node().position();
  // Stands 0.7 in front of the box and turned by 180 degrees, which faces it, as the box lies
  // towards smaller z.
  mila.Rig().TeleportTo({box.x, 0, box.z + 0.7f}, 180);
  mila.Run(0.5);
  mila.Reach(Hand::Right, box + Vector3{0, 0.05f, 0.1f}, box);
  mila.Run(0.3);
  grip(Hand::Right, 1);
  // The hand must hold an element and not just anything it could close around.
  ASSERT_TRUE(mila.Until([&] { return holds(Hand::Right) && holds(Hand::Right)->Get<RuntimeMadeObject>(); }, 5));
  const Node* piece = holds(Hand::Right);
  // Beside the box and above it, so that the piece falls to the floor and not back to where it
  // came from.
  const Vector3 overFloor = box + Vector3{0.4f, 0.5f, 0.5f};
  mila.Reach(Hand::Right, overFloor, overFloor - Forward);
  mila.Run(0.5);
  mila.Reach(Hand::Left, piece->position(), piece->position() - Forward);
  mila.Run(0.3);
  grip(Hand::Left, 1);
  EXPECT_EQ(holds(Hand::Left), piece);
  // The right hand is still closed at this point. It is empty because the left one took the piece
  // over, not because it let go.
  EXPECT_FALSE(holds(Hand::Right));
  grip(Hand::Right, 0);
  grip(Hand::Left, 0);
  EXPECT_TRUE(mila.Until([&] { return piece->position().y < 0.2f; }, 3)) << piece->position().y;
}

TEST(PiecesOfAKit, StandOnSomethingOnceOneLetsGo) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterReadyMade("Studio") && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return !ObjectGrabCopy::Kit->empty() && QueltFlatGrab::Instance; }));
  // Lets go from three places, the nearest straight in front of the box and the farthest 1.5 away
  // along both axes.
  for (const float aside : {0.0f, 0.6f, 1.5f}) {
    ObjectGrabCopy& piece = *ObjectGrabCopy::Kit->front();
    const Vector3 place = piece.node().position();
    PlayerMovement::Stand({place.x, 0.05f, place.z + 1}, 180);
    auto& box = *piece.node().Get<QueltPropDispenser>();
    // The box may need a moment before it offers the next piece, above all in the second and third
    // round.
    ASSERT_TRUE(mila.Until([&] { return box.Offered(); }));
    box.TakeOne();
    ASSERT_TRUE(mila.Until([] { return QueltFlatGrab::Held() != nullptr; }));
    const Node& held = *QueltFlatGrab::Held();
    PlayerMovement::Stand({place.x + aside, 0.05f, place.z + 1 + aside}, 180);
    mila.Run(1.5);
    mila.stage.Press(Key::E);
    mila.Run(1.5);
    ASSERT_FALSE(QueltFlatGrab::Held());
    const Bounds area = Area(held);
    Collider* below[16];
    const Vector3 foot{area.center().x, area.min.y, area.center().z};
    // A small box around the middle of the underside finds what the piece stands on. It reaches a
    // little into the piece too, so colliders that belong to it don't count.
    const size_t count = Physics::TouchBox(foot, {0.02f, 0.03f, 0.02f}, {}, below);
    EXPECT_TRUE(std::any_of(below, below + count, [&](const Collider* one) { return !one->node().IsBelow(held); }))
        << aside << ": it hangs " << foot.y << " m high";
  }
}

}  // namespace
