/*
 * Checks how the interface fits itself to the screen and shows where the user is. Most tests start
 * the app on a stage, build a small canvas with the factory, run a frame so that layout and focus
 * catch up, and then read the result. They cover the cursor's shape over different controls, the
 * scaling of design spaces and the focus mark. The cursor's pictures and the letterbox are plain
 * calculations and need no stage.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltFocusRing.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/Letterbox.h"
#include "app/interface/screen/QueltCursor.h"
#include "app/interface/screen/QueltDesignSpace.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

TEST(Pointer, SaysWhatAClickWouldDo) {
  Stage stage(StartQuelt);
  Node& root = stage.Add("Screen");
  root.Add<Canvas>();
  root.Add<PointerTester>();
  Factory::Column(root, 20, {40, 40, 40, 40});
  Factory::Button(root, "Usable", "common.ok");
  Factory::Button(root, "Off", "common.ok").SetInteractable(false);
  Factory::Field(root, "Writable", "common.ok");
  Factory::Field(root, "Locked", "common.ok").input.SetInteractable(false);
  Factory::Size(Factory::Panel(root, "Plate", ColorRole::Surface, 0), -1, 80);
  stage.Frame();
  using Shape = QueltCursor::Shape;
  // Usable controls change the cursor, while locked ones and a bare plate keep the arrow. For
  // fields the pointer goes to their child "Box".
  for (auto [name, shape] : {std::pair{"Usable", Shape::Hand},
                             {"Off", Shape::Arrow},
                             {"Writable/Box", Shape::Text},
                             {"Locked/Box", Shape::Arrow},
                             {"Plate", Shape::Arrow}}) {
    stage.Hover(name);
    EXPECT_EQ(QueltCursor::Wanted(), shape) << name;
  }
  stage.Hover("Usable");
  // The pointer still lies on the usable button, so hiding must win over the hand. In a headset
  // the same button gives only the arrow.
  Cursor::SetVisible(false);
  EXPECT_EQ(QueltCursor::Wanted(), Shape::Hidden);
  Cursor::SetVisible(true);
  stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::VR; });
  EXPECT_EQ(QueltCursor::Wanted(), Shape::Arrow);
}

TEST(Pointer, ItsPicturesPointWhereTheyClick) {
  for (auto shape : {QueltCursor::Shape::Hand, QueltCursor::Shape::Text}) {
    for (int size : {32, 48}) {
      auto picture = QueltCursor::Draw(shape, size);
      // Pixels lie row by row with four bytes each, and the fourth is alpha.
      auto alpha = [&](int x, int y) { return picture->rgba[static_cast<size_t>(y * size + x) * 4 + 3]; };
      // The pixel in the row after the click point must be nearly opaque, so the picture really
      // has its tip there.
      EXPECT_GT(alpha(picture->hotX, picture->hotY + 1), 200);
      // The first and last columns and the last row must be fully clear, as paint there would mean
      // that the shape runs over the edge.
      for (int i = 0; i < size; ++i) EXPECT_EQ(alpha(0, i) + alpha(size - 1, i) + alpha(i, size - 1), 0) << "cut off";
    }
  }
}

TEST(DesignSpace, FitsEveryCanvas) {
  Stage stage(StartQuelt);
  Screen::Set({1280, 720});
  Node& root = stage.Add("Screen");
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1280, 720}}); });
  stage.Frame();
  Node& frame = Factory::Rect(root, "Frame");
  frame.Get<Box>()->Fill();
  Node& panel = Factory::Rect(frame, "Panel");
  auto& space = panel.Add<QueltDesignSpace>();
  // The canvas is 1280 wide for a design of 1920, so the scale is 2/3 and the panel's own width
  // stays 1920.
  EXPECT_NEAR(panel.localScale().x, 1280.0f / 1920, 1e-4f);
  EXPECT_NEAR(panel.Get<Box>()->width(), 1920, 0.5f);
  frame.Get<Box>()->SetAnchors({0.5f, 0.5f}).SetSize({640, 720});
  stage.Frame();
  // The height still gives 720 / 1080 = 2/3, so a frame 640 wide holds 640 / (2/3) = 960 design
  // units.
  EXPECT_NEAR(panel.Get<Box>()->width(), 960, 0.5f);
  frame.Get<Box>()->SetSize({0, 0});
  stage.Frame();
  // A frame without any size must not spoil the panel, which keeps its design height.
  EXPECT_NEAR(panel.Get<Box>()->height(), 1080, 0.5f);
  EXPECT_EQ(QueltDesignSpace::Named("Panel"), &space);
  panel.SetActive(false);
  EXPECT_EQ(QueltDesignSpace::Named("Panel"), nullptr);
}

// The mark is a child named "Focus" that comes and goes with the selection, looked for one frame
// after each change.
TEST(Focus, IsSeenWhereTheKeysGo) {
  Stage stage(StartQuelt);
  Node& root = stage.Add("Screen");
  root.Add<Canvas>();
  QueltButton& button = Factory::Button(root, "Go", "common.ok");
  stage.Frame();
  EventSystem::Current()->Select(&button.node());
  stage.Frame();
  EXPECT_TRUE(button.node().Child("Focus"));
  EventSystem::Current()->Select(nullptr);
  stage.Frame();
  EXPECT_FALSE(button.node().Child("Focus"));
}

}  // namespace

TEST(Letterbox, KeepsTheShapeOfThePicture) {
  // The picture is the largest of 16:9 that fits. A wide window is bound by its height, a square
  // one by its width: 1600 * 9 / 16 = 900. For 1366 x 768 the width would be 1365.33 and becomes
  // the whole number 1365.
  for (auto [window, picture] : {std::pair(Vector2{1920, 1080}, Vector2{1920, 1080}),
                                 {{2560, 1080}, {1920, 1080}},
                                 {{1600, 1600}, {1600, 900}},
                                 {{1366, 768}, {1365, 768}}}) {
    EXPECT_EQ(Letterbox::Inside(window), picture) << window.x << " x " << window.y;
  }
}
