/*
 * Compares what a reflection probe has captured with what a camera sees from the same place, and
 * checks the mirroring and copying that build on it. Surroundings has a probe and a camera, both
 * at the origin; Put adds a coloured box, and Look turns the camera and returns its picture. Sky,
 * ambient light and quality are shared state rather than part of a camera, so a test sets them
 * before the looks that depend on them.
 */
#include <gtest/gtest.h>

#include "base/Workers.h"
#include "engine/render/Blit.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Quality.h"
#include "engine/render/ReflectionProbe.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

namespace {

// Coloured boxes all around the origin, none of them in the middle of what one sees, so that nothing turned or
// mirrored looks right.
struct Surroundings {
  Stage stage;
  ReflectionProbe& probe = stage.Add("Probe").Add<ReflectionProbe>([](ReflectionProbe& made) { made.resolution = 64; });
  Own<RenderTarget> target = Make<RenderTarget>(32, 32);
  Camera& camera = stage.Add("Camera").Add<Camera>([this](Camera& made) {
    made.SetTarget(target);
    made.background = {0, 0, 0, 1};
    made.fieldOfView = 80;
  });

  void Put(Vector3 place, const Color& color, float size = 2) {
    Node& node = stage.Add("Box");
    node.SetLocalPose(place, {}, One * size);
    node.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(Mesh::Box());
      // Unlit, so that a box shows one plain colour from wherever it is seen.
      Own<Material> material = Material::Of("Unlit/Color");
      material->SetColor(color);
      renderer.SetMaterial(material);
    });
  }
  Pixels Look(Vector3 way) {
    // For a view straight up or down, Up would run along the view and leave the roll open, so
    // Forward takes its place.
    Vector3 up = std::abs(way.y) > 0.9f ? Forward : Up;
    camera.node().SetLocalRotation(Quaternion::Looking(way, up));
    camera.Render();
    return Device::Read(*target);
  }
};

}  // namespace

// Drawn at once when somebody looks, or part by part while a window shows the room.
class ReflectionProbes : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Drawn, ReflectionProbes, testing::Bool());
TEST_P(ReflectionProbes, SeesTheWorldAsACameraDoes) {
  Surroundings around;
  Frames::SetDrawsScreen(GetParam());
  around.Put({6, 2, 1}, {1, 0, 0});
  around.Put({-6, -1, 2}, {0, 1, 0});
  around.Put({2, 6, 1}, {0, 0, 1});
  around.Put({1, -6, 2}, {1, 1, 0});
  around.Put({-2, 1, 6}, {1, 0, 1});
  around.Put({1, 2, -6}, {0, 1, 1});
  int request = around.probe.Render(true);
  // Render(true) returns a number to ask with before the picture is done; the frames below bring
  // it to its end.
  EXPECT_FALSE(around.probe.Finished(request));
  for (int frame = 0; frame < 24; ++frame) around.stage.Frame();
  ASSERT_TRUE(around.probe.Finished(request));
  ReflectionProbe::CatchUp();
  // One view for each face of the cube, and a slanting one that takes in the edge between two
  // faces.
  const Vector3 ways[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}, {1, 0.4f, 0.7f}};
  for (Vector3 way : ways) {
    // First the boxes themselves without a sky; then the camera gets no layers, so that nothing
    // but the captured cube is drawn.
    around.camera.layers = ~0u;
    Environment::Now().sky = nullptr;
    Pixels direct = around.Look(way);
    around.camera.layers = 0;
    Own<Material> sky = Material::Of("QUELT/Sky/CubeSky");
    sky->Set("_Tex", Own<Texture>(around.probe.texture()));
    Environment::Now().sky = sky;
    Pixels mirrored = around.Look(way);
    int differ = 0, colored = 0;
    for (size_t i = 0; i < direct.rgba.size(); ++i) {
      differ += std::abs(direct.rgba[i] - mirrored.rgba[i]) > 100;
      colored += i % 4 != 3 && direct.rgba[i] > 0;
    }
    // Two black pictures would agree perfectly, so there has to be some colour to compare.
    EXPECT_GT(colored, 40);
    EXPECT_LT(differ, colored / 4) << way.x << " " << way.y << " " << way.z;
  }
}

TEST(ReflectionProbe, ASkyDrawnPartByPartHasNoGaps) {
  Surroundings around;
  Frames::SetDrawsScreen(true);
  for (const float side : {-6.0f, 6.0f}) {
    around.Put({side, 2, 1}, {1, 0, 0});
    around.Put({1, side, 2}, {0, 1, 0});
    around.Put({2, 1, side}, {0, 0, 1});
  }
  around.probe.Render();
  const auto skyOf = [](const ReflectionProbe& probe) {
    Own<Material> sky = Material::Of("QUELT/Sky/CubeSky");
    sky->Set("_Tex", Own<Texture>(probe.texture()));
    sky->Set("_Light", 1.0f);
    return sky;
  };
  ReflectionProbe& copy = around.stage.Add("Sky").Add<ReflectionProbe>([&](ReflectionProbe& made) {
    // With no layers and the first probe's cube as its sky, this probe draws nothing but sky, and
    // a part left out shows against the original.
    made.layers = 0;
    made.sky = skyOf(around.probe);
  });
  const int request = copy.Render(true);
  // Comes before the frames, lest some of the 24 pass while that memory is still missing.
  Workers::Finish();  // they fetch the memory for it
  for (int frame = 0; frame < 24; ++frame) around.stage.Frame();
  ASSERT_TRUE(copy.Finished(request));
  around.camera.layers = 0;
  for (const Vector3 way : {Right, -Right, Up, -Up, Forward, -Forward}) {
    // Both cubes are viewed through the same kind of material, so that a difference comes from the
    // cubes.
    Environment::Now().sky = skyOf(around.probe);
    const Pixels whole = around.Look(way);
    Environment::Now().sky = skyOf(copy);
    const Pixels parts = around.Look(way);
    int differ = 0, coloured = 0;
    for (size_t i = 0; i < whole.rgba.size(); ++i) {
      differ += std::abs(whole.rgba[i] - parts.rgba[i]) > 100;
      coloured += i % 4 != 3 && whole.rgba[i] > 100;
    }
    EXPECT_GT(coloured, 20);
    EXPECT_LT(differ, coloured / 4) << way.x << " " << way.y << " " << way.z;
  }
}

TEST(ReflectionProbe, MetalMirrorsWhatStandsAroundIt) {
  Surroundings around;
  // Without ambient light, and with no lamp in the stage, the ball has only its reflection to
  // show.
  Environment::Now().ambient = {};
  around.Put({0, 0, -6}, {1, 0, 0}, 8);  // behind the camera
  Node& ball = around.stage.Add("Ball");
  ball.SetLocalPosition({0, 0, 2});
  ball.Add<MeshRenderer>([](MeshRenderer& renderer) {
    renderer.SetMesh(Mesh::Sphere());
    auto metal = Make<Material>(Shader::Lit());
    metal->Set("_Metallic", 1.0f);
    metal->Set("_Smoothness", 0.95f);
    renderer.SetMaterial(metal);
  });
  // The middle of the ball faces the camera and mirrors what lies behind it: dark before the probe
  // is drawn, the red box afterwards.
  EXPECT_LT(around.Look(Forward).At(16, 16)[0], 20);
  around.probe.Render();
  Pixels seen = around.Look(Forward);
  EXPECT_GT(seen.At(16, 16)[0], 120);
  EXPECT_LT(seen.At(16, 16)[1], 40);
}

// Whoever looks along it sees the red wall in it, but not where the device draws only what is cheap.
TEST(ReflectionProbe, PolishedFloorsAndPanesMirrorTheRoom) {
  for (const char* shader : {"Standard/Painted", "Standard/Pane"}) {
    Surroundings around;
    Environment::Now().ambient = {};
    around.probe.size = One * 30;
    // The view meets the floor's top, y = -1, at z = 3.3 and is thrown up at the same slope of
    // 0.3. It reaches the wall's front, z = 8, at about y = 0.4, within the wall's span from 0 to
    // 8.
    around.Put({0, 4, 12}, {1, 0, 0}, 8);
    // Drawn before the floor is there, so the floor isn't in the picture it mirrors.
    around.probe.Render();
    Node& floor = around.stage.Add("Floor");
    floor.SetLocalPose({0, -1.5f, 0}, {}, {14, 1, 14});
    floor.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(Mesh::Box());
      Own<Material> polished = Material::Of(shader);
      // Black, so that the red found in it must be mirrored.
      polished->SetColor({0, 0, 0, 0});
      polished->Set("_Smoothness", 0.8f);
      renderer.SetMaterial(polished);
    });
    const Vector3 ahead{0, -0.3f, 1};
    EXPECT_GT(around.Look(ahead).At(16, 16)[0], 15) << shader;
    EXPECT_LT(around.Look(ahead).At(16, 16)[1], 5) << shader;
    ASSERT_TRUE(Quality::Set("Desktop Low"));
    EXPECT_LT(around.Look(ahead).At(16, 16)[0], 5) << shader;
  }
}

TEST(Blit, CopiesWithAndWithoutAMaterial) {
  Pixels pixels(2, 2);
  const uint8_t colors[4][4] = {{255, 0, 0, 255}, {0, 255, 0, 255}, {0, 0, 255, 128}, {9, 9, 9, 0}};
  for (int i = 0; i < 4; ++i) std::copy_n(colors[i], 4, pixels.At(i % 2, i / 2));
  // Without smoothing a source pixel fills two by two pixels of the target unmixed, so the four
  // corners must hold the exact colours.
  Texture from(pixels, {.smooth = false});
  Own<RenderTarget> to = TemporaryTarget(4, 4);
  Blit(&from, *to);
  Pixels copy = Device::Read(*to);
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(std::equal(colors[i], colors[i] + 4, copy.At(i % 2 * 3, i / 2 * 3))) << i;
  RenderTarget* first = to.Get();
  // While the first target is held, a second request must get another one; once it is let go, the
  // first is handed out again.
  EXPECT_NE(TemporaryTarget(4, 4).Get(), first);
  to = nullptr;
  EXPECT_EQ(TemporaryTarget(4, 4).Get(), first);
}
