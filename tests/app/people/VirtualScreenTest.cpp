/*
 * Runs the program with a simulated headset and checks the panel that carries its flat windows.
 * Press points the right hand at a named node, as it lies on the panel, and pulls the trigger with
 * frames in between, so that both press and release are seen. The destructor takes the device away
 * again, as the headset belongs to the fixture.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/gallery/Gallery.h"
#include "app/interface/questions/QueltPopup.h"
#include "engine/headset/SimulatedHeadset.h"
#include "tests/support/app/OnPanel.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct VirtualScreenTest : testing::Test {
  SimulatedHeadset headset;
  Stage stage{StartQuelt, std::string(Gallery::SceneName)};
  VirtualScreenTest() {
    Headset::SetDevice(&headset);
    stage.Run(0.3);
  }
  ~VirtualScreenTest() override { Headset::SetDevice(nullptr); }
  void Press(std::string_view name) {
    headset.Point(Hand::Right, OnPanel(stage.Shown(name)));
    stage.Run(0.1);
    for (float trigger : {1.0f, 0.0f}) {
      headset.hand(Hand::Right).trigger = trigger;
      stage.Run(0.1);
    }
    stage.Run(0.5);
  }
};

TEST_F(VirtualScreenTest, WhatOpensIsOnThePanelAndTheHandPressesIt) {
  Press("Rail/messages");
  Press("Try popup.question");
  ASSERT_TRUE(QueltPopup::IsOpen());
  EXPECT_EQ(Canvas::Of(stage.Find("QueltPopup"))->view()->PixelSize(), (Vector2{1920, 1080}));
  Press("ConfirmButton");
  EXPECT_FALSE(QueltPopup::IsOpen());
}

TEST_F(VirtualScreenTest, ThePanelFollowsWhoTurnsAway) {
  Node& panel = QueltVirtualScreen::Instance->Panel()->node();
  Vector3 before = panel.position();
  // Twenty degrees must leave the panel exactly where it was. Ninety must bring it along, out to
  // Distance on the x axis.
  headset.now.head.rotation = Quaternion::Euler({0, 20, 0});
  stage.Run(1);
  EXPECT_EQ(panel.position(), before);
  headset.now.head.rotation = Quaternion::Euler({0, 90, 0});
  stage.Run(1);
  EXPECT_NEAR(panel.position().x, QueltVirtualScreen::Distance, 0.05f);
  EXPECT_GT(Dot(panel.forward(), Right), 0.99f);
}

}  // namespace
