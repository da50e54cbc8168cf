#include "app/Start.h"
#include "app/gallery/Gallery.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "base/Random.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/render/Camera.h"
#include "rooms/people/RigPose.h"
#include "rooms/people/WalkPose.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::XR;

// Somebody walks in a circle and looks around while their hand lies still in the space: how far it moves for others, at
// most, when each word takes up to 150 ms longer than the one before.
MEASURE("headset.hands", "cm") {
  const auto bodyAt = [](double time) {
    const auto angle = static_cast<float>(time * 0.8);
    return WalkPose{.position = {2 * std::sin(angle), 0, 2 * std::cos(angle)},
                    .heading = 60 * std::sin(static_cast<float>(time) * 2.5f),
                    .speed = 1.6f};
  };
  const auto placeOf = [](const WalkPose& body) {
    return Matrix4::Pose(body.position, Quaternion::Euler({0, body.heading, 0}));
  };
  const Vector3 hand{0.3f, 1.1f, 2.3f};
  struct Word {
    double said, heard;
  };
  std::vector<Word> words;
  Random chance(7);
  for (double said = 0, heard = 0; said < 20; said += 0.05) {
    heard = std::max(heard, said + 0.03 + chance.Between(0, 0.15f));
    words.push_back({said, heard});
  }
  WalkTrail trail;
  RigPoseBuffer hands;
  float worst = 0;
  size_t next = 0;
  for (double now = 0; now < 20; now += 1.0 / 60) {
    for (; next < words.size() && words[next].heard <= now; ++next) {
      const WalkPose body = bodyAt(words[next].said);
      RigPose pose;
      pose.RightPosition = placeOf(body).Inverse().Point(hand);
      trail.Add(words[next].said, body, words[next].heard);
      hands.Add(words[next].said, pose);
    }
    if (now < 2) continue;  // until it knows the line
    const WalkPose shown = trail.At(now);
    worst = std::max(worst, Distance(placeOf(shown).Point(hands.At(trail.shown()).RightPosition), hand));
  }
  return worst * 100;
}

// What the panel takes of each frame while it is shown and nothing on it changes.
MEASURE("headset.panel", "ms") {
  SimulatedHeadset headset;
  Headset::SetDevice(&headset);
  Stage stage(StartQuelt, std::string(Quelt::UI::Gallery::SceneName));
  Headset::SetDevice(&headset);
  stage.Run(2);
  QueltVirtualScreen& screen = *QueltVirtualScreen::Instance;
  Device::Read(*screen.Picture());  // it is drawn
  stage.Run(0.5);
  constexpr int Frames = 200;
  const double took = Quickest(10, [&] {
    for (int i = 0; i < Frames; ++i) {
      screen.OnFrame();
      screen.DrawIfChanged();
    }
  });
  Headset::SetDevice(nullptr);
  return took * 1000 / Frames;
}
