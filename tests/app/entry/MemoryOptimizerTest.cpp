/*
 * Checks the sizes chosen for pictures and the packing of textures that a model already shows. The
 * first test only does sums. The second puts painted textures on two materials of one node, lets
 * CompressModelTextures fill the queue MemoryOptimizer::Later, then runs frames until
 * DrainUnderCover has emptied it, and compares what a blit shows before and after.
 */
#include <gtest/gtest.h>

#include "app/files/pictures/MemoryOptimizer.h"
#include "base/Workers.h"
#include "engine/device/Device.h"
#include "engine/files/PackedPixels.h"
#include "engine/render/Blit.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

namespace {

// Paints red rising with x and green with y. The product is formed in int before the division, so
// 255 * 255 / 256 gives 254 and nothing overflows the byte.
Own<Texture> Picture(int width, int height) {
  Pixels pixels(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const uint8_t color[] = {static_cast<uint8_t>(x * 255 / width), static_cast<uint8_t>(y * 255 / height), 90, 255};
      std::copy_n(color, 4, pixels.At(x, y));
    }
  }
  return Make<Texture>(pixels, TextureOptions{.mips = true});
}

Pixels Seen(const Texture& texture) {
  auto target = Make<RenderTarget>(64, 64);
  Blit(&texture, *target);
  return Device::Read(*target);
}

}  // namespace

TEST(MemoryOptimizer, PicturesAreNoLargerThanAScreenNeeds) {
  using Size = std::pair<int, int>;
  // In order: may shrink, may pack, longest side. 3001x2001 shrinks by 2048/3001 to 2048x1366;
  // packing also wants multiples of four, hence 1364, or 3000x2000 without shrinking.
  const MemoryOptimizer::ImageRules both{true, true, 2048}, resize{true, false, 2048}, compress{false, true, 2048};
  EXPECT_EQ(both.SizeOf(4096, 1024), Size(2048, 512));
  EXPECT_EQ(both.SizeOf(3001, 2001), Size(2048, 1364));
  EXPECT_EQ(both.SizeOf(31, 5000), Size(31, 5000));
  EXPECT_EQ(resize.SizeOf(3001, 2001), Size(2048, 1366));
  EXPECT_EQ(compress.SizeOf(3001, 2001), Size(3000, 2000));

  EXPECT_EQ(PackedSize(1000, 600, 2048), Size(1024, 512));
  // 3072 lies midway between 2048 and 4096, and the limit rules out the latter.
  EXPECT_EQ(PackedSize(3072, 3072, 2048), Size(2048, 2048));
  // 6 is as far from 4 as from 8, and the tie goes down.
  EXPECT_EQ(NearestPowerOfTwo(6, 2048), 4);
  EXPECT_EQ(NearestPowerOfTwo(7, 2048), 8);
}

// Who shows it notices nothing, but it takes a quarter of the memory. Normals stay exact, whoever else shows them.
TEST(MemoryOptimizer, TexturesInUseArePackedWhereTheyAre) {
  Stage stage;
  Own<Texture> colors = Picture(256, 128), normals = Picture(256, 128), tiny = Picture(16, 16);
  Own<Material> material = Material::Of("Standard/Lit"), other = material->Copy();
  material->Set("_BaseMap", colors);
  material->Set("_BumpMap", normals);
  other->Set("_BaseMap", normals);
  other->Set("_EmissionMap", tiny);
  Node& thing = stage.Add("Thing");
  // The normals are met first as a _BaseMap and only afterwards as a _BumpMap, so one material
  // alone cannot decide what may be packed.
  thing.Add<MeshRenderer>([&](MeshRenderer& renderer) { renderer.materials = {other, material}; });

  Pixels before = Seen(*colors);
  size_t bytes = colors->Bytes();
  MemoryOptimizer::CompressModelTextures(&thing);
  MemoryOptimizer::CompressModelTextures(&thing);  // what waits already is not taken twice
  // Only colors waits: normals serve as a _BumpMap, tiny is too small, and the second call added
  // nothing.
  ASSERT_EQ(MemoryOptimizer::Later->size(), 1u);
  Task<> drained = MemoryOptimizer::DrainUnderCover(15, 50);
  for (int frame = 0; frame < 200 && !drained.Done(); ++frame) {
    Workers::Finish();
    stage.Frame();
  }
  EXPECT_TRUE(drained.Done());

  // The texture object stays the same, so materials need no new reference.
  EXPECT_EQ(material->GetTexture("_BaseMap"), colors.Get());
  EXPECT_EQ(colors->format(), TextureFormat::Packed);
  EXPECT_LE(colors->Bytes() * 3, bytes);
  EXPECT_EQ(normals->format(), TextureFormat::Rgba8);
  EXPECT_EQ(tiny->format(), TextureFormat::Rgba8);
  Pixels after = Seen(*colors);
  int worst = 0;
  for (size_t i = 0; i < before.rgba.size(); ++i) worst = std::max(worst, std::abs(before.rgba[i] - after.rgba[i]));
  EXPECT_LE(worst, 6);
}
