#include "engine/render/PackedPixels.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/Workers.h"
#include "engine/render/Blit.h"
#include "engine/render/TextureUpload.h"
#include "tests/support/engine/Stage.h"

namespace {

// Skies, edges and transparent parts, as the device shows them again.
TEST(PackedPictures, LookLikeTheirPixels) {
  Stage stage;
  Pixels pixels(130, 66);  // whose last blocks are not full
  for (int y = 0; y < 66; ++y) {
    for (int x = 0; x < 130; ++x) {
      uint8_t* at = pixels.At(x, y);
      bool disc = std::hypot(x - 60, y - 30) < 20;
      at[0] = static_cast<uint8_t>(disc ? 250 : 40 + y);
      at[1] = static_cast<uint8_t>(disc ? 220 : 90 + x / 2);
      at[2] = static_cast<uint8_t>(disc ? 120 : 160 + y);
      at[3] = static_cast<uint8_t>(x < 100 ? 255 : 255 - (x - 100) * 8);
    }
  }
  auto target = Make<RenderTarget>(130, 66);
  auto sent = Workers::Run([&] {
    return std::make_shared<TextureUpload>(Pixels::Halvings(pixels), TextureOptions{.format = TextureFormat::Packed});
  });
  Workers::Finish();
  Own<Texture> texture = sent.Result()->Finish();
  ASSERT_EQ(texture->format(), TextureFormat::Packed);
  EXPECT_LT(texture->Bytes(), pixels.rgba.size() / 2);
  Blit(texture.Get(), *target);
  Pixels seen = Device::Read(*target);
  double off = 0;
  for (size_t i = 0; i < pixels.rgba.size(); ++i) {
    double wrong = pixels.rgba[i] - seen.rgba[i];
    off += wrong * wrong;
  }
  EXPECT_LT(std::sqrt(off / static_cast<double>(pixels.rgba.size())), 2.5);
  EXPECT_EQ(seen.At(10, 10)[3], 255);
}

}  // namespace
