/*
 * Checks how coarser levels are made for dense meshes and chosen by their size on the screen.
 * Generating hands work to the workers and takes up the results in later frames, so the tests
 * alternate between both before they look. The levels are kept in the shared mesh, next to its
 * untouched indices, and rendered pictures show whether the choice can be seen.
 */
#include <gtest/gtest.h>

#include "app/files/models/QueltMeshLods.h"
#include "base/Workers.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

using QUELT::GlbTools::QueltMeshLods;

namespace {

// A round thing with dents, as dense as one likes.
Own<Mesh> Dented(int around, int upwards) {
  Own<Mesh> mesh = Mesh::MakeSphere(around, upwards);
  // Each point moves along its own direction by at most a tenth, which gives the simplifier real
  // curvature to lose. Normals must follow the new places.
  for (Vector3& place : mesh->positions) place = place * (1 + 0.1f * std::sin(place.x * 9) * std::sin(place.y * 11));
  mesh->ComputeNormals();
  mesh->Changed();
  return mesh;
}

struct Scenery {
  Stage stage;
  Own<RenderTarget> target = Make<RenderTarget>(128, 128);
  Camera& camera = stage.Add("Camera").Add<Camera>([this](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 1};
    made.SetTarget(target);
  });
  MeshRenderer& Put(const Own<Mesh>& mesh) {
    return stage.Add("Thing").Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(mesh);
      renderer.SetMaterial(Make<Material>(Shader::Lit()));
    });
  }
  // Work goes back and forth between workers and frames, so one round might not see it through.
  void Wait() {
    for (int i = 0; i < 8; ++i) {
      Workers::Finish();
      stage.Frame();
    }
  }
  Pixels Seen(float distance) {
    camera.node().SetLocalPosition({0, 0, -distance});
    camera.Render();
    return Device::Read(*target);
  }
};

}  // namespace

// From afar nobody sees the difference.
TEST(ModelDetail, LargeMeshesGetCoarserLevels) {
  Scenery scene;
  scene.stage.Add("Sun").Add<Light>([](Light& light) { light.kind = Light::Kind::Sun; });
  Own<Mesh> mesh = Dented(120, 60);
  MeshRenderer& thing = scene.Put(mesh);
  scene.Put(mesh).node().SetActive(false);  // shared: worked on once
  const std::vector<uint32_t> whole = mesh->indices;
  QueltMeshLods::Generate(&thing.node());
  // Asked twice, and with two renderers on one mesh, the work still counts as one mesh done.
  QueltMeshLods::Generate(&thing.node());
  scene.Wait();
  ASSERT_EQ(QueltMeshLods::MeshesDone.Get(), 1);
  EXPECT_EQ(mesh->indices, whole);  // what computes with triangles sees them all
  ASSERT_GE(mesh->LevelCount(), 4);
  for (int level = 1; level < mesh->LevelCount(); ++level)
    EXPECT_LT(mesh->PartOf(0, level).count, mesh->PartOf(0, level - 1).count * 0.85f);
  // Something large on the screen gets the finest level 0, something tiny the last one.
  EXPECT_EQ(mesh->LevelFor(2000), 0);
  EXPECT_EQ(mesh->LevelFor(4), mesh->LevelCount() - 1);

  for (float distance : {3.0f, 12.0f, 40.0f}) {
    Pixels chosen = scene.Seen(distance);
    // Zero forces the finest level for comparison; -1 gives the choice back to the renderer.
    thing.forcedLevel = 0;
    Pixels finest = scene.Seen(distance);
    thing.forcedLevel = -1;
    double off = 0;
    for (size_t i = 0; i < finest.rgba.size(); ++i) off += std::abs(finest.rgba[i] - chosen.rgba[i]);
    // The mean difference per colour byte, out of 255, so a few changed edge pixels are allowed.
    EXPECT_LT(off / static_cast<double>(finest.rgba.size()), 0.5) << distance;
  }
  thing.forcedLevel = mesh->LevelCount() - 1;
  EXPECT_GT(scene.Seen(3).At(64, 64)[0], 20);  // still whole

  // Levels belong to the old geometry, so a changed mesh falls back to its one full level.
  mesh->Changed();
  EXPECT_EQ(mesh->LevelCount(), 1);
}

TEST(ModelDetail, SmallFlatAndKnownMeshesAreLeftAlone) {
  Scenery scene;
  Own<Mesh> small = Dented(20, 20), flat = Dented(60, 60);
  // As dense as the mesh that is dropped below, but squashed to a tenth of its height, so that
  // flatness is what excludes it.
  for (Vector3& place : flat->positions) place.y *= 0.1f;
  flat->Changed();
  for (const Own<Mesh>& mesh : {small, flat}) QueltMeshLods::Generate(&scene.Put(mesh).node());
  Own<Mesh> gone = Dented(60, 60);
  // The task gets just a weak reference, and the mesh is freed while it may still be at work; it
  // must end without counting it.
  QueltMeshLods::Generate({Ref<Mesh>(gone.Get())}).Forget();
  gone = nullptr;
  scene.Wait();
  EXPECT_EQ(QueltMeshLods::MeshesDone.Get(), 0);
  EXPECT_EQ(small->LevelCount() + flat->LevelCount(), 2);
}

TEST(ModelDetail, TheScreenSizeOfLevelsFollowsFromTheirErrors) {
  const float one[] = {0.01f}, several[] = {0.01f, 0.01f, 0.04f};
  auto curve = QueltMeshLods::CurveOf(one, 1);
  // One error gives no second point to fit a line through, so the slope is a fixed 0.8.
  EXPECT_FLOAT_EQ(curve.slope, 0.8f);
  EXPECT_NEAR(curve.bias, 1 - 0.8f * std::log2(0.0025f), 1e-4);  // where the error is a pixel large
  curve = QueltMeshLods::CurveOf(several, 1);
  EXPECT_GE(curve.slope, 0.3f);
  // The curve may not pick a level before its error is small enough: error 0.01 belongs to size
  // 0.0025 and level 1, error 0.04 to size 0.01 and level 3.
  EXPECT_LE(curve.slope * std::log2(0.0025f) + curve.bias, 1.0001f);
  EXPECT_LE(curve.slope * std::log2(0.01f) + curve.bias, 3.0001f);
}
