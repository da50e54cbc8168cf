/*
 * Checks the geometry that turns a headset's bent display picture into a flat one. `HeadsetLens`
 * tells where a direction lands on the display, `LensView` builds from it the crop and the lookup
 * for a chosen view, and `FlatPicture` draws with them. The last test runs the whole path on a
 * painted chequered wall and compares each sample with where the wall's squares should be.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "headsets/ArgumentError.h"
#include "headsets/pictures/FlatPicture.h"
#include "tests/support/headsets/ChequeredWall.h"

using namespace Quelt::HeadsetHub;

TEST(CropRectTest, FindsTheMiddleOfTheLeftEye) {
  // Width and height come first, then the corner. The left eye has 2064 by 2208 pixels with its
  // middle at 1032, 1104, and 232 + 1600 / 2 and 608 + 992 / 2 give just that.
  EXPECT_EQ(CropRect::LeftEyeCentre(4128, 2208), (CropRect{1600, 992, 232, 608}));
  EXPECT_EQ(CropRect::LeftEyeCentre(2208, 4128), CropRect{});
  EXPECT_EQ((CropRect{1600, 992, 232, 608}.Scaled(0.5, 0.5, 2064, 1104)), (CropRect{800, 496, 116, 304}));
  // From 304 down to 700 there is room for 396 rows, which is cut to 392, a multiple of 8.
  EXPECT_EQ((CropRect{1600, 992, 232, 608}.Scaled(0.5, 0.5, 2064, 700).Height), 392);
}

TEST(HeadsetLensTest, KnowsWhereDirectionsLand) {
  const HeadsetLens* lens = HeadsetLens::For(4128, 2208);
  ASSERT_TRUE(lens);
  EXPECT_FALSE(HeadsetLens::For(4128, 2209) || HeadsetLens::For(2208, 4128));
  double x, y;
  for (const EyeLens* eye : {&lens->Left, &lens->Right}) {
    const auto& axis = eye->Rotation;
    // The last three numbers of the rotation are the direction the eye looks in, which lands on
    // the lens's centre; the first three point to its side.
    EXPECT_TRUE(eye->Project(axis[6], axis[7], axis[8], x, y));
    EXPECT_NEAR(x, eye->Cx, 0.1);
    EXPECT_NEAR(y, eye->Cy, 0.1);
    EXPECT_FALSE(eye->Project(axis[0], axis[1], axis[2], x, y)) << "that is to the side";
    // Further out lands further out, as far as it lands at all.
    double before = -1;
    for (double angle = 0; angle < 1.5; angle += 0.05) {
      // Turns from straight ahead towards the side by `angle`, in radians.
      const auto way = [&](size_t i) { return std::cos(angle) * axis[i + 6] + std::sin(angle) * axis[i]; };
      if (!eye->Project(way(0), way(1), way(2), x, y)) break;
      EXPECT_GT(x, before) << angle;
      before = x;
    }
  }
  // A distance to the nearest edge, negative outside: 5 pixels left of the display gives -5.
  EXPECT_EQ(lens->Left.Inside(-5, 1000), -5);
  EXPECT_GT(lens->Left.Inside(1000, 1000), 0);
}

TEST(LensViewTest, LooksUpWhatItNeeds) {
  EXPECT_FALSE(LensView::Build(nullptr, 74, 74, 0, 0, false));
  const auto one = LensView::BuildOneEye(&HeadsetLens::Quest3);
  EXPECT_LE(one->Crop.X + one->Crop.Width, 2064) << "the left eye's half is enough";
  EXPECT_EQ(LensSeam(*one, 4, 50).Seam(), std::vector<float>(4, 1.0f));
  // One grid point needs two coordinates and one weight for each eye.
  std::vector<float> uv(4), weights(2);
  one->FillLookup(1, 1, uv, weights);
  const auto middle = one->Sample(0.5, 0.5);
  // Coordinates are parts of the crop, not of the whole display, because only the crop is sent.
  EXPECT_FLOAT_EQ(uv[0], static_cast<float>((middle.LeftX - one->Crop.X) / one->Crop.Width));
  EXPECT_EQ(weights, (std::vector<float>{1, 0}));
  EXPECT_THROW(one->FillLookup(1, 1, std::span(uv).first(3), weights), ArgumentError);
  // A view with nothing to see is still a view, but its crop is empty; null is for a missing lens.
  EXPECT_TRUE(LensView::Build(&HeadsetLens::Quest3, 10, 10, 180, 0, false)->Crop.IsEmpty()) << "that is behind them";
}

// The display shows the wall bent and leaning. Flattened, each of its squares is where it is on a flat picture.
TEST(FlatPictureTest, MakesAWallStraightAndUpright) {
  const auto view = LensView::Build(&HeadsetLens::Quest3, 80, 60, 0, 0, false);
  const VideoPicture raw = ChequeredWall::OnDisplay(view->Crop, 2);
  const VideoPicture flat = FlatPicture(*view, 400, 288).Draw(raw);
  int right = 0, all = 0;
  for (int y = 4; y < flat.height; y += 4) {
    for (int x = 4; x < flat.width; x += 4) {
      // The view is 80 by 60 degrees, so the picture's edges lie at the tangents of 40 and 30
      // degrees. The added half aims at the middle of a pixel.
      const double across = (2 * (x + 0.5) / flat.width - 1) * std::tan(40 * std::numbers::pi / 180);
      const double up = (1 - 2 * (y + 0.5) / flat.height) * std::tan(30 * std::numbers::pi / 180);
      // Along the borders of squares black and white blend, so a pixel there proves nothing.
      if (ChequeredWall::NearEdge(across, up)) continue;
      const bool white = flat.rgba[static_cast<size_t>(y * flat.width + x) * 4] > 128;
      right += white == ChequeredWall::IsWhite(across, up);
      ++all;
    }
  }
  // Guards the share below: of 99 * 71 = 7029 points enough must be left after those near edges.
  EXPECT_GT(all, 3000);
  EXPECT_GT(right, all * 0.99);
}
