/*
 * One model of three parts shares a picture, a material and a box mesh, and its memory report must
 * count what they share once.
 */
#include <gtest/gtest.h>

#include "app/files/models/GlbMemoryProfiler.h"
#include "engine/device/Texture.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

namespace {

TEST(ModelMemory, CountsWhatIsSharedOnce) {
  Stage stage;
  Node& model = stage.Add("Model");
  auto material = Make<Material>(Shader::Lit(), "Paint");
  material->SetPicture(Make<Texture>(64, 32));
  for (int i = 0; i < 3; ++i) {
    auto& part = model.AddChild("Part").Add<MeshRenderer>();
    part.SetMesh(Mesh::Box());
    part.SetMaterial(material);
  }
  GlbMemoryProfiler::Counted counted;
  auto report = GlbMemoryProfiler::Analyze(&model, &counted);
  // Four bytes for each pixel and nothing for smaller copies: 64 * 32 * 4 = 8192.
  EXPECT_EQ(report.textureBytes, 64 * 32 * 4);
  EXPECT_EQ(report.meshBytes, static_cast<int64_t>(Mesh::Box()->Bytes()));
  EXPECT_EQ(report.totalBytes, report.textureBytes + report.meshBytes + report.materialBytes + report.audioBytes);
  ASSERT_EQ(report.assets.size(), 3u);
  EXPECT_EQ(report.assets[0].detail, "64x32 RGBA8");
  // The counted object carries over between calls, so a second look at the same model with it adds
  // nothing.
  EXPECT_EQ(GlbMemoryProfiler::Analyze(&model, &counted).totalBytes, 0);
  // Steps are of 1024: 1536 / 1024 gives 1.5. The last shift starts from int64_t because 3 << 30
  // does not fit into an int.
  for (auto [bytes, text] : {std::pair<int64_t, const char*>{1023, "1023 B"},
                             {1536, "1.5 KB"},
                             {1 << 20, "1.00 MB"},
                             {int64_t{3} << 30, "3.00 GB"}}) {
    EXPECT_EQ(GlbMemoryProfiler::FormatBytes(bytes), text);
  }
}

}  // namespace
