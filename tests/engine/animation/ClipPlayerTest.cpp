/*
 * Checks clips from two sides: a ClipPlayer that plays them by name over time, and single clips
 * bound to nodes and applied at a chosen moment. Curves are simple enough to work out the expected
 * place by hand from the seconds that have run. Clips made from model data are checked as well,
 * for how they read key values and find their nodes.
 */
#include <gtest/gtest.h>

#include "engine/animation/ClipPlayer.h"
#include "engine/files/ModelData.h"
#include "engine/render/SkinnedRenderer.h"
#include "tests/support/engine/Stage.h"

namespace {

using End = AnimationClip::End;

// The last key decides how long the clip is, so the slide takes exactly the given seconds.
Own<AnimationClip> Slide(std::string name, std::string path, float to, float seconds, End end) {
  auto clip = Make<AnimationClip>();
  clip->name = std::move(name);
  clip->end = end;
  clip->Add(std::move(path), AnimationClip::PositionX, {Curve::Linear, {{0, 0}, {seconds, to}}});
  return clip;
}

struct ClipPlayerTest : testing::Test {
  Stage stage;
  Node& house = stage.Add("House");
  Node &door = house.AddChild("Door"), &fan = house.AddChild("Fan");
  ClipPlayer& player = house.Add<ClipPlayer>();
  // Both door clips share layer 1, so starting one ends the other; the fan on layer 2 runs on
  // undisturbed.
  ClipPlayerTest() {
    player.Add(Slide("Door_Open", "Door", 1, 1, End::Hold)).layer = 1;
    player.Add(Slide("Door_Close", "Door", -1, 1, End::Stop)).layer = 1;
    player.Add(Slide("Fan_Loop", "Fan", 4, 2, End::Repeat)).layer = 2;
  }
};

TEST_F(ClipPlayerTest, ClipsOfOneLayerTakeTurns) {
  EXPECT_FALSE(player.Play("Roof"));
  EXPECT_TRUE(player.Play("Door_Open"));
  EXPECT_TRUE(player.Play("Fan_Loop"));
  stage.Run(0.5);
  EXPECT_NEAR(door.localPosition().x, 0.5f, 0.02f);
  EXPECT_NEAR(fan.localPosition().x, 1, 0.05f);
  // After 2.5 seconds the fan is 0.5 into its second round of 2 seconds: 4 * 0.5 / 2 = 1.
  stage.Run(2);
  EXPECT_EQ(door.localPosition().x, 1);
  EXPECT_TRUE(player.Playing("Door_Open"));     // holds its end
  EXPECT_NEAR(fan.localPosition().x, 1, 0.1f);  // for the second time
  player.Play("Door_Close");
  EXPECT_FALSE(player.Playing("Door_Open"));
  EXPECT_TRUE(player.Playing("Fan_Loop"));
  // A clip with End::Stop is no longer playing after its end, but the door keeps the last value
  // written.
  stage.Run(1.1);
  EXPECT_FALSE(player.Playing("Door_Close"));
  EXPECT_EQ(door.localPosition().x, -1);
  player.Stop();
  float there = fan.localPosition().x;
  stage.Run(0.5);
  EXPECT_EQ(fan.localPosition().x, there);
  door.SetLocalPosition({7, 0, 0});  // nobody writes it any more
  stage.Run(0.1);
  EXPECT_EQ(door.localPosition().x, 7);
}

TEST_F(ClipPlayerTest, ShowsAnyMomentWithoutPlaying) {
  player.SetEnabled(false);
  EXPECT_TRUE(player.Sample("Fan_Loop", 1));
  EXPECT_NEAR(fan.localPosition().x, 2, 1e-5f);
  EXPECT_FALSE(player.Sample("Roof", 1));
  player.SetEnabled(true);
  player.Play("Fan_Loop");
  // Set after Play, and with speed 0 the time stands still: 4 * 1.5 / 2 = 3 however long the stage
  // runs.
  player.Find("Fan_Loop")->time = 1.5f;
  player.Find("Fan_Loop")->speed = 0;
  stage.Run(0.5);
  EXPECT_NEAR(fan.localPosition().x, 3, 1e-4f);
}

TEST_F(ClipPlayerTest, TurnsWithPausesAtEachQuarter) {
  auto clip = Make<AnimationClip>();
  clip->name = "Turn";
  clip->end = End::Repeat;
  clip->Add("", AnimationClip::AngleZ, {Curve::Smooth, {{0, 0}, {1, 90}, {2, 180}, {3, 270}, {4, 360}}});
  clip->events = {{1, "quarter"}, {3.5f, "late"}};
  player.Add(clip);
  std::vector<std::string> told;
  player.told.Listen({&player, [&](const std::string& name) { told.push_back(name); }});
  player.Play("Turn");
  stage.Run(1);
  // The curve is flat at its keys, so a frame more or less hardly shows. On a straight line one
  // frame would already be 1.5 degrees.
  EXPECT_NEAR(house.localRotation().ToEuler().z, 90, 0.2f);
  stage.Run(0.5);
  EXPECT_NEAR(house.localRotation().ToEuler().z, 135, 1);
  // Ends at 4.5 seconds, which is 0.5 into the second round: halfway to 90 degrees, and before the
  // next "quarter" is due at 5.
  stage.Run(3);
  EXPECT_EQ(told, (std::vector<std::string>{"quarter", "late"}));
  EXPECT_NEAR(house.localRotation().ToEuler().z, 45, 2);
}

TEST(AnimationClip, ReadsTheCurvesOfModelFiles) {
  Stage stage;
  Node& node = stage.Add("Wheel");
  auto clip = Make<AnimationClip>();
  Quaternion half = Quaternion::Around(Up, 120);
  clip->Add("", AnimationClip::Rotation, Curve::Linear, {0, 1}, {0, 0, 0, 1, half.x, half.y, half.z, half.w});
  // A smooth curve has three vectors per key, with the value between two slopes: here (1, 2, 3)
  // and (3, 4, 5), all slopes zero. Halfway, at time 1, y is therefore 3.
  clip->Add("", AnimationClip::Position, Curve::Smooth, {0, 2}, {0, 0, 0, 1, 2, 3, 0, 0, 0, 0, 0, 0, 3, 4, 5, 0, 0, 0});
  clip->Add("", AnimationClip::Scale, Curve::Steps, {0, 1}, {1, 1, 1, 2, 2, 2});
  clip->Add("", AnimationClip::Scale, Curve::Steps, {0, 1}, {1, 1, 1, 2});  // broken: left out
  EXPECT_EQ(clip->length, 2);
  auto bound = clip->Bind(node);
  clip->Apply(bound, 0.5f);
  EXPECT_NEAR(Angle(node.localRotation(), Quaternion::Around(Up, 60)), 0, 0.1f);
  EXPECT_EQ(node.localScale().x, 1);
  clip->Apply(bound, 1);
  EXPECT_NEAR(node.localPosition().y, 3, 1e-5f);
  EXPECT_EQ(node.localScale().x, 2);
  // Times past the end give the last key.
  clip->Apply(bound, 9);
  EXPECT_NEAR(node.localPosition().z, 5, 1e-5f);
}

// Two wheels of the same name, and a face.
TEST(AnimationClip, FindsTheNodesOfItsModel) {
  Stage stage;
  ModelData model;
  model.nodes.resize(4);
  model.nodes[0].name = "Car";
  model.nodes[0].children = {1, 2, 3};
  for (size_t i = 1; i < 4; ++i) {
    model.nodes[i].parent = 0;
    model.nodes[i].name = i < 3 ? "Wheel" : "Face";
  }
  using Track = ModelData::Track;
  // Each track names its node by number: 2 is the second wheel, 3 the face with two weights per
  // key, and 99 doesn't exist and must do no harm. The length of 1.5 is the clip's own, though its
  // keys end at 1.
  model.clips.push_back({"Drive",
                         {{Track::Position, Track::Linear, 2, {0, 1}, {0, 0, 0, 0, 5, 0}},
                          {Track::Weights, Track::Linear, 3, {0, 1}, {0, 0, 1, 0.5f}},
                          {Track::Position, Track::Linear, 99, {0}, {0, 0, 0}}},
                         1.5f});
  Node& root = stage.Add("Root");
  Node& car = root.AddChild("Car");
  Node &first = car.AddChild("Wheel"), &second = car.AddChild("Wheel");
  SkinnedRenderer& face = car.AddChild("Face").Add<SkinnedRenderer>();
  auto mesh = Make<Mesh>("Face");
  mesh->shapes = {{"smile", {}, {}}, {"blink", {}, {}}};
  face.SetMesh(mesh);
  Own<AnimationClip> clip = AnimationClip::Of(model).at(0);
  EXPECT_EQ(clip->length, 1.5f);
  clip->Apply(clip->Bind(root), 1);
  EXPECT_EQ(first.localPosition().y, 0);
  EXPECT_EQ(second.localPosition().y, 5);
  // Weights run from 0 to 1 in the model data and from 0 to 100 in the renderer.
  EXPECT_EQ(face.Weight(0), 100);
  EXPECT_EQ(face.Weight(1), 50);
}

}  // namespace
