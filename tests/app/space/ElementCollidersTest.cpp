/*
 * Checks what can be bumped into on an element, mostly by casting rays at it. ChildRec gives the
 * visible parts boxes or convex hulls; a QueltHull chosen in the props stands in for them and
 * switches them off while it is worn. Shapes are built in the background, so the fixture's Build
 * and Wear let workers and frames finish before a ray is cast. Whether a thing rests, may fall or
 * is a trigger changes which shapes count, and several tests switch between these states without
 * building anew.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/physics/PartColliders.h"
#include "app/space/physics/QueltHull.h"
#include "app/space/physics/QueltHullGeometry.h"
#include "app/space/physics/QueltModelColliders.h"
#include "base/Workers.h"
#include "engine/physics/Body.h"
#include "engine/physics/Physics.h"
#include "engine/shapes/MeshShape.h"
#include "tests/support/engine/Stage.h"

namespace {

// A frame of three beams around a way through, as a single mesh.
Own<Mesh> Doorway() {
  auto mesh = Make<Mesh>("Doorway");
  // The posts fill x from 0.8 to 1.2 on either side up to y 2, and the beam lies on top. Fronts
  // are at z -0.2, so a ray from z -2 stops after 1.8, while one at (0, 1) goes through.
  for (auto [place, size] : {std::pair(Vector3{-1, 1, 0}, Vector3{0.4f, 2, 0.4f}),
                             {{1, 1, 0}, {0.4f, 2, 0.4f}},
                             {{0, 2.2f, 0}, {2.4f, 0.4f, 0.4f}}}) {
    mesh->Append(*Mesh::Box(), Matrix4::Pose(place, {}, size));
  }
  mesh->Changed();
  return mesh;
}

class ElementCollidersTest : public testing::Test {
 protected:
  Stage stage{StartQuelt};
  Node& root = stage.Add("Element");
  // Members are made in the order they stand here: Make uses root, which needs the stage, so these
  // lines can't be swapped.
  RuntimeMadeObject& element = Make();
  Node& part = root.AddChild("Part");

  RuntimeMadeObject& Make() {
    root.Add<Body>([](Body& body) { body.SetKinematic(true); });
    root.Add<NetworkGrabbing>();
    return root.Add<RuntimeMadeObject>();
  }
  void Show(const Own<Mesh>& mesh) {
    part.Add<MeshRenderer>([&](MeshRenderer& shown) { shown.SetMesh(mesh); });
    Build();
  }
  void Build() {
    element.ChildRec().Forget();
    Wait();
  }
  void Wait(double seconds = 0.1) {
    // Work in the background first, then frames in which its results are put to use; these may
    // start more work, hence the second round.
    Workers::Finish();
    stage.Run(seconds);
    Workers::Finish();
    stage.Run(0.05);
  }
  void Wear(QueltElementProps props) {
    QueltHull::Apply(root, props);
    Wait();
  }
  // How far one gets along z from two metres before it, at a height and beside the middle.
  float Reach(float x, float y) {
    // 4 is the length of the ray and means nothing was in the way. Unit shapes at the origin have
    // their front at z -0.5, which gives 1.5. Triggers don't count as hits.
    Physics::Hit hit;
    return Physics::Cast({{x, y, -2}, Forward}, hit, 4, {Physics::Filter::All, Physics::Filter::Pass}) ? hit.distance
                                                                                                       : 4;
  }
  QueltHull* Hull() { return root.Get<QueltHull>(); }
};

}  // namespace

TEST_F(ElementCollidersTest, PartsAreBumpedIntoAsBoxesOrHulls) {
  element.isBoxCollider = true;
  Show(Mesh::Sphere());
  EXPECT_EQ(part.Get<Collider>()->kind(), Collider::Kind::Box);
  EXPECT_NEAR(Reach(0.45f, 0.45f), 1.5f, 0.01f);  // the corner of the box
  element.isBoxCollider = false;
  Build();
  EXPECT_EQ(part.Get<Collider>()->kind(), Collider::Kind::Convex);
  // (0.45, 0.45) lies 0.64 from the axis, outside the sphere's radius of 0.5, so only the box had
  // something there.
  EXPECT_EQ(Reach(0.45f, 0.45f), 4);
  EXPECT_NEAR(Reach(0, 0), 1.5f, 0.02f);
  EXPECT_EQ(root.AllBelow<Collider>().size(), 1u);
}

TEST_F(ElementCollidersTest, WhatIsFlatGetsAThinBox) {
  auto of = [](std::vector<Vector3> corners) {
    auto mesh = ::Make<Mesh>();
    mesh->positions = std::move(corners);
    mesh->SetTriangles({0, 1, 2});
    mesh->Changed();
    return mesh;
  };
  EXPECT_FALSE(PartColliders::CanHull(*Mesh::Quad()));
  EXPECT_TRUE(PartColliders::CanHull(*Mesh::Box()));
  EXPECT_TRUE(PartColliders::CanHull(*of({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}})));
  EXPECT_FALSE(PartColliders::CanHull(*of({{0, 0, 0}, {1, 1, 1}, {2, 2, 2}, {3, 3, 3}})));
  EXPECT_FALSE(PartColliders::CanHull(*of({{0, 0, 0}, {1, 0, 1}, {0, 1, 1}, {1, 1, 2}})));  // in a slanting plane
  element.isBoxCollider = false;
  Show(Mesh::Quad());
  // A quad encloses no volume, so it gets a box although hulls were asked for.
  EXPECT_EQ(part.Get<Collider>()->kind(), Collider::Kind::Box);
  EXPECT_GE(part.Get<Collider>()->size().z, 0.005f);
}

TEST_F(ElementCollidersTest, AShapeIsWornInPlaceOfTheParts) {
  Show(Mesh::Box());
  Collider& own = *part.Get<Collider>();
  QueltHull::Apply(root, {});
  EXPECT_FALSE(Hull());  // who never chose one has none

  struct Case {
    const char* hull;
    Vector3 size;
    float atTop, atMiddle;  // how far one gets
  };
  // The element is a metre large; sized shapes stand around (0, 1, 0).
  for (const Case& one :
       {Case{"box", {2, 2, 1}, 1.5f, 1.5f}, Case{"sphere", {1, 2, 1}, 4, 1}, Case{"capsule", {1, 2, 0.5f}, 4, 1.5f}}) {
    QueltElementProps props;
    props.hull = one.hull;
    props.hullCy = 1;
    props.hullSx = one.size.x;
    props.hullSy = one.size.y;
    props.hullSz = one.size.z;
    Wear(props);
    EXPECT_FALSE(own.enabled());
    // Sphere: half the longest side, 2, gives radius 1 and a front at 1. Capsule: radius 0.5 from
    // x. Both are round at the top and miss the ray at (0.45, 1.95), where the box still stops it
    // at 1.5.
    EXPECT_NEAR(Reach(0.45f, 1.95f), one.atTop, 0.02f) << one.hull;
    EXPECT_NEAR(Reach(0, 1), one.atMiddle, 0.02f) << one.hull;
  }
  QueltElementProps props;
  props.hull = "box";  // as large as what is seen
  Wear(props);
  Vector3 centre, size;
  ASSERT_TRUE(Hull()->TryShape(centre, size));
  EXPECT_EQ(size, One);
  Hull()->Preview({0, 0, 0}, {3, 3, 3});
  // Applying props during a preview must not end it: the box of 3 still reaches x 1.5 and z -1.5,
  // so the ray at 1.4 stops after 0.5.
  QueltHull::Apply(root, props);
  EXPECT_NEAR(Reach(1.4f, 0), 0.5f, 0.01f);
  Hull()->EndPreview();
  EXPECT_EQ(Reach(1.4f, 0), 4);

  element.isTrigger = true;
  Hull()->Reassert();
  EXPECT_EQ(Reach(0, 0), 4);
  element.isTrigger = false;
  Build();  // what the parts get anew stands aside as well
  EXPECT_FALSE(part.Get<Collider>()->enabled());
  // Only the worn shape is enabled here, so this takes it away and leaves those of the parts,
  // which stand aside. The hull has to notice by itself.
  for (Collider* made : root.AllBelow<Collider>()) {
    if (made->enabled()) DestroyNow(*made);
  }
  stage.Run(1);
  EXPECT_NEAR(Reach(0, 0), 1.5f, 0.01f);  // back again
  Wear({});
  EXPECT_TRUE(part.Get<Collider>()->enabled());
  EXPECT_EQ(root.AllBelow<Collider>().size(), 1u);
}

TEST_F(ElementCollidersTest, ARampRisesWhereItSays) {
  Vector3 none, half = One;
  EXPECT_EQ(QueltHullGeometry::Place(1, {-1, 1, 1}, none, half), (Vector3{1, 1, 1}));
  // Directions count round in fours: 7 and -1 both mean 3.
  EXPECT_EQ(QueltHullGeometry::Place(7, {-1, 1, 1}, none, half), QueltHullGeometry::Place(-1, {-1, 1, 1}, none, half));
  Show(Mesh::Box());
  const Vector3 high[] = {{0, 0, 0.9f}, {0.9f, 0, 0}, {0, 0, -0.9f}, {-0.9f, 0, 0}};
  for (int rises = 0; rises < 4; ++rises) {
    QueltElementProps props;
    props.hull = "ramp";
    // Given as -4 to -1, which must rise like 0 to 3: towards +z, +x, -z, -x. The ramp spans -1 to
    // 1, so 0.9 towards the high side it is 0.9 high, and -0.9 on the other.
    props.hullRampDir = rises - 4;
    props.hullSx = props.hullSy = props.hullSz = 2;
    Wear(props);
    for (float side : {1.0f, -1.0f}) {
      Physics::Hit hit;
      ASSERT_TRUE(Physics::Cast({high[rises] * side + Up * 3, -Up}, hit));
      EXPECT_NEAR(hit.point.y, 0.9f * side, 0.01f) << rises;
    }
  }
}

// At rest one walks through a doorway; once it may move, each part has a hull.
TEST_F(ElementCollidersTest, ExactShapesLeaveDoorwaysOpen) {
  Show(Doorway());
  EXPECT_LT(Reach(0, 1), 4);
  QueltElementProps props;
  props.hull = "mesh";
  Wear(props);
  EXPECT_EQ(Hull()->Wearing(), "exact");
  EXPECT_EQ(Reach(0, 1), 4);
  EXPECT_NEAR(Reach(1, 1), 1.8f, 0.01f);
  root.Get<NetworkGrabbing>()->gravityStatus = true;
  // Workers aren't waited for, so the hulls aren't in place: the hollow shape is already off and
  // nothing has replaced it.
  stage.Run(0.1);
  EXPECT_EQ(Reach(1, 1), 4);  // hollow things never move
  root.Get<NetworkGrabbing>()->gravityStatus = false;
  stage.Run(0.1);
  EXPECT_NEAR(Reach(1, 1), 1.8f, 0.01f);  // it rests again
  root.Get<NetworkGrabbing>()->gravityStatus = true;
  Wait(1);
  // The whole doorway is one mesh and so one hull, which closes the opening at its front.
  EXPECT_NEAR(Reach(0, 1), 1.8f, 0.01f);
  root.Get<NetworkGrabbing>()->gravityStatus = false;
  Wait(1);
  EXPECT_EQ(Reach(0, 1), 4);
  EXPECT_NEAR(Reach(1, 1), 1.8f, 0.01f);
}

TEST_F(ElementCollidersTest, AModelMayBringShapesOfItsOwn) {
  part.Add<MeshRenderer>([&](MeshRenderer& shown) { shown.SetMesh(Mesh::Sphere()); });
  auto add = [&](const char* name, const Own<Mesh>& mesh) -> Node& {
    Node& node = part.AddChild(name);
    node.Add<MeshRenderer>([&](MeshRenderer& shown) { shown.SetMesh(mesh); });
    return node;
  };
  Node &door = add("COL_door", Doorway()), &sill = add("COL_sill", Mesh::Box());
  sill.SetLocalPose({0, -1, 0}, {}, {2, 0.2f, 0.4f});
  QueltModelColliders::Build(Ref<Node>(root), Ref<Node>(part)).Forget();
  EXPECT_FALSE(door.Get<Renderer>());  // nobody ever sees them
  Wait();
  Build();
  EXPECT_FALSE(part.Get<Collider>());
  EXPECT_EQ(door.Get<Collider>()->kind(), Collider::Kind::Hollow);
  EXPECT_EQ(sill.Get<Collider>()->kind(), Collider::Kind::Box);
  EXPECT_EQ(Reach(0, 1), 4);
  EXPECT_NEAR(Reach(1, 1), 1.8f, 0.01f);

  QueltHull::BeforeFree(root);
  // Made ready to fall: the hollow door goes, while the sill is a box and may stay.
  EXPECT_FALSE(door.Get<Collider>()->enabled());
  EXPECT_TRUE(sill.Get<Collider>()->enabled());
  EXPECT_NEAR(Reach(0, 0), 1.5f, 0.01f);  // a box around all of it
  stage.Run(0.5);                         // but it still rests
  EXPECT_TRUE(door.Get<Collider>()->enabled());
  element.isTrigger = true;
  stage.Run(0.5);
  EXPECT_EQ(Reach(1, 1), 4);
}

TEST_F(ElementCollidersTest, TheLastFormThatWasAskedForCounts) {
  part.Add<MeshRenderer>([](MeshRenderer& shown) { shown.SetMesh(Doorway()); });
  element.isBoxCollider = false;
  element.ChildRec().Forget();  // takes longer
  element.isBoxCollider = true;
  // The second request overtakes the slower first one, whose hull must not replace the box when it
  // is done.
  Build();
  EXPECT_EQ(part.Get<Collider>()->kind(), Collider::Kind::Box);
}

TEST_F(ElementCollidersTest, WhatHangsUnderItMindsItself) {
  Show(Mesh::Box());
  Node& cup = root.AddChild("Cup");
  cup.SetLocalPosition({3, 0, 0});
  cup.AddChild("Part").Add<MeshRenderer>([](MeshRenderer& shown) { shown.SetMesh(Mesh::Box()); });
  auto& other = cup.Add<RuntimeMadeObject>();
  other.ChildRec().Forget();
  Wait();
  const Ref<Collider> own(cup.Below<Collider>());

  element.isTrigger = true;
  Build();
  // The Ref would be empty if building the outer element had destroyed the collider of the cup.
  ASSERT_TRUE(own);
  EXPECT_FALSE(own->trigger());
  element.isTrigger = false;
  QueltElementProps props;
  props.hull = "exact";
  Wear(props);
  // The shape worn by the outer element leaves out the cup, which keeps its own collider at x 3.
  EXPECT_NEAR(Reach(3, 0), 1.5f, 0.01f);
  QueltHull::BeforeFree(cup);  // it falls off the table, which stays
  EXPECT_NEAR(Reach(0, 0), 1.5f, 0.01f);
}
