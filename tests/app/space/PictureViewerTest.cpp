#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/making/inspector/QueltMoveLock.h"
#include "app/people/hands/QueltPointerMode.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "engine/interface/HitTester.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct PictureViewer : testing::Test {
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  ViewImageOnClickManager* viewer = nullptr;
  PictureViewer() {
    root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    root.Add<PointerTester>();
    viewer = &ViewImageOnClickManager::Make(root);
    stage.Frame();
  }
  void Show(bool vertical, std::string_view caption = "") {
    ViewImageOnClickManager::Show(Make<Sprite>(Make<Texture>(Pixels(40, 30))), vertical, caption);
    stage.Run(0.1);
  }
  std::string TextOf(const char* name) { return stage.Shown(name).Below<Label>()->text(); }
};

TEST_F(PictureViewer, HoldsThePlayerWhileItIsOpen) {
  Show(true, "Fire exits");
  EXPECT_TRUE(ViewImageOnClickManager::IsOpen());
  EXPECT_TRUE(QueltMoveLock::LookHeld());
  EXPECT_TRUE(QueltPointerMode::IsHeld());
  EXPECT_EQ(TextOf("QueltViewerCard/Head/Title"), "Fire exits");
  viewer->SetCaption("  ");
  EXPECT_EQ(TextOf("QueltViewerCard/Head/Title"), QueltLoc::Get("viewer.title"));
  stage.Click("Vertical");  // not beside the card
  EXPECT_TRUE(ViewImageOnClickManager::IsOpen());
  stage.Click("QueltViewerCard/Head/Close");
  stage.Frame();
  EXPECT_FALSE(ViewImageOnClickManager::IsOpen());
  EXPECT_FALSE(QueltMoveLock::Held() || QueltPointerMode::IsHeld());
}

TEST_F(PictureViewer, ZoomsAndMovesWithinItsFrame) {
  Show(true);
  Image& image = *viewer->verticalImage;
  stage.Hover("Clip");
  stage.Scroll(1);
  EXPECT_NEAR(viewer->Zoom(), 1.2f, 1e-4f);
  stage.Click("In");
  stage.Click("In");
  stage.Run(0.1);
  EXPECT_EQ(TextOf("QueltViewerCard/Foot/Zoom"), "220%");
  Vector2 frame = stage.Find("Clip").Get<Box>()->size();
  stage.Drag("Clip", Vector2{100, 0});
  EXPECT_NEAR(image.box().anchoredPosition().x, 100, 2);
  for (int i = 0; i < 12; ++i) stage.Drag("Clip", Vector2{300, 0});
  EXPECT_NEAR(image.box().anchoredPosition().x, frame.x * 1.2f / 2, 1);
  for (int i = 0; i < 9; ++i) stage.Scroll(5);
  EXPECT_EQ(viewer->Zoom(), 4);
  Show(false);  // another picture begins whole
  EXPECT_EQ(viewer->Zoom(), 1);
  EXPECT_FALSE(image.node().shown());
}

}  // namespace
