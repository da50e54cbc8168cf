#include <gtest/gtest.h>

#include "base/data/Assets.h"
#include "content/spaces/MeasuredLight.h"
#include "content/spaces/SoftLight.h"

namespace {

// A white room with a hole in its roof, and a lawn.
Json Room() {
  return Json::parse(R"({
    "palette": {"white": "#FFFFFF", "lawn": "#9DB564"},
    "materials": {"matte": {}},
    "objects": {
      "walls": [{"box": [0.2, 3, 8.4], "at": [[-4.1, 1.5, 0], [4.1, 1.5, 0]]},
                {"box": [8, 3, 0.2], "at": [[0, 1.5, -4.1], [0, 1.5, 4.1]]}],
      "roof": [{"box": [6, 0.2, 8.4], "at": [1, 3.1, 0]}],
      "floor": [{"box": [8.4, 0.2, 8.4], "at": [0, -0.1, 0]}]},
    "plan": {"building": [{"use": "walls"}, {"use": "floor"}], "overhead": [{"use": "roof"}]},
    "light": {
      "sun": {"towards": [0, 1, 0], "colour": [3, 3, 3]},
      "sky": {"low": [1, 1, 1], "high": [0.2, 0.5, 1], "halo": [0, 0, 0]},
      "measuring": {"terrace": [0, 1, 9], "garden": [0, 1.6, 20], "inside x": [1, 1, 1], "outside x": [1, 1, 1]},
      "harmonics": {"inside area": {"from": [-4, 0, -4], "to": [4, 3, 4]},
                    "terrace area": {"from": [-4, 0, 4.2], "to": [4, 3, 12]},
                    "x": [-3, 3], "y": [1], "z": [0]}}})");
}

}  // namespace

TEST(MeasuredLight, FallsThroughTheRoofAndComesBackFromTheWalls) {
  const Json plan = Room(), measured = MeasuredLight(plan, 600).Harmonics();
  const Harmonics below = SoftLight::Read(measured["inside"][0]), aside = SoftLight::Read(measured["inside"][1]),
                  garden = SoftLight::Read(measured["garden"]);
  EXPECT_GT(below.At(Up).y, 1.2f * aside.At(Up).y);    // one stands below the hole, the other under the roof
  EXPECT_GT(aside.At(-Right).y, aside.At(Right).y);    // the light comes from there
  EXPECT_GT(aside.At(Up).y, 0.05f);                    // thrown back by walls and floor alone
  EXPECT_GT(garden.At(Up).z, 1.5f * garden.At(Up).x);  // a blue sky
}

// Fails when somebody has moved walls or windows of the lounge without measuring its light again.
TEST(MeasuredLight, IsThatOfTheLounge) {
  const Reading<Json> plan = ReadJson(Assets::Read("worlds/home/lounge.json").value_or(""));
  ASSERT_TRUE(plan) << plan.why;
  const Json &kept = (*plan)["light"]["harmonics"], measured = MeasuredLight(*plan, 300).Harmonics();
  ASSERT_EQ(measured["inside"].size(), kept["inside"].size());
  for (size_t i = 0; i < kept["inside"].size(); ++i) {
    const float before = kept["inside"][i][1].get<float>();
    EXPECT_NEAR(measured["inside"][i][1].get<float>(), before, 0.1f * before + 0.05f) << "point " << i;
  }
}
