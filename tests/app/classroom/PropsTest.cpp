// Balls and hoops: thrown, caught in the room's net of devices, and never lost.
#include "app/activity/results/NewSession.h"
#include "app/classroom/props/PropFlight.h"
#include "app/classroom/props/QueltHoop.h"
#include "app/classroom/props/QueltSceneProp.h"
#include "app/classroom/props/QueltSpaceInteractions.h"
#include "app/network/Multiplayer.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/RoomsTest.h"
#include "tests/support/app/Walker.h"

namespace {

// The collider is centred on the node, so a ball resting on a floor at height 0 has its node at y
// = radius. The tests below therefore lay a default ball at 0.13, a hair above its 0.12.
Node& AddBall(Stage& stage, Vector3 place, float radius = 0.12f) {
  Node& ball = stage.Add("Ball");
  ball.SetPosition(place);
  ball.Add<Collider>([&](Collider& made) { made.SetBall({}, radius); });
  ball.Add<Body>([](Body& made) { made.SetDetection(Body::Detection::Continuous); });
  return ball;
}

MeshRenderer& AddMesh(Stage& stage, const char* name, Vector3 place, Vector3 size) {
  Node& node = stage.Add(name);
  node.SetLocalPose(place, {}, size);
  return node.Add<MeshRenderer>([](MeshRenderer& made) { made.SetMesh(Mesh::Box()); });
}

TEST(PropFlight, ComesDownWhereItIsAimed) {
  const Stage stage;
  struct Case {
    Vector3 to;
    float entry, fastest;
    bool reaches;
  };
  for (const Case& one : {Case{{0, 0, 5}, 28, 14, true},
                          {{3, 1.5f, 4}, 50, 14, true},
                          {{0, -1, 2}, 28, 14, true},
                          {{0, 0, 40}, 28, 14, false},       // too far: it falls short
                          {{0, 6, 0.5f}, 28, 14, false}}) {  // too steep: thrown towards it
    const Vector3 from{0, 1, 0}, to = from + one.to, velocity = PropFlight::Solve(from, to, one.entry, one.fastest);
    EXPECT_LE(velocity.Length(), one.fastest + 0.01f);
    const Vector3 flat{one.to.x, 0, one.to.z};
    // Gravity pulls straight down, so the flat part of the velocity stays the same and gives the
    // time of flight: 5 m at 10 m/s take 0.5 s. The fall in that time is added below; with a pull
    // of 9.81 it would be about 1.23 m.
    const float time = flat.Length() / Vector3{velocity.x, 0, velocity.z}.Length();
    const Vector3 lands = from + velocity * time + Physics::Gravity() * (time * time / 2);
    // Comparing the two truths checks both ways: a reachable target has to be hit within 5 cm, and
    // one marked out of reach has to be missed.
    EXPECT_EQ(Distance(lands, to) < 0.05f, one.reaches) << one.to.x << " " << one.to.y << " " << one.to.z;
  }
}

struct PropsTest : RoomsTest {
  // Installs over the whole active scene, so whatever a test needs in it has to be added first.
  // The ball must be one that gets a prop, unlike the boulder of 0.6 m below.
  QueltSceneProp& Install(Node& ball) {
    QueltSpaceInteractions::Install(Scenes::Active());
    return *ball.Get<QueltSceneProp>();
  }
  void AddFloor() {
    stage.Add("Floor").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {40, 1, 40}); });
  }
};

TEST_F(PropsTest, ThingsOfASpaceBecomeUsableWithTheSameNumbersEverywhere) {
  Enter();
  Node &small = AddBall(stage, {0, 1, 0}, 0.15f), &large = AddBall(stage, {1, 1, 0}, 0.3f),
       &boulder = AddBall(stage, {2, 1, 0}, 0.6f);
  // "A large ball" sorts before "Ball", so it takes 999 and the small one 998, though the small
  // one was added first. Devices that load things in another order thus agree on the numbers.
  large.name = "A large ball";
  Install(small);
  EXPECT_EQ(small.localScale(), One);
  EXPECT_NEAR(large.localScale().x * 0.3f, 0.12f, 0.001f);
  EXPECT_FALSE(boulder.Get<QueltSceneProp>());
  EXPECT_EQ(large.Get<NetView>()->id(), 999) << "by their paths, not as they came";
  EXPECT_EQ(small.Get<NetView>()->id(), 998);
  QueltSpaceInteractions::Install(Scenes::Active());
  EXPECT_EQ(small.Get<NetView>()->id(), 998);
}

TEST_F(PropsTest, ABallThatDropsThroughTheRingIsABasket) {
  Enter();
  AddMesh(stage, "0_Court_005", {0, 2.6f, 0}, {0.47f, 0.02f, 0.47f});
  AddMesh(stage, "0_Court_004", {0, 3, 0.5f}, {1.2f, 0.8f, 0.04f});
  Node& ball = AddBall(stage, {0, 3.4f, 0});
  Install(ball);
  ASSERT_TRUE(Scenes::Find("QueltHoop"));
  const MeshRenderer& net = *stage.Find("0_Court_005").Get<MeshRenderer>();
  Node& me = SomebodyWhoWalks(stage, {0, 0, -9});
  while (Camera* other = Camera::Main()) other->node().tag.clear();
  // The loop above takes the tag from one camera after another until no main camera is left, so
  // the eye that is tagged next decides alone from where the net is seen.
  Node& eye = stage.Add("Eye").Add<Camera>().node();
  eye.tag = "MainCamera";
  // Camera and feet count together: the second and the fourth case share the camera's place, and
  // just the feet decide whether the net is hidden.
  struct {
    Vector3 eye, feet;
    bool hidden;
    const char* why;
  } const cases[]{{{0, 2.4f, -0.5f}, {0, 0, 2}, true, "the camera stands in it"},
                  {{0, 2.4f, -1.5f}, {0, 0, 1}, true, "it would hang before oneself"},
                  {{0, 2.4f, -5}, {0, 0, -2.5f}, false, "one is about to throw"},
                  {{0, 2.4f, -1.5f}, {3, 0, -1}, false, "it hangs beside oneself"}};
  for (const auto& [place, feet, hidden, why] : cases) {
    eye.SetPosition(place);
    me.SetPosition(feet);
    stage.Run(0.05);
    EXPECT_EQ(net.hiddenByOthers(), hidden) << why;
  }
  DestroyNow(me);
  DestroyNow(eye);
  Vector3 target;
  EXPECT_TRUE(QueltHoop::Snap({{0.5f, 2.6f, -4}, Forward}, 0.6f, target));
  EXPECT_NEAR(target.y, 2.68f, 0.03f);
  EXPECT_FALSE(QueltHoop::Snap({{0, 2.6f, 4}, Forward}, 0.6f, target)) << "it lies behind";
  for (int i = 0; i < 60 && ball.position().y > 2; ++i) stage.Run(0.05);
  EXPECT_LT(ball.position().y, 2) << "it fits through";
  EXPECT_TRUE(Until([&] { return stage.Has("QueltToasts"); }, 2));
}

TEST_F(PropsTest, OneCarriesThrowsAndLosesItToWhoTookItLast) {
  Enter();
  AddFloor();
  const Ref<Node> me = SomebodyWhoWalks(stage, {0, 0, 0});
  QueltSceneProp& ball = Install(AddBall(stage, {0, 0.13f, 1}));
  ASSERT_TRUE(Until([&] { return ball.Offered(); }));
  // The same press takes and throws: with the ball lying there it picks it up, and the next one,
  // with the ball in hand, lets it fly.
  ball.Pressed();
  stage.Run(1);
  ASSERT_TRUE(ball.HeldHere());
  EXPECT_NEAR(ball.node().position().y, QueltSceneProp::ChestHeight, 0.1f);
  EXPECT_NEAR(ball.node().position().z, 0.67f, 0.1f);
  float left = 0;
  ball.Released.Listen(&ball, [&](Vector3 velocity) { left = velocity.Length(); });
  ball.Pressed();
  EXPECT_FALSE(ball.HeldHere());
  EXPECT_GT(left, 3);
  EXPECT_FALSE(ball.Offered()) << "no hand reaches what flies";
  stage.Run(0.3);
  EXPECT_GT(ball.node().position().z, 1) << "it passed through who threw it";

  EXPECT_TRUE(Until([&] { return ball.Offered(); }));

  // Somebody else takes it out of one's hands: the room knows who was last.
  Guest& lena = Meet("lena");
  ASSERT_TRUE(Until([&] { return lena.In() && !ball.Held(); }));
  ball.TakeInFront();
  CatchUp();
  stage.Run(1);
  ASSERT_TRUE(ball.HeldHere());
  // A view on Lena's client with the ball's number stands for the ball on her device. Giving it to
  // her actor is how she takes it, and the prop on this side has to notice the new owner.
  auto theirs = Make<RoomView>(*lena.client);
  theirs->SetId(ball.node().Get<NetView>()->id());
  theirs->GiveTo(lena.actor());
  EXPECT_TRUE(Until([&] { return !ball.HeldHere(); }));
}

// Lena holds it high up when her line drops.
TEST_F(PropsTest, NoBallHangsInTheAirAndNoneIsLost) {
  Enter();
  AddFloor();
  QueltSceneProp& ball = Install(AddBall(stage, {0, 0.13f, 1}));
  Guest& lena = Come("lena");
  CatchUp();
  auto theirs = Make<RoomView>(*lena.client);
  theirs->SetId(ball.node().Get<NetView>()->id());
  theirs->GiveTo(lena.actor());
  // As owner, Lena writes what her device would: the place first and the holder's actor last. The
  // check for 1.4 below waits until her height of 1.5 has come across.
  theirs->Writing.Listen(
      theirs.Get(), [&](RoomList& values) { values = {Vector3{2, 1.5f, 2}, Quaternion{}, Vector3{}, lena.actor()}; });
  ASSERT_TRUE(Until([&] { return ball.Held() && ball.node().position().y > 1.4f; }));
  EXPECT_FALSE(ball.Offered());
  lena.patience = 1000;
  lena.client->Disconnect(Cause::ClientTimeout);
  EXPECT_TRUE(Until([&] { return !ball.Held() && ball.node().position().y < 0.2f; }, 60));

  // This is also below the floor, whose underside is at -1, so nothing is left to land on. The
  // prop itself has to bring the ball back to the place where it was installed.
  ball.node().SetPosition({3, -3, 18});  // over the fence
  EXPECT_TRUE(Until([&] { return Distance(ball.node().position(), {0, 0.13f, 1}) < 0.3f; }, 60));
}

// Lena has taken it along when the session ends.
TEST_F(PropsTest, TheNextGroupFindsBallsInTheirPlaces) {
  Enter();
  AddFloor();
  QueltSceneProp& ball = Install(AddBall(stage, {0, 0.13f, 1}));
  Guest& lena = Come("lena");
  CatchUp();
  auto theirs = Make<RoomView>(*lena.client);
  theirs->SetId(ball.node().Get<NetView>()->id());
  theirs->GiveTo(lena.actor());
  theirs->Writing.Listen(
      theirs.Get(), [&](RoomList& values) { values = {Vector3{8, 1.5f, 8}, Quaternion{}, Vector3{}, lena.actor()}; });
  ASSERT_TRUE(Until([&] { return ball.Held() && ball.node().position().x > 7; }));
  Quelt::Creator::NewSession::ForAll();
  const auto isHome = [&] { return !ball.Held() && Distance(ball.node().position(), {0, 0.13f, 1}) < 0.3f; };
  EXPECT_TRUE(Until(isHome, 10));
  CatchUp();
  // Her listener is still there and would write {8, 1.5, 8} again if she still owned the view, so
  // the place is checked once more after both sides have caught up.
  EXPECT_TRUE(isHome() && theirs->owner() != lena.actor());
}

// Close to a wall, one holds it within that.
TEST_F(PropsTest, NoBallFliesThroughTheWallBeforeOne) {
  Enter();
  AddFloor();
  // The near face is at 0.45 - 0.05 = 0.4. A ball held at the usual 0.67 would already be behind
  // the wall, and a throw from there would meet nothing.
  stage.Add("Wall").Add<Collider>([](Collider& made) { made.SetBox({0, 1.5f, 0.45f}, {20, 3, 0.1f}); });
  const Ref<Node> me = SomebodyWhoWalks(stage, {0, 0, 0});
  Node& ball = AddBall(stage, {0.5f, 0.13f, 0});
  QueltSceneProp& prop = Install(ball);
  ASSERT_TRUE(Until([&] { return prop.Offered(); }));
  prop.Pressed();
  stage.Run(1);
  ASSERT_TRUE(prop.HeldHere());
  prop.Pressed();
  stage.Run(2);
  EXPECT_LT(ball.position().z, 0.4f);
}

}  // namespace
