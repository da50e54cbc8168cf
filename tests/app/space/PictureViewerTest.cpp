/*
 * Opens a picture in the viewer and checks that it is fitted to the window, pans and grows only
 * within bounds, follows two fingers and closes on Escape. The steps build on one another, since
 * each starts from the zoom and place that the last one left.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/space/pictures/QueltPictureViewer.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

TEST(PictureViewer, KeepsAPictureFittedAndItsEdgesOutside) {
  Stage stage(StartQuelt);
  QueltPictureViewer::Show(nullptr);
  EXPECT_FALSE(QueltPictureViewer::IsOpen());
  QueltPictureViewer::Show(Quelt::UI::QueltSprites::Circle(64));
  stage.Run(0.5);
  ASSERT_TRUE(QueltPictureViewer::IsOpen());
  QueltPictureViewer& viewer = *QueltPictureViewer::Stage();
  Box &art = viewer.art->box(), &window = *viewer.node().Get<Box>();
  const float fitted = window.height() - 16;  // it is wider than high
  EXPECT_NEAR(art.height(), fitted, 0.5f);

  viewer.Pan({50, 50});
  EXPECT_EQ(art.anchoredPosition(), Vector2());  // it is seen whole
  viewer.ZoomAt(2);
  viewer.Pan({0, 10000});
  // At twice the fitted size the picture overhangs the window by half the difference at top and
  // bottom: a window 600 high gives (1168 - 600) / 2 = 284, however far one pans.
  EXPECT_NEAR(art.anchoredPosition().y, (fitted * 2 - window.height()) / 2, 0.5f);
  viewer.ZoomAt(100);
  EXPECT_EQ(viewer.zoom(), QueltPictureViewer::MaxZoom);
  viewer.ZoomAt(0.001f);
  EXPECT_EQ(viewer.zoom(), 1);
  EXPECT_EQ(art.anchoredPosition(), Vector2());

  const Vector2 middle = stage.Reach(viewer.node());
  stage.Touch(middle, 0);  // rests
  stage.Touch(middle + Vector2{100, 0}, 1);
  stage.Touch(middle + Vector2{150, 0}, 1);
  stage.Touch(middle + Vector2{200, 0}, 1);
  // The fingers part from 100 to 200, which doubles the zoom.
  EXPECT_NEAR(viewer.zoom(), 2, 0.05f);
  stage.LiftFinger(0);
  stage.LiftFinger(1);
  stage.Press(Key::Escape);
  EXPECT_FALSE(QueltPictureViewer::IsOpen());
}

}  // namespace
