/*
 * Things given to a Glass are drawn see-through for one camera, and the colours in the middle row
 * of the picture are compared with blending worked out by hand. The fixture sets the camera, the
 * share that stays seen and the middle of the glass; tests add renderers, then Check draws and
 * reads. Other cameras, and parts of a mesh that were not added, must stay solid.
 */
#include <gtest/gtest.h>

#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/Glass.h"
#include "tests/support/engine/Stage.h"

namespace {

// A camera that looks along z from the origin, at 64 by 64 pixels.
class GlassTest : public testing::Test {
 protected:
  static constexpr Color Red{1, 0, 0}, Green{0, 1, 0}, Blue{0, 0, 1};
  Stage stage;
  Own<RenderTarget> target = Make<RenderTarget>(64, 64);
  Camera& camera = stage.Add("Camera").Add<Camera>([this](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 1};
    made.SetTarget(target);
  });
  // Declared after the stage, so it goes before the renderers it holds.
  Glass glass;
  GlassTest() {
    glass.view = &camera;
    glass.seen = 0.25f;
    glass.middle = {0, 0, 5};
  }

  MeshRenderer& Put(const Color& color, Vector3 place, float size, const Own<Mesh>& mesh = Mesh::Box()) {
    Node& node = stage.Add("Thing");
    node.SetLocalPosition(place);
    node.SetLocalScale(One * size);
    Own<Material> material = Material::Of("Unlit/Color");
    material->SetColor(color);
    return node.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(mesh);
      renderer.SetMaterial(material);
    });
  }
  void Check(std::array<int, 3> color, int x = 32) {
    camera.Render();
    const Pixels pixels = Device::Read(*target);
    // Two steps of a byte are allowed for rounding.
    for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(pixels.At(x, 32)[i], color[i], 2) << "rgb"[i] << " at " << x;
  }
};

}  // namespace

TEST_F(GlassTest, CoversEvenlyAndHidesItsInside) {
  Put(Green, {0, 0, 20}, 20);
  glass.Add(Put(Blue, {0, 0, 5}, 1));
  glass.Add(Put(Red, {0, 0, 5}, 2));
  // A quarter of red is 64 and three quarters of green 191. No blue: the inner box doesn't show
  // through the outer one.
  Check({64, 191, 0});
  glass.seen = 0;
  Check({0, 255, 0});
  glass.seen = 1;
  Check({255, 0, 0});
}

TEST_F(GlassTest, StandsBetweenOtherTransparentThings) {
  Put(Green, {0, 0, 20}, 20);
  glass.Add(Put(Red, {0, 0, 5}, 1));
  for (const float away : {7.0f, 3.0f}) {  // a pane behind it, then before it
    SCOPED_TRACE(away);
    MeshRenderer& pane = Put(Blue, {0, 0, away}, 1, Mesh::Quad());
    Own<Material> clear = Material::Of("Sprites/Default");
    clear->SetColor({0, 0, 1, 0.5f});
    // Replaces the opaque blue that Put gave it.
    pane.SetMaterial(clear);
    // Behind the glass, the pane first halves the green to 128 and adds 128 blue, then the glass
    // keeps three quarters of both: 96, with 64 red. Before it, the pane halves the glass's 64 and
    // 191 to 32 and 96 and adds 128 blue.
    Check(away > 5 ? std::array{64, 96, 96} : std::array{32, 96, 128});
    DestroyNow(pane.node());
  }
}

TEST_F(GlassTest, OtherCamerasSeeItWhole) {
  glass.Add(Put(Red, {0, 0, 5}, 2));
  // The fixture's camera, which Check draws with, is no longer the one that sees through.
  glass.view = &stage.Add("Other").Add<Camera>();
  Check({255, 0, 0});
}

// Furniture that looks alike is one mesh.
TEST_F(GlassTest, LeavesTheRestOfAMeshSolid) {
  auto pair = ::Make<Mesh>(*Mesh::Box());
  // The number of indices in one box, which is both where the second box starts and how long it
  // is.
  const auto corners = static_cast<int>(pair->indices.size());
  pair->Append(*Mesh::Box(), Matrix4::Pose({2, 0, 0}, {}));
  pair->Append(*Mesh::Box(), Matrix4::Pose({-2, 0, 0}, {}));
  pair->Changed();
  glass.Add(Put(Red, {0, 0, 5}, 1, pair), {corners, corners});
  Check({255, 0, 0});
  // Column 54 lies on the box at x = 2, the glass one, before black; column 10 on the one at x =
  // -2.
  Check({64, 0, 0}, 54);
  Check({255, 0, 0}, 10);
}
