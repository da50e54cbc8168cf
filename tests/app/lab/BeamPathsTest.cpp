// Where light goes on the optics bench, by the laws of reflection and refraction.
#include <gtest/gtest.h>

#include "app/lab/optics/BeamPaths.h"

using namespace Quelt::Interactables;

namespace {

using Kind = OpticKind;

// Snell's law for light that enters from air: 30 degrees into an index of 1.5 gives asin(0.5 /
// 1.5), about 19.5 degrees.
float Bent(float degrees, float index) { return std::asin(std::sin(degrees * ToRadians) / index) * ToDegrees; }

// The beam starts one unit before the origin at height 1, so an optic at {0, 1, 0} is met after a
// distance of 1. GoogleTest builds a new fixture for each test, but within a test changes to the
// beam, the wall and the optics stay until they are set again.
struct BeamPathsTest : testing::Test {
  BeamPaths::Beam beam{.from = {0, 1, -1}, .direction = Forward};
  std::vector<Optic> optics;
  float wall = 1000;  // how far the room is
  BeamPaths paths;

  // The room is asked how far a ray may go and answers with the wall's distance, whatever the
  // ray's start or direction. Tests trace repeatedly and count on finding only the latest results
  // in paths.
  void Trace() {
    paths.Trace(beam, optics, [this](const Ray&, float most) { return std::min(wall, most); });
  }
  // Turned about the upright axis, to the right seen from above.
  static Matrix4 At(Vector3 place, float heading = 0, Vector3 scale = One) {
    return Matrix4::Pose(place, Quaternion::Around(Up, heading), scale);
  }
  // Heading 0 faces along the beam and shows it the back, 180 faces the beam. The reference holds
  // only until optics grows or is cleared.
  Optic& Mirror(Vector3 place, float heading, float reflects = 1) {
    const Quaternion turned = Quaternion::Around(Up, heading);
    optics.push_back({.kind = Kind::Mirror,
                      .shape = OpticShape::Sheet(place, turned * Right * 0.05f, turned * Up * 0.05f),
                      .reflects = reflects});
    return optics.back();
  }
  // An index is stored for each colour, so one block can be traced with several colours without
  // being rebuilt.
  Optic& Block(const BlockForm& form, const Matrix4& pose, const char* material = "glass", float custom = 1.5f) {
    Optic optic{.kind = Kind::Refractor, .shape = OpticShape::Block(std::make_shared<BlockForm>(form), pose)};
    for (size_t i = 0; i < LabLight::Colours.size(); ++i)
      optic.indices[i] = LabLight::Index(material, custom, LabLight::Wavelength(LabLight::Colours[i]));
    optics.push_back(optic);
    return optics.back();
  }
  // The front face lies at z = 0, not the middle, so a pose places the face the beam meets first.
  // A second slab touches the first when moved on by its thickness.
  static BlockForm Slab(float thick) { return BlockForm::Box({{-0.1f, -0.1f, 0}, {0.1f, 0.1f, thick}}); }
  // The strongest ray that leaves everything behind.
  Vector3 Last() const {
    const BeamPaths::Segment* last = nullptr;
    for (const BeamPaths::Segment& one : paths.segments) {
      if (Distance(one.a, one.b) > 3 && (!last || one.intensity > last->intensity)) last = &one;
    }
    return last ? (last->b - last->a).Unit() : Vector3{};
  }
  // Degrees from Forward, growing to the right as in At, so headings of light and of optics can be
  // compared directly.
  static float Heading(Vector3 direction) { return std::atan2(direction.x, direction.z) * ToDegrees; }
};

TEST_F(BeamPathsTest, MirrorsSendItBackAtTheSameAngle) {
  for (const float turned : {0.0f, 15.0f, 45.0f, 80.0f}) {
    optics.clear();
    Mirror({0, 1, 0}, 180 + turned);
    Trace();
    ASSERT_EQ(paths.marks.size(), 1u);
    EXPECT_NEAR(paths.marks[0].angleIn, turned, 0.02f);
    EXPECT_NEAR(paths.marks[0].angleOut, turned, 0.02f);
    // Turning a mirror turns the light twice as far: at 45 the light leaves at 180 + 90 = 270,
    // which Heading gives as -90. Wrapping the difference makes the two equal.
    EXPECT_NEAR(WrapDegrees(Heading(Last()) - 180 - 2 * turned), 0, 0.01f) << turned;
  }
  optics.clear();
  Mirror({0, 1, 0}, 0);
  Trace();
  EXPECT_EQ(paths.segments.size(), 1u) << "its back is dark";
}

TEST_F(BeamPathsTest, AHalfMirrorSplitsLightFromBothSides) {
  for (const float heading : {45.0f, 225.0f}) {
    optics.clear();
    Mirror({0, 1, 0}, heading, 0.5f);
    beam.bounces = 1;
    Trace();
    // One segment arrives, one is reflected and one passes through.
    ASSERT_EQ(paths.segments.size(), 3u) << heading;
    EXPECT_FLOAT_EQ(paths.segments[1].intensity, 0.5f);
    EXPECT_FLOAT_EQ(paths.segments[2].intensity, 0.5f);
  }
  // The mirror from the last pass is still there. Without bounces the reflected segment goes,
  // while the arriving and the passing one stay.
  beam.bounces = 0;
  Trace();
  EXPECT_EQ(paths.segments.size(), 2u) << "what passes hasn't bounced";
}

TEST_F(BeamPathsTest, BetweenTwoMirrorsItBouncesAsOftenAsAllowed) {
  Mirror({0, 1, 0}, 180);
  Mirror({0, 1, -1.1f}, 0);
  Trace();
  // Sixteen bounces leave a mark each, and the first segment comes on top of the sixteen that
  // follow them.
  EXPECT_EQ(paths.segments.size(), 17u);
  EXPECT_EQ(paths.marks.size(), 16u);
  // The range covers the whole path, not one segment: 1 is used up to the first mirror, and the 1
  // that is left doesn't reach the second, 1.1 away.
  beam.range = 2;
  Trace();
  EXPECT_EQ(paths.segments.size(), 2u);
}

TEST_F(BeamPathsTest, SlabsShiftItAndPrismsBendIt) {
  // This wavelength has to be that of the beam's default colour, as Block takes its indices from
  // the colours.
  const float index = LabLight::Index("glass", 0, 650);
  Block(Slab(0.05f), At({0, 1, 0}, 30));
  Trace();
  // The two faces are parallel, so the second undoes the bend of the first and only a sideways
  // shift remains.
  EXPECT_NEAR(Heading(Last()), 0, 0.01f);
  ASSERT_GE(paths.marks.size(), 2u);
  EXPECT_NEAR(paths.marks[0].angleIn, 30, 0.01f);
  EXPECT_NEAR(paths.marks[0].angleOut, Bent(30, index), 0.01f);

  // In the middle of the way through an equal-sided prism, light runs level with its base. Then it is bent least.
  const float side = 0.1f, high = side * std::sqrt(0.75f);
  const BlockForm prism = BlockForm::Upright({{-side / 2, -high / 3}, {side / 2, -high / 3}, {0, high * 2 / 3}}, 0.06f);
  float before = 0;
  for (const size_t colour : {0u, 1u, 2u, 3u}) {
    const float own = LabLight::Index("glass", 0, LabLight::Wavelength(LabLight::Colours[colour]));
    // Least deviation is 2 asin(n sin(A / 2)) - A. With A = 60 the inner sine is one half, so an
    // index of 1.5 gives about 37.2 degrees.
    const float least = 2 * std::asin(own / 2) * ToDegrees - 60;
    optics.clear();
    Block(prism, At({0, 1, 0}));
    beam.colour = colour;
    // The base runs along x, heading 90. Half of the bend happens on entering and half on leaving,
    // so the light has to arrive half of it short of 90.
    beam.direction = Quaternion::Around(Up, 90 - least / 2) * Forward;
    beam.from = Vector3{0, 1, 0} - beam.direction;
    Trace();
    const float bent = std::abs(WrapDegrees(Heading(Last()) - (90 - least / 2)));
    EXPECT_NEAR(bent, least, 0.05f) << colour;
    // The colours have to be listed by rising index, as each is compared with the one before it.
    EXPECT_GT(bent, before + 0.2f) << "violet is bent more than red";
    before = bent;
  }
}

TEST_F(BeamPathsTest, AHalfDiscIsTrulyRound) {
  // Whatever comes to the middle of its flat side through the curved one isn't bent there.
  for (float angle = -40; angle <= 40; angle += 7) {
    optics.clear();
    Block(BlockForm::HalfDisc(0.05f, 0.06f), At({0, 1, 0}));
    beam.direction = Quaternion::Around(Up, 180 + angle) * Forward;
    // The beam is aimed at the middle of the flat side from the round side. It runs along a
    // radius, meets the curve head on and goes straight in, so only the flat side bends it.
    beam.from = Vector3{0, 1, 0} - beam.direction;
    Trace();
    const float index = LabLight::Index("glass", 0, 650),
                out = std::asin(std::sin(angle * ToRadians) * index) * ToDegrees;
    EXPECT_NEAR(WrapDegrees(Heading(Last()) - 180), out, 0.03f) << angle;
  }
  // Beyond the critical angle nothing gets out there.
  beam.direction = Quaternion::Around(Up, 180 + 45) * Forward;
  beam.from = Vector3{0, 1, 0} - beam.direction;
  Trace();
  // The first mark is where light enters through the curve, the second where it meets the flat
  // side.
  ASSERT_GE(paths.marks.size(), 2u);
  EXPECT_EQ(paths.marks[1].Words(), "θi 45°  (total)");
  // Heading 225 thrown back by the flat side becomes -45, and along a radius it leaves the curve
  // unbent.
  EXPECT_NEAR(WrapDegrees(Heading(Last()) + 45), 0, 0.05f);
}

TEST_F(BeamPathsTest, ParallelRaysMeetBehindAHalfDisc) {
  Block(BlockForm::HalfDisc(0.05f, 0.06f), At({0, 1, 0}));
  beam.rays = 5;
  Trace();
  std::vector<float> meet;  // where they cross the axis
  for (const BeamPaths::Segment& one : paths.segments) {
    // Keeps what leaves the curved side: weak reflections go, and so does light before or inside
    // the glass, which starts at z = 0 or earlier. The middle ray stays on the axis and has no
    // crossing to compute.
    if (one.intensity < 0.8f || one.a.z < 0.01f || std::abs(one.a.x) < 0.001f) continue;
    meet.push_back(one.a.z - one.a.x * (one.b.z - one.a.z) / (one.b.x - one.a.x));
  }
  ASSERT_EQ(meet.size(), 4u);
  // The focus lies radius / (n - 1) behind the top of the curve, which is itself 0.05 from the
  // flat side: 0.15 for an index of 1.5. That holds for rays close to the axis. Those further out
  // cross a little sooner, hence the wide tolerance.
  const float focus = 0.05f + 0.05f / (LabLight::Index("glass", 0, 650) - 1);
  for (const float where : meet) EXPECT_NEAR(where, focus, 0.012f);
}

TEST_F(BeamPathsTest, WhatTouchesIsMet) {
  const float glass = LabLight::Index("glass", 0, 650), water = LabLight::Index("water", 0, 650);
  // Water, and glass right behind it: from index to index.
  Block(Slab(0.05f), At({0, 1, 0}, 40), "water");
  Block(Slab(0.05f), At(Quaternion::Around(Up, 40) * Forward * 0.05f + Up, 40));
  optics[0].showsReflected = optics[1].showsReflected = false;
  Trace();
  // Three marks, not four: the shared face counts once, as a step from water to glass with no air
  // between.
  ASSERT_EQ(paths.marks.size(), 3u);
  EXPECT_NEAR(paths.marks[0].angleOut, Bent(40, water), 0.02f);
  EXPECT_NEAR(paths.marks[1].angleIn, Bent(40, water), 0.02f);
  // Through parallel layers n sin(angle) stays the same, so the angle in glass is the one light
  // would have had coming straight from air.
  EXPECT_NEAR(paths.marks[1].angleOut, Bent(40, glass), 0.02f);
  EXPECT_NEAR(Heading(Last()), 0, 0.02f);

  // A mirror pressed against a block.
  for (const float apart : {-0.00005f, 0.0f, 0.00005f}) {
    optics.clear();
    Block(Slab(0.05f), At({0, 1, 0}));
    Mirror({0, 1, 0.05f + apart}, 180);
    Trace();
    EXPECT_NEAR(WrapDegrees(Heading(Last()) - 180), 0, 0.01f) << apart;
  }
  // One filter on the other dims it twice, not for ever.
  optics.assign(2, {.kind = Kind::Filter, .shape = OpticShape::Sheet(Up, Right * 0.05f, Up * 0.05f)});
  Trace();
  ASSERT_EQ(paths.segments.size(), 3u);
  EXPECT_FLOAT_EQ(paths.segments.back().intensity, 0.85f * 0.85f);
}

TEST_F(BeamPathsTest, NoLightIsMadeOrLost) {
  Block(Slab(0.05f), At({0, 1, 0}, 60));
  Trace();
  ASSERT_GE(paths.segments.size(), 3u);
  const float thrown =
      LabLight::Reflected(Forward, Quaternion::Around(Up, 60) * -Forward, 1, LabLight::Index("glass", 0, 650));
  EXPECT_GT(thrown, 0.08f);
  // The second segment is the light inside the glass, which keeps what the face didn't throw back.
  EXPECT_NEAR(paths.segments[1].intensity, 1 - thrown, 1e-4f);
  optics.clear();
  Block(Slab(0.05f), At({0, 1, 0}, 60), "air");
  Block(Slab(0.05f), At({0, 1, 0.3f}, 60), "custom", 1);
  // Where the index doesn't change there is nothing to reflect or bend, so not even a surface may
  // split the path. The loop leaves beam.colour at 4, so set it again before tracing anything
  // after it.
  for (beam.colour = 0; beam.colour < 4; ++beam.colour) {
    Trace();
    EXPECT_EQ(paths.segments.size(), 1u) << "blocks of air leave light alone";
  }
}

TEST_F(BeamPathsTest, FiveRaysGetThroughThreeBlocks) {
  for (const float z : {0.0f, 0.1f, 0.2f}) Block(Slab(0.03f), At({0, 1, z}, 20));
  beam.rays = 5;
  Trace();
  // Six faces that each throw back about 4 percent leave some 0.78 of a ray, so 0.5 tells those
  // that get through from reflections. An end beyond z = 10 shows that they left the last block.
  EXPECT_EQ(std::ranges::count_if(paths.segments, [](const auto& one) { return one.intensity > 0.5f && one.b.z > 10; }),
            5);
}

TEST_F(BeamPathsTest, StretchedBlocksBendAsTheyLook) {
  // A cube made twice as long along z, with a slanting cut: its normals turn the other way than its edges.
  const BlockForm wedge = BlockForm::Upright({{-0.1f, 0}, {0.1f, 0}, {0.1f, 0.1f}, {-0.1f, 0.05f}}, 0.1f);
  Block(wedge, At({0, 1, 0}, 0, {1, 1, 2}));
  // Doubled along z, the back face rises 0.1 over a width of 0.2, about 26.6 degrees. Stretching
  // its normal like a point would give about 7.1 instead. The front face is met head on, so only
  // this slant bends the light.
  const float slant = std::atan2(0.1f, 0.2f) * ToDegrees, index = LabLight::Index("glass", 0, 650);
  Trace();
  const float out = std::asin(std::sin(slant * ToRadians) * index) * ToDegrees;
  EXPECT_NEAR(std::abs(Heading(Last())), out - slant, 0.02f);
}

TEST_F(BeamPathsTest, FiltersTargetsAndWallsEndIt) {
  // -Right turns the front towards the beam, like a mirror at heading 180. The sheet reaches
  // 0.0275 to either side of its centre, so moved by 0.02 it is still hit, and moved by 0.03 it is
  // missed.
  const auto sheet = [](Kind kind, float x = 0) {
    return Optic{.kind = kind,
                 .shape = OpticShape::Sheet({x, 1, 0}, -Right * 0.0275f, Up * 0.0275f, kind == Kind::Target)};
  };
  const struct {
    Optic optic;
    size_t segments, touches;
    const char* why;
  } cases[]{{sheet(Kind::Target), 1, 1, "its front"},
            {sheet(Kind::Target, 0.02f), 1, 1, "near its rim"},
            {sheet(Kind::Target, 0.03f), 1, 0, "beside it"},
            {sheet(Kind::Filter), 2, 0, "red passes red"},
            {sheet(Kind::Blocker), 1, 0, "an obstacle"}};
  for (const auto& [optic, segments, touches, why] : cases) {
    optics = {optic};
    Trace();
    EXPECT_EQ(paths.segments.size(), segments) << why;
    EXPECT_EQ(paths.touches.size(), touches) << why;
  }
  optics = {sheet(Kind::Filter)};
  beam.colour = 1;
  Trace();
  EXPECT_EQ(paths.segments.size(), 1u) << "red absorbs green";
  optics = {sheet(Kind::Target)};
  // The wall now stands half a unit from the beam's start at z = -1, before the target at z = 0.
  wall = 0.5f;
  Trace();
  EXPECT_TRUE(paths.touches.empty()) << "a wall stands before it";
  EXPECT_FLOAT_EQ(paths.segments[0].b.z, -0.5f);
}

}  // namespace
