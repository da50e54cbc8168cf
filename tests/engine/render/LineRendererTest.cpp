/*
 * Draws a line into a small off-screen target and checks its shape by counting lit pixels. A test
 * sets look and points, calls Look to render and read the target back, then measures that copy
 * with Lit or at single pixels. The copy is as old as the last Look, so a change counts only after
 * another call.
 */
#include <gtest/gtest.h>

#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/LineRenderer.h"
#include "tests/support/engine/Stage.h"

namespace {

// Lines before a flat camera that looks along z: a pixel is a centimetre.
struct LineTest : testing::Test {
  Stage stage;
  Own<RenderTarget> target = Make<RenderTarget>(100, 100);
  Camera& camera = stage.Add("Camera").Add<Camera>([this](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 1};
    made.flat = true;
    made.size = 0.5f;
    made.SetTarget(target);
  });
  LineRenderer& line = stage.Add("Line").Add<LineRenderer>(
      [](LineRenderer& made) { made.SetMaterial(Material::Of("Sprites/Default")); });
  Pixels seen;

  void Look() {
    camera.Render();
    seen = Device::Read(*target);
  }
  // How many pixels of a column or a row are lit.
  int Lit(int column, int row) {
    // The negative argument is the one to walk along: Lit(50, -1) goes up column 50, Lit(-1, 50)
    // along row 50. Green decides, as it stays full where the first test fades red away.
    int count = 0;
    for (int i = 0; i < 100; ++i) count += seen.At(column < 0 ? i : column, row < 0 ? i : row)[1] > 100;
    return count;
  }
};

TEST_F(LineTest, WidthAndColourRunAlongIt) {
  line.SetLook({.startWidth = 0.1f, .endWidth = 0.3f, .startColor = {1, 1, 1, 1}, .endColor = {0, 1, 0, 1}});
  line.SetPoints({{-0.4f, 0, 2}, {0.4f, 0, 2}});
  Look();
  EXPECT_NEAR(Lit(11, -1), 10, 1);
  EXPECT_NEAR(Lit(50, -1), 20, 1);
  EXPECT_NEAR(Lit(88, -1), 30, 1);
  EXPECT_NEAR(Lit(-1, 50), 80, 1);
  EXPECT_NEAR(seen.At(50, 50)[0], 128, 6);
  EXPECT_LT(seen.At(88, 50)[0], 20);
}

TEST_F(LineTest, EndsAndBendsAreRounded) {
  line.SetLook({.startWidth = 0.2f, .endWidth = 0.2f, .corners = 6, .caps = 6});
  line.SetPoints({{-0.3f, -0.3f, 2}, {-0.3f, 0.3f, 2}, {0.3f, 0.3f, 2}});
  Look();
  EXPECT_NEAR(Lit(20, -1), 80, 2);   // half a width beyond both points
  // Pixel (11, 88) is 0.12 m from the bend, beyond the half width of 0.1; (14, 84) is 0.07 m away
  // and stays lit.
  EXPECT_EQ(seen.At(11, 88)[1], 0);  // the corner itself is cut
  EXPECT_GT(seen.At(14, 84)[1], 100);
  EXPECT_EQ(seen.At(12, 11)[1], 0);
  line.SetLook({.startWidth = 0.2f, .endWidth = 0.2f});
  Look();
  EXPECT_GT(seen.At(11, 88)[1], 100);
  EXPECT_NEAR(Lit(20, -1), 70, 2);
}

TEST_F(LineTest, ItTurnsToWhoLooksOrLiesAsItsNode) {
  LineRenderer::Look look{.startWidth = 0.2f, .endWidth = 0.2f};
  line.SetLook(look);
  line.SetPoints({{-0.4f, 0, 2}, {0.4f, 0, 2}});
  Look();
  EXPECT_NEAR(Lit(50, -1), 20, 1);
  camera.node().SetLocalPose({0, 2, 2}, Quaternion::Euler({90, 0, 0}), One);  // from above
  Look();
  EXPECT_NEAR(Lit(50, -1), 20, 1);
  look.facesViewer = false;
  line.SetLook(look);
  Look();
  EXPECT_LE(Lit(50, -1), 1);  // its edge
  // The points stay put in the world; turning the node only swings the flat side round to the
  // camera.
  line.node().SetRotation(Quaternion::Euler({90, 0, 0}));
  Look();
  EXPECT_NEAR(Lit(50, -1), 20, 1);
}

TEST_F(LineTest, AClosedOneHasNoEndsAndFollowsItsNode) {
  line.SetLook({.startWidth = 0.04f, .endWidth = 0.04f, .closed = true, .inWorld = false});
  line.SetPoints({{-0.1f, -0.1f, 0}, {0.1f, -0.1f, 0}, {0.1f, 0.1f, 0}, {-0.1f, 0.1f, 0}});
  line.node().SetPosition({0.2f, 0, 2});
  Look();
  EXPECT_NEAR(Lit(70, -1), 8, 1);  // two sides
  // Row 50 also crosses the left side, which is there only because the last point is joined to the
  // first.
  EXPECT_NEAR(Lit(-1, 50), 8, 1);
  line.node().SetPosition({-0.2f, 0, 2});
  Look();
  EXPECT_EQ(Lit(70, -1), 0);
  EXPECT_NEAR(Lit(30, -1), 8, 1);
}

}  // namespace
