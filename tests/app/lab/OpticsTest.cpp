// The optics bench in a room: lasers, mirrors and targets as learners use them.
#include "app/Start.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/lab/core/LabLight.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/optics/LabBeamTrace.h"
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabOptic.h"
#include "app/lab/optics/LabTarget.h"
#include "app/lab/optics/OpticModels.h"
#include "base/Rects.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/PutLab.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Interactables;

namespace {

// Puts lasers, mirrors, targets and blocks on a bare stage and checks where light ends, what it
// lights and what is drawn or written beside it. Laser places a switched-on laser at the origin,
// End reads where its first stretch of light stops, and Traced counts how many lasers were traced
// during a span of time. Changes to devices show only after the stage has run, so each test
// alternates between changing something and letting time pass.
struct OpticsTest : testing::Test {
  Stage stage{StartQuelt};
  // Light runs along +x from here.
  LabObject& Laser(Json values = Json::object()) {
    values["on"] = true;
    return PutLab("laser", {}, -90, values);
  }
  static LabLaser& Of(LabObject& lab) { return *lab.node().Get<LabLaser>(); }
  static LabTarget& TargetOf(LabObject& lab) { return *lab.node().Get<LabTarget>(); }
  // The x coordinate serves as the length of the beam only while the laser stands at the origin
  // and shines along +x.
  static float End(LabObject& laser) { return Of(laser).paths->segments.front().b.x; }
  // The counter runs on across calls, so only the difference between before and after tells what
  // this span has caused.
  int Traced(double seconds) {
    const int before = LabBeamTrace::TracedLasers();
    stage.Run(seconds);
    return LabBeamTrace::TracedLasers() - before;
  }
};

TEST_F(OpticsTest, AMirrorTurnedRightLightsTheTargetAndCountsOnce) {
  Laser();
  LabObject& mirror = PutLab("mirror", {1, 0, 0}, 0, {{"step", "15"}});
  // With a hold of 1 the target must stay lit for a second before it counts: nothing is heard
  // after 0.5 seconds, and "red" is heard after 1.5.
  LabObject& target = PutLab("target", {1, 0, 1}, 180, {{"hold", 1}});
  std::vector<std::string> heard;
  LabTarget::Hit->Listen([&](LabTarget&, const std::string& colour) { heard.push_back(colour); });
  LabTarget::Lost->Listen([&](LabTarget&) { heard.push_back("lost"); });
  stage.Run(2);
  EXPECT_FALSE(TargetOf(target).IsLit());
  // Angles run against the clock, seen from above.
  mirror.Force("angle", 45);
  stage.Run(0.5);
  ASSERT_TRUE(TargetOf(target).IsLit());
  EXPECT_TRUE(heard.empty()) << "not long enough yet";
  stage.Run(1);
  EXPECT_EQ(heard, std::vector<std::string>{"red"});
  EXPECT_EQ(TargetOf(target).Hits(), 1);

  // Another device would find the hit among the values, and not count it anew.
  const Json kept = target.LiveValues();
  // Emptying the values and putting them back is how the hit arrives from elsewhere. The target is
  // still lit for two more seconds, longer than its hold, and yet the count must stay at 1.
  target.RestoreLive(Json::object());
  target.RestoreLive(kept);
  stage.Run(2);
  EXPECT_EQ(TargetOf(target).Hits(), 1);
  // A new hit needs the light to be lost first. Turning away gives "lost", and two seconds of
  // light after turning back make the second hit.
  mirror.Force("angle", 0);
  stage.Run(0.5);
  EXPECT_EQ(heard.back(), "lost");
  mirror.Force("angle", 45);
  stage.Run(2);
  EXPECT_EQ(TargetOf(target).Hits(), 2);
  LabTarget::ResetHits(target);
  EXPECT_EQ(TargetOf(target).Hits(), 0);
}

TEST_F(OpticsTest, AnglesAreReadFromWhereOneTurnsTheMirror) {
  Laser();
  LabObject& mirror = PutLab("mirror", {1, 0, 0}, 0);
  mirror.Force("angle", 45);
  mirror.Force("angles", true);
  Node& eye = stage.Add("Eye");
  eye.tag = "MainCamera";
  Camera& camera = eye.Add<Camera>();
  for (const float away : {0.8f, 2.0f, 3.8f}) {
    // The eye looks down at the mirror at about 30 degrees from each distance, so only the
    // distance differs between the rounds.
    const Vector3 from = Vector3{1, 0, 0} + Vector3{0, 0.5f, -0.85f}.Unit() * away;
    eye.SetLocalPose(from, Quaternion::Looking(Vector3{1, 0, 0} - from), One);
    stage.Run(0.3);
    const Node& words = stage.Find("Angle").Below<Label>()->node();
    const float letters = words.Get<Label>()->format().size;
    const Vector3 low = camera.ToScreen(words.position()), high = camera.ToScreen(words.world().Point({0, letters, 0}));
    // The letters must fill at least 0.9 * 13 / 900 = 0.013 of the screen's height, or 11.7 pixels
    // of 900, at all three distances. Words of a fixed size in the room would shrink as the eye
    // moves away.
    EXPECT_GT((high.y - low.y) / Screen::Size().y, 0.9f * 13 / 900) << away;
  }
  eye.SetPosition({1, 1, -8});
  stage.Run(0.3);
  EXPECT_FALSE(stage.Find("Angle").shown()) << "nobody reads them from there";
}

TEST_F(OpticsTest, EachSideOfABlockHasOneSignForAllOfItsRays) {
  Laser({{"rays", "5"}});
  LabObject& block = PutLab("refractor", {1, 0, 0}, 90, {{"shape", "half"}});
  block.Force("angles", true);
  Node& eye = stage.Add("Eye");
  eye.tag = "MainCamera";
  Camera& camera = eye.Add<Camera>();
  const Vector3 from{1, 0.7f, -0.7f};
  eye.SetLocalPose(from, Quaternion::Looking(Vector3{1, 0, 0} - from), One);
  stage.Run(0.5);
  std::vector<Rect> signs;
  std::vector<std::string> words;
  for (const Node* sign : stage.Find("Angles").children()) {
    // Hidden signs stay among the children, so they are passed over here and in the loop below.
    if (!sign->shown()) continue;
    signs.push_back(*Quelt::UI::ClearOfCards::AreaOf(*sign->Find("Plate")->Get<Box>(), camera));
    words.push_back(sign->Below<Label>()->layout().text());
  }
  ASSERT_EQ(signs.size(), 2u);
  EXPECT_FALSE(Overlap(signs[0], signs[1]));
  // The shorter text comes first: one line for the side that all rays meet head-on. The other has
  // two line breaks and so three lines for five rays, as rays with equal angles share a line.
  std::ranges::sort(words, {}, &std::string::size);
  EXPECT_EQ(words[0], "θi 0°  θr 0°");
  EXPECT_EQ(std::ranges::count(words[1], '\n'), 2) << words[1];
  for (const Node* sign : stage.Find("Angles").children()) {  // a dot for each line, in the colour of its ray
    if (!sign->shown()) continue;
    const Node& text = *sign->Find("Dot")->parent();
    const auto dots = std::ranges::count_if(text.children(), [](const Node* part) {
      return part->name == "Dot" && part->shown() && part->Get<Image>()->color() == LabLight::Tint("red");
    });
    EXPECT_EQ(dots, std::ranges::count(sign->Below<Label>()->layout().text(), '\n') + 1);
  }
}

// What play turns is a piece of it: the pose of the element is its maker's.
TEST_F(OpticsTest, AProtractorStaysAsItsMakerHasTurnedIt) {
  LabObject& protractor = PutLab("protractor", {}, 20, {{"angle", 30}});
  protractor.Force("angle", 50);
  stage.Run(1);
  EXPECT_NEAR(protractor.node().rotation().ToEuler().y, 20, 0.01f);
  EXPECT_GT(std::abs(protractor.node().Find("Turning")->localRotation().ToEuler().y), 1);
}

TEST_F(OpticsTest, AnObstacleCanBePressedWhereOneSeesIt) {
  const struct {
    const char* size;
    float edge;
  } cases[]{{"S", 0.04f}, {"M", 0.08f}, {"L", 0.15f}};
  for (const auto& [size, edge] : cases) {
    LabObject& obstacle = PutLab("obstacle", {}, {{"size", size}});
    stage.Run(0.1);
    // Casts along z, from 1 before the obstacle to 1 behind it. Size M must be hit at x = 0.07 and
    // missed at 0.09, so its collider ends within a centimetre of 0.08.
    const auto hits = [](float x) {
      Physics::Hit hit;
      return Physics::Cast({{x, 0.1f, -1}, Forward}, hit, 2);
    };
    EXPECT_TRUE(hits(edge - 0.01f)) << size;
    EXPECT_FALSE(hits(edge + 0.01f)) << size;
    DestroyNow(obstacle.node());
  }
}

TEST_F(OpticsTest, OnlyLightOfTheRightColourCounts) {
  Laser();
  // The target stands right in the red beam and has a hold of 0, so accepted light would count at
  // once. Only the colour can keep the hits at zero.
  LabObject& target = PutLab("target", {1, 0, 0}, -90, {{"accept", "green"}, {"hold", 0}});
  stage.Run(0.2);
  EXPECT_FALSE(TargetOf(target).IsLit());
  EXPECT_EQ(TargetOf(target).Hits(), 0);
}

TEST_F(OpticsTest, LightIsTracedAnewOnlyWhereSomethingChanged) {
  LabObject& laser = Laser();
  LabObject& obstacle = PutLab("obstacle", {3, 0, 5}, 90);
  stage.Run(0.5);
  EXPECT_EQ(Traced(1), 0);
  // From z = 5 to z = 4 the obstacle stays beside the beam, so nothing is traced. Moved to z = 0
  // it stands in the beam, and the one laser is traced once.
  obstacle.node().SetPosition({3, 0, 4});
  EXPECT_EQ(Traced(0.1), 0) << "beside the beam";
  obstacle.node().SetPosition({3, 0, 0});
  EXPECT_EQ(Traced(0.1), 1);
  EXPECT_NEAR(End(laser), 3, 0.02f);
  obstacle.node().SetPosition({3, 0, 4});
  stage.Run(0.1);

  Node& wall = stage.Add("Wall");
  wall.SetPosition({2, 0, 0});
  // The box is 0.1 thick around x = 2, so light has to end at its near face, 2 - 0.05 = 1.95.
  wall.Add<Collider>([](Collider& box) { box.SetBox({}, {0.1f, 2, 2}); });
  stage.Run(0.1);
  EXPECT_NEAR(End(laser), 1.95f, 0.001f);
  Destroy(wall);
  stage.Run(0.1);
  EXPECT_GT(End(laser), 10);
  laser.node().SetRotation(Quaternion::Around(Up, 0));
  EXPECT_EQ(Traced(0.1), 1);
}

TEST_F(OpticsTest, WallsStopLightHoweverManyLabObjectsStandBeforeThem) {
  LabObject& laser = Laser();
  // The targets stand from x = 1 to x = 2.98, only 0.04 beside the line of the beam. They must
  // neither stop the light nor keep the wall behind them from being found at 5 - 0.05 = 4.95.
  for (int i = 0; i < 100; ++i) PutLab("target", {1 + 0.02f * static_cast<float>(i), 0, 0.04f}, 0);
  Node& wall = stage.Add("Wall");
  wall.SetPosition({5, 0, 0});
  wall.Add<Collider>([](Collider& box) { box.SetBox({}, {0.1f, 2, 2}); });
  stage.Run(0.1);
  EXPECT_NEAR(End(laser), 4.95f, 0.001f);
}

TEST_F(OpticsTest, APulseLightsForAMomentAndNotFromTheFuture) {
  LabObject& laser = Laser({{"mode", "pulse"}, {"rate", 0.5}});
  stage.Run(0.1);
  const auto lit = [&] {
    int frames = 0;
    // 120 frames cover one whole period at 60 frames a second, so the count is the same wherever
    // in the period it begins: a fifth of 120 is 24.
    for (int i = 0; i < 120; ++i) {
      stage.Frame();
      frames += Of(laser).Lit();
    }
    return frames;
  };
  EXPECT_NEAR(lit(), 24, 2) << "a fifth of its two seconds";
  while (Of(laser).Lit()) stage.Frame();
  LabLaser::FirePulse(laser);
  EXPECT_TRUE(Of(laser).Lit());
  // A pulse time an hour ahead, as from a device whose clock is wrong, must neither keep the laser
  // dark nor keep it lit. The usual 24 frames are expected.
  laser.SetState("pulse", LabNet::Clock() + 3600);
  EXPECT_NEAR(lit(), 24, 2);
}

TEST_F(OpticsTest, BlocksLookAsLightMeetsThem) {
  LabObject& block = PutLab("refractor", {}, 0);
  stage.Run(0.1);
  for (const LabRefractorOptic::Shape& shape : LabRefractorOptic::Shapes()) {
    Node* drawn = LabParts::Find(&block.node(), shape.piece);
    ASSERT_TRUE(drawn) << shape.piece;
    Bounds bounds;
    for (const MeshRenderer* part : drawn->AllBelow<MeshRenderer>()) {
      // Only the see-through parts are measured, as they are what light passes through. Their
      // bounds are compared with those of the shape as they are, without the pose of any node, so
      // the mesh must be modelled in place.
      if (part->material()->transparent()) bounds.Add(part->mesh()->bounds);
    }
    EXPECT_LT(Distance(bounds.min, shape.form->bounds.min), 0.001f) << shape.piece;
    EXPECT_LT(Distance(bounds.max, shape.form->bounds.max), 0.001f) << shape.piece;
  }
}

}  // namespace
