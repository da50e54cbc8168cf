/*
 * Sets up small scenes of boxes, balls and meshes, lets time pass and checks where bodies end,
 * what queries find and which contacts are told. The fixture PhysicsTest owns the Stage and gives
 * short ways to add a collider, to make it a free body and to ask what a ray meets. Poses change
 * through the nodes; queries take them up at once, while motion and contacts need frames. Expected
 * places are worked out from sizes, speeds and gravity, with some room for the solver.
 */
#include <gtest/gtest.h>

#include "base/Workers.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Mover.h"
#include "engine/physics/Moves.h"
#include "engine/physics/Physics.h"
#include "engine/render/Mesh.h"
#include "engine/shapes/MeshShape.h"
#include "tests/support/engine/Stage.h"

namespace {

struct PhysicsTest : testing::Test {
  Stage stage;

  // The size is the whole edge and not half of it: a unit box at 0 reaches from -0.5 to 0.5.
  Collider& Box(const std::string& name, Vector3 at, Vector3 size = One) {
    Node& node = stage.Add(name);
    node.SetPosition(at);
    return node.Add<Collider>([&](Collider& collider) { collider.SetBox({}, size); });
  }
  Collider& Ball(const std::string& name, Vector3 at, float radius) {
    Node& node = stage.Add(name);
    node.SetPosition(at);
    return node.Add<Collider>([&](Collider& collider) { collider.SetBall({}, radius); });
  }
  static Body& Free(Collider& collider) { return collider.node().Add<Body>(); }
  // Gives the name of the nearest collider within 100 metres, or an empty string if the ray meets
  // none.
  std::string Met(Ray ray, Physics::Filter look = {}) {
    Physics::Hit hit;
    return Physics::Cast(ray, hit, 100, look) ? hit.collider->node().name : "";
  }
  // A floor of squares, two triangles each.
  static std::shared_ptr<MeshShape> Squares(int side) {
    std::vector<Vector3> corners;
    std::vector<uint32_t> indices;
    for (int z = 0; z <= side; ++z) {
      for (int x = 0; x <= side; ++x) corners.push_back({static_cast<float>(x), 0, static_cast<float>(z)});
    }
    // Corners lie row by row, side + 1 in each: with side 20, x = 3 and z = 2 give 2 * 21 + 3 =
    // 45.
    auto at = [side](int x, int z) { return static_cast<uint32_t>(z * (side + 1) + x); };
    for (int z = 0; z < side; ++z) {
      for (int x = 0; x < side; ++x) {
        // Both triangles turn the same way round, so their front is the upper side.
        indices.insert(indices.end(),
                       {at(x, z), at(x, z + 1), at(x + 1, z + 1), at(x, z), at(x + 1, z + 1), at(x + 1, z)});
      }
    }
    return MeshShape::Of(std::move(corners), std::move(indices));
  }
};

const Ray Ahead{{0, 0, -10}, Forward};

// No frame runs in here, so each query has to take up changed poses, switches and layers by
// itself.
TEST_F(PhysicsTest, QueriesSeeWhatMovedInTheSameFrame) {
  Collider& near = Box("near", {0, 0, 0});
  Box("far", {0, 0, 5});
  EXPECT_EQ(Met(Ahead), "near");
  near.node().SetPosition({3, 0, 0});
  EXPECT_EQ(Met(Ahead), "far");
  near.node().SetPosition({});
  EXPECT_EQ(Met(Ahead), "near");
  near.node().SetActive(false);
  EXPECT_EQ(Met(Ahead), "far");
  near.node().SetActive(true);
  near.SetTrigger(true);
  EXPECT_EQ(Met(Ahead), "near");
  EXPECT_EQ(Met(Ahead, {.triggers = Physics::Filter::Pass}), "far");
  near.SetTrigger(false);
  near.node().layer = 2;
  EXPECT_EQ(Met(Ahead), "near");
  // Usual leaves out layer 2, which a query without a filter still finds.
  EXPECT_EQ(Met(Ahead, {Physics::Filter::Usual}), "far");
  DestroyNow(near.node());
  EXPECT_EQ(Met(Ahead), "far");
  // Four metres deep now, its front lies at 5 - 2 = 3, which is 13 from the start of the ray. The
  // direction has length 2, but the distance comes in metres all the same.
  stage.Find("far").SetLocalScale({1, 1, 4});
  Physics::Hit hit;
  ASSERT_TRUE(Physics::Cast({{0, 0, -10}, {0, 0, 2}}, hit));
  EXPECT_FLOAT_EQ(hit.distance, 13);
  EXPECT_EQ(hit.normal, -Forward);
}

TEST_F(PhysicsTest, ManyHitsFillTheCallersRoom) {
  for (int i = 0; i < 40; ++i) Box("box", {0, 0, static_cast<float>(i * 2)}).node().layer = static_cast<uint8_t>(i % 2);
  Physics::Hit hits[16];
  Collider* colliders[64];
  // The caller's array ends the count at 16, while the form that returns a list gives all 40. Odd
  // boxes are in layer 1, so that mask finds 20.
  EXPECT_EQ(Physics::CastAll(Ahead, hits), 16u);
  EXPECT_EQ(Physics::CastAll(Ahead).size(), 40u);
  EXPECT_EQ(Physics::CastAll(Ahead, Physics::Far, {1u << 1}).size(), 20u);
  EXPECT_EQ(Physics::TouchCapsule({0, 0, 0}, {0, 0, 10}, 0.1f, colliders), 6u);
  EXPECT_EQ(Physics::TouchBox({0, 0, 1}, {0.5f, 0.5f, 1.5f}, {}, colliders), 2u);
  EXPECT_FALSE(Physics::Touches({0, 0.8f, 0}, 0.29f));
  EXPECT_TRUE(Physics::Touches({0, 0.8f, 0}, 0.31f));
  ASSERT_TRUE(Physics::SweepBall({0, 0.7f, -5}, 0.3f, Forward, hits[0]));
  // The ball's middle flies 0.2 above the top of the box and meets its front edge. It stops
  // sqrt(0.3 * 0.3 - 0.2 * 0.2) = 0.224 before the edge at z = -0.5, so 4.276 from its start.
  EXPECT_NEAR(hits[0].distance, 4.5f - std::sqrt(0.09f - 0.04f), 1e-4f);
  EXPECT_FALSE(Physics::SweepBox({5, 0, 0}, One, Quaternion::Euler({0, 45, 0}), Forward, hits[0]));
  // Turned by 45 degrees, the box reaches 0.707 to the side, to x = 0.393, and meets the row that
  // ends at 0.5. Unturned it reaches 0.6 and passes by.
  EXPECT_TRUE(Physics::SweepBox({1.1f, 0, -5}, One, Quaternion::Euler({0, 45, 0}), Forward, hits[0]));
  EXPECT_FALSE(Physics::SweepBox({1.1f, 0, -5}, One, {}, Forward, hits[0]));
}

TEST_F(PhysicsTest, ABoxComesDownFlatOnATable) {
  Box("table", {0, 0.4f, 0}, {2, 0.8f, 1});
  Physics::Hit hit;
  for (const float height : {0.9f, 1.25f, 2.0f, 3.1f, 7.77f}) {
    ASSERT_TRUE(Physics::SweepBox({0.1f, height, 0.2f}, {0.3f, 0.02f, 0.3f}, {}, -Up, hit, 10)) << height;
    // The table ends at 0.8 and half the box's thickness is 0.01, so from 0.9 it can go 0.09.
    EXPECT_NEAR(hit.distance, height - 0.81f, 1e-4f);
    EXPECT_NEAR(hit.point.y, 0.8f, 1e-4f);
    EXPECT_GT(hit.normal.y, 0.99f);
  }
}

TEST_F(PhysicsTest, BodiesFallRestAndSleep) {
  Box("floor", {0, -0.5f, 0}, {20, 1, 20});
  Body &box = Free(Box("box", {0, 2, 0}, {1, 0.5f, 1})), &ball = Free(Ball("ball", {3, 1, 0}, 0.25f));
  Body& held = Free(Box("held", {-3, 2, 0}));
  held.SetLocks(Body::Position);
  Body& floating = Free(Box("floating", {-6, 2, 0}));
  floating.SetGravity(false);
  stage.Run(0.5f);
  // Half a second of free fall is 9.81 / 2 * 0.25 = 1.23 metres.
  EXPECT_NEAR(box.node().position().y, 2 - 9.81f / 2 * 0.25f, 0.1f);
  stage.Run(4);
  EXPECT_NEAR(box.node().position().y, 0.25f, 0.002f);
  EXPECT_NEAR(ball.node().position().y, 0.25f, 0.002f);
  EXPECT_NEAR(held.node().position().y, 2, 1e-4f);
  EXPECT_NEAR(floating.node().position().y, 2, 1e-4f);
  EXPECT_TRUE(box.asleep() && ball.asleep());
  // What they stand on goes: they wake and fall.
  stage.Find("floor").SetActive(false);
  stage.Run(1);
  EXPECT_LT(box.node().position().y, -2);
  EXPECT_LT(ball.velocity().y, -5);
}

TEST_F(PhysicsTest, ABodyGoesWhereItIsPutAndKeepsItsParts) {
  Box("floor", {0, -0.5f, 0}, {20, 1, 20});
  Node& table = stage.Add("table");
  table.SetPosition({0, 1, 0});
  // The legs are there before the body, which has to take in the colliders of its children. Each
  // leg is a metre high with its middle at 0.5, so the table already stands on the floor.
  for (float side : {-1.0f, 1.0f}) {
    Node& leg = table.AddChild("leg");
    leg.SetLocalPosition({side, -0.5f, 0});
    leg.Add<Collider>().SetBox({}, {0.1f, 1, 1});
  }
  Body& body = table.Add<Body>();
  EXPECT_EQ(table.children()[0]->Get<Collider>()->body(), &body);
  stage.Run(2);
  EXPECT_NEAR(table.position().y, 1, 0.003f);
  table.SetPosition({5, 3, 0});
  // A fall of 0.02 seconds is about 0.004 metres at most, within the room allowed below.
  stage.Frame(0.02);
  EXPECT_NEAR(table.position().x, 5, 1e-3f);
  EXPECT_NEAR(table.position().y, 3, 0.01f);
  body.SetKinematic(true);
  stage.Run(1);
  EXPECT_GT(table.position().y, 2.9f);
  Destroy(body);
  stage.Frame();
  EXPECT_EQ(table.children()[0]->Get<Collider>()->body(), nullptr);
}

// Between two steps a smooth body is shown where it would be then; the screen's frames don't fit the steps.
TEST_F(PhysicsTest, ABodyOfVeryManyPartsHoldsWhatLiesOnAnyOfThem) {
  Node& floor = stage.Add("floor");
  floor.Add<Body>([](Body& body) { body.SetKinematic(true); });
  for (int i = 0; i < 1500; ++i) {
    // A frame before each group of 250 lets the body be used while it is still growing. Plank
    // 1498, under the last box, comes with the last group.
    if (i % 250 == 0) stage.Frame();
    Node& plank = floor.AddChild("plank");
    plank.SetPosition({static_cast<float>(i), 0, 0});
    plank.Add<Collider>().SetBox({}, One);
  }
  Collider &first = Box("first", {3, 2, 0}), &last = Box("last", {1498, 2, 0});
  Free(first);
  Free(last);
  stage.Run(2);
  for (Collider* one : {&first, &last}) EXPECT_NEAR(one->node().position().y, 1, 0.01f);
}

TEST_F(PhysicsTest, ASmoothBodyMovesEvenly) {
  for (bool smooth : {false, true}) {
    Body& body = Free(Ball("ball", {}, 0.1f));
    body.SetGravity(false);
    body.smooth = smooth;
    body.SetVelocity({0, 0, 3});
    stage.Run(0.2f);
    float least = 1, most = 0;
    for (int frame = 0; frame < 60; ++frame) {
      float before = body.node().position().z;
      stage.Frame(1.0 / 72);
      least = std::min(least, body.node().position().z - before);
      most = std::max(most, body.node().position().z - before);
    }
    // Without smoothing, some frames move the ball further than others; with it, each moves it
    // about 3 / 72 = 0.042. The comparison works both ways, so it also fails if the plain ball
    // moves evenly.
    EXPECT_EQ(most - least < 1e-3f, smooth) << least << " " << most;
    EXPECT_NEAR(body.node().position().z, 3 * (0.2f + 60.0f / 72), 0.1f);
  }
}

TEST_F(PhysicsTest, AKinematicBodyPushesWhatIsInItsWay) {
  Box("floor", {0, -0.5f, 0}, {20, 1, 20});
  Body &plough = Free(Box("plough", {0, 0.55f, 0})), &crate = Free(Box("crate", {0, 0.5f, 1.2f}));
  plough.SetKinematic(true);
  stage.Run(2);
  EXPECT_TRUE(crate.asleep());
  for (int frame = 0; frame < 60; ++frame) {
    // Sixty times 0.03 is 1.8, so the plough's front ends at 2.3 and the crate's middle has to be
    // near 2.8 or beyond. The crate is asleep before this and the push must wake it.
    plough.node().SetPosition(plough.node().position() + Forward * 0.03f);
    stage.Frame();
  }
  EXPECT_GT(crate.node().position().z, 2.75f);
  EXPECT_LT(crate.node().position().z, 3.4f);
}

TEST_F(PhysicsTest, ABallRollsOverTheSeamsOfAMesh) {
  Node& floor = stage.Add("floor");
  floor.SetPosition({-1, 0, -1});
  floor.Add<Collider>().SetMesh(Squares(20), false);
  Body& ball = Free(Ball("ball", {0.3f, 0.101f, 0.2f}, 0.1f));
  stage.Run(0.5f);
  // Moving at a slant, the ball crosses the edges between squares and the diagonals inside them,
  // and it may not hop or sink by more than 0.004.
  ball.SetVelocity({1, 0, 4});
  for (int frame = 0; frame < 120; ++frame) {
    stage.Frame();
    ASSERT_NEAR(ball.node().position().y, 0.1f, 0.004f) << frame;
  }
  EXPECT_GT(ball.node().position().z, 4);
}

TEST_F(PhysicsTest, AFastBallStopsAtAThinWall) {
  Box("wall", {0, 0, 5}, {10, 10, 0.02f});
  for (auto detection : {Body::Detection::Discrete, Body::Detection::Continuous}) {
    Body& ball = Free(Ball("ball", {}, 0.1f));
    ball.SetGravity(false);
    ball.SetDetection(detection);
    // A hundredth of a second takes the ball 2 metres on, a hundred times the thickness of the
    // wall, so it can be before the wall in one step and behind it in the next. The discrete ball
    // is expected to pass, the continuous one to stop.
    ball.SetVelocity({0, 0, 200});
    stage.Run(0.3f);
    EXPECT_EQ(ball.node().position().z > 5, detection == Body::Detection::Discrete);
  }
}

TEST_F(PhysicsTest, AFilledMeshIsCookedAnewOnceItIsSetAgain) {
  // A copy, as its corners are moved below.
  Own<Mesh> mesh(new Mesh(*Mesh::Box()));
  Collider& collider = Box("mesh", {});
  for (bool convex : {false, true}) {
    collider.SetMesh(mesh->Solid(), convex);
    EXPECT_EQ(mesh->Solid(), collider.mesh());
    Physics::Hit hit;
    ASSERT_TRUE(Physics::Cast(Ahead, hit));
    float before = hit.distance;
    for (Vector3& corner : mesh->positions) corner.z -= 1;
    // The collider keeps the shape it was given, so the distance stays the same. Solid() gives a
    // new shape after this, and once that one is set the front lies a metre nearer.
    mesh->Changed();
    ASSERT_TRUE(Physics::Cast(Ahead, hit));
    EXPECT_FLOAT_EQ(hit.distance, before);
    collider.SetMesh(nullptr, convex);
    EXPECT_FALSE(Physics::Cast(Ahead, hit));
    collider.SetMesh(mesh->Solid(), convex);
    ASSERT_TRUE(Physics::Cast(Ahead, hit));
    EXPECT_NEAR(hit.distance, before - 1, 1e-5f);
  }
}

// Whoever prepared it gets it, although the mesh is gone. One that is filled anew is another one.
TEST_F(PhysicsTest, AMeshMayEndBeforeItIsCooked) {
  Own<Mesh> mesh = Mesh::MakeSphere(200, 200);
  std::shared_ptr<MeshShape> shape = mesh->Solid();
  // The job holds the shape through a pointer of its own, so it outlives the mesh.
  Task<> cooking = Workers::Run([shape] { shape->Cook(false); });
  mesh = nullptr;
  Workers::Finish();
  EXPECT_TRUE(cooking.Done() && shape->Hollow() && shape->Convex());
  mesh = Mesh::MakeSphere(8, 8);
  std::shared_ptr<MeshShape> old = mesh->Solid();
  mesh->Changed();
  // The old shape was not cooked before the mesh changed and has nothing to give; the new one
  // cooks when it is asked.
  EXPECT_FALSE(old->Convex());
  EXPECT_TRUE(mesh->Solid()->Convex());
}

// Writes down what the nodes it listens to are told: + for began, = for stays, - for ended, then
// the name of the node's own side and of the other. Take() empties the text, so each step can be
// checked by itself.
struct Diary : Object {
  std::string text;
  static std::string Name(const Contact& contact) { return contact.own.node().name + contact.other.node().name + " "; }
  void Begin(const Contact& contact) { text += "+" + Name(contact); }
  void Stay(const Contact& contact) { text += "=" + Name(contact); }
  void End(const Contact& contact) { text += "-" + Name(contact); }
  void Hear(Node& node) {
    Contacts& contacts = node.Need<Contacts>();
    contacts.began.Listen(this, &Diary::Begin);
    contacts.stays.Listen(this, &Diary::Stay);
    contacts.ended.Listen(this, &Diary::End);
  }
  std::string Take() { return std::exchange(text, {}); }
};

// a: a trigger that stands still; b: a body that is put into it and out of it again.
TEST_F(PhysicsTest, TriggersHearWhoComesStaysAndGoes) {
  Diary diary;
  Collider& zone = Box("a", {});
  zone.SetTrigger(true);
  Collider& guest = Ball("b", {5, 0, 0}, 0.2f);
  guest.node().Add<Body>().SetKinematic(true);
  Box("wall", {0.5f, 0, 0});  // without a body on either side nobody is told
  diary.Hear(zone.node());
  auto step = [&] {
    stage.Frame(0.02);
    return diary.Take();
  };
  EXPECT_EQ(step(), "");
  // The zone ends at 0.5 and the ball has a radius of 0.2: at 0.65 it reaches in to 0.45, at 0.75
  // it stops at 0.55.
  guest.node().SetPosition({0.65f, 0, 0});
  EXPECT_EQ(step(), "+ab ");
  EXPECT_EQ(step(), "=ab ");
  guest.node().SetPosition({0.75f, 0, 0});
  EXPECT_EQ(step(), "-ab ");
  EXPECT_EQ(step(), "");
  guest.node().SetPosition({0.65f, 0, 0});
  EXPECT_EQ(step(), "+ab ");
  guest.SetEnabled(false);
  EXPECT_EQ(step(), "-ab ");
  guest.SetEnabled(true);
  EXPECT_EQ(step(), "+ab ");
  guest.Ignore(zone);
  EXPECT_EQ(step(), "-ab ");
  guest.Ignore(zone, false);
  EXPECT_EQ(step(), "+ab ");
  DestroyNow(guest.node());
  // The guest was destroyed before this step, yet its name can still be read when the end is told.
  EXPECT_EQ(step(), "-ab ");
  EXPECT_EQ(step(), "");
}

TEST_F(PhysicsTest, AHandlerMayEndWhatTouches) {
  struct Eater : Object {
    int eaten = 0, left = 0;
    void Eat(const Contact& contact) {
      ++eaten;
      // Destroys a node while contacts of the same step are still waiting to be told; all 50 must
      // arrive nevertheless.
      DestroyNow(contact.other.node());
    }
    void Leave(const Contact&) { ++left; }
  } eater;
  Collider& zone = Box("zone", {});
  zone.SetTrigger(true);
  zone.node().Add<Contacts>().began.Listen(&eater, &Eater::Eat);
  zone.node().Get<Contacts>()->ended.Listen(&eater, &Eater::Leave);
  for (int i = 0; i < 50; ++i) Ball("ball", {}, 0.1f).node().Add<Body>().SetKinematic(true);
  stage.Frame(0.02);
  EXPECT_EQ(eater.eaten, 50);
  stage.Frame(0.02);
  stage.Frame(0.02);
  EXPECT_EQ(eater.left, 50);
  Ball("last", {}, 0.1f).node().Add<Body>().SetKinematic(true);
  // Now the handler destroys the node that owns the Contacts calling it.
  zone.node().Get<Contacts>()->began.Listen(&eater, [](const Contact& contact) { DestroyNow(contact.own.node()); });
  stage.Run(0.1f);
  EXPECT_FALSE(stage.Has("zone"));
}

TEST_F(PhysicsTest, SolidContactsAreToldOnBothSides) {
  Diary diary;
  Collider &floor = Box("f", {0, -0.5f, 0}, {20, 1, 20}), &box = Box("b", {0, 0.55f, 0});
  Free(box);
  diary.Hear(floor.node());
  diary.Hear(box.node());
  for (int i = 0; i < 20 && diary.text.empty(); ++i) stage.Frame(0.02);
  std::string first = diary.Take();
  // Both sides are told, in no fixed order.
  EXPECT_TRUE(first == "+fb +bf " || first == "+bf +fb ") << first;
  stage.Run(3);  // also while it sleeps
  diary.Take();
  stage.Frame(0.02);
  // Entries for + and = are equally long, so the same size means that both sides are still told,
  // even by a box at rest.
  EXPECT_EQ(diary.Take().size(), first.size());
  box.node().SetPosition({0, 3, 0});
  stage.Frame(0.02);
  EXPECT_EQ(diary.Take().substr(0, 1), "-");
  stage.Run(3);
  floor.node().SetActive(false);
  diary.Take();
  stage.Frame(0.02);
  // The floor is switched off and hears nothing more; the box alone is told.
  EXPECT_EQ(diary.Take(), "-bf ");
}

TEST_F(PhysicsTest, IgnoredPairsAndLayersPassThrough) {
  Collider& floor = Box("floor", {0, -0.5f, 0}, {20, 1, 20});
  floor.node().layer = 7;
  Collider &ignores = Box("ignores", {0, 1, 0}), &excludes = Box("excludes", {3, 1, 0}),
           &rests = Box("rests", {-3, 1, 0});
  for (Collider* collider : {&ignores, &excludes, &rests}) Free(*collider);
  // They come to rest first, so the two changes below have to end contacts that already exist and
  // set the bodies falling again.
  stage.Run(2);
  ignores.Ignore(floor);
  excludes.SetExcludedLayers(1u << 7);
  stage.Run(1);
  EXPECT_LT(ignores.node().position().y, -2);
  EXPECT_LT(excludes.node().position().y, -2);
  EXPECT_NEAR(rests.node().position().y, 0.5f, 0.01f);
}

TEST_F(PhysicsTest, AMoverWalksOnMeshesAndTellsWhatItBumpsInto) {
  Node& floor = stage.Add("floor");
  floor.SetPosition({-5, 0, -5});
  floor.Add<Collider>().SetMesh(Squares(20), false);
  floor.SetLocalScale({-1, 1, 1});  // mirrored, its upper side is still the upper one
  floor.SetPosition({15, 0, -5});
  Free(Box("crate", {0, 0.5f, 3}));
  Node& person = stage.Add("person");
  person.SetPosition({0, 0.5f, 0});
  // The lower end of the shape is 0.92 - 1.8 / 2 = 0.02 above the node. The node comes to rest at
  // 0, so the mover keeps that gap to the ground.
  Mover& mover = person.Add<Mover>([](Mover& made) { made.SetShape({0, 0.92f, 0}, 0.3f, 1.8f); });
  person.AddChild("hand").Add<Collider>().SetBall({0, 1, 0.4f}, 0.1f);  // its own: never in the way
  struct Ear : Object {
    std::string text;
    void Hear(const Mover::Bump& bump) {
      // The floor has no body, so bumps against it are not written down.
      if (bump.body) text += bump.collider.node().name;
    }
  } ear;
  mover.bumped.Listen(&ear, &Ear::Hear);
  EXPECT_FALSE(mover.onGround());
  for (int i = 0; i < 60; ++i) {
    stage.Frame();
    mover.Move({0, -0.05f, 0});
  }
  EXPECT_TRUE(mover.onGround());
  EXPECT_NEAR(person.position().y, 0, 0.001f);
  for (int i = 0; i < 60; ++i) {
    stage.Frame();
    // Sixty of these would go 3 metres, but the crate's front stands at 2.5.
    mover.Move({0, -0.05f, 0.05f});
  }
  EXPECT_FALSE(ear.text.empty());
  EXPECT_EQ(ear.text.substr(0, 5), "crate");
  EXPECT_LT(person.position().z, 2.5f);
  // Put somewhere, it is exactly there.
  mover.SetEnabled(false);
  person.SetPosition({4, 1.234f, 4});
  mover.SetEnabled(true);
  stage.Frame();
  EXPECT_EQ(person.position(), (Vector3{4, 1.234f, 4}));
  // Queries find the mover itself, at the place where it was put.
  EXPECT_EQ(Met({{4, 2, 0}, Forward}), "person");
}

TEST_F(PhysicsTest, WhoeverKeepsAnswersHearsWhereThingsMoved) {
  Collider& box = Box("box", {});
  Physics::Synchronize();
  uint64_t seen = Physics::MoveCount();
  // Goes through the moves noted since the last call and tells whether one of them covers (x, 0,
  // 0). It leaves seen at the end, and it has to be called often enough: old moves are dropped,
  // and GetMove then gives null, as the last check shows.
  const auto moved = [&](float x) {
    Physics::Synchronize();
    bool found = false;
    for (; seen < Physics::MoveCount(); ++seen) found = found || Physics::GetMove(seen)->bounds.Contains({x, 0, 0});
    return found;
  };
  EXPECT_FALSE(moved(0));
  for (const float from : {0.0f, 5.0f}) {  // it leaves one place and comes to another
    box.node().SetPosition({5, 0, 0});
    EXPECT_TRUE(moved(from));
    box.node().SetPosition({});
    moved(0);
  }
  box.node().SetActive(false);
  EXPECT_TRUE(moved(0));
  for (int i = 0; i < 2000; ++i) {
    box.node().SetActive(i % 2 == 0);
    Physics::Synchronize();
  }
  EXPECT_FALSE(Physics::GetMove(seen)) << "too long ago";
}

TEST_F(PhysicsTest, BrokenPosesAndMeshesCostOneLineAndNothingElse) {
  Collider& lost = Box("lost", {});
  Body& body = Free(lost);
  // A position that is no number takes the collider out of sight: rays pass and its bounds are
  // empty. A sound position brings it back.
  lost.node().SetPosition({std::nanf(""), 0, 0});
  Box("far", {0, 0, 5});
  stage.Run(0.1f);
  EXPECT_EQ(Met(Ahead), "far");
  EXPECT_TRUE(lost.bounds().Empty());
  lost.node().SetPosition({});
  body.SetKinematic(true);
  EXPECT_EQ(Met(Ahead), "lost");
  lost.SetMesh(MeshShape::Of({}, {}), false);
  EXPECT_EQ(Met(Ahead), "far");
  lost.SetMesh(nullptr, true);
  stage.Run(0.1f);
  Physics::Hit hit;
  // A ray without a direction, or with a start that is no number, meets nothing.
  EXPECT_FALSE(Physics::Cast({{}, {}}, hit));
  EXPECT_FALSE(Physics::Cast({{std::nanf(""), 0, 0}, Forward}, hit));
}

}  // namespace
