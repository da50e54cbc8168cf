#include <gtest/gtest.h>

#include <cmath>

#include "base/Workers.h"
#include "engine/device/TextureUpload.h"
#include "engine/files/PackedPixels.h"
#include "engine/render/Blit.h"
#include "tests/support/engine/Stage.h"

namespace {

// How far the packed picture is off as the device shows it, in steps of 255.
double Wrong(const Pixels& pixels, Packing packing) {
  TextureUpload::packing = packing;
  auto sent = Workers::Run([&] {
    return std::make_shared<TextureUpload>(Pixels::Halvings(pixels), TextureOptions{.format = TextureFormat::Packed});
  });
  Workers::Finish();
  Own<Texture> texture = sent.Result()->Finish();
  EXPECT_EQ(texture->format(), TextureFormat::Packed);
  EXPECT_LT(texture->Bytes(), pixels.rgba.size() / 2);
  auto target = Make<RenderTarget>(pixels.width, pixels.height);
  Blit(texture.Get(), *target);
  Pixels seen = Device::Read(*target);
  EXPECT_EQ(seen.At(10, 10)[3], 255);
  double off = 0;
  for (size_t i = 0; i < pixels.rgba.size(); ++i) off += std::pow(pixels.rgba[i] - seen.rgba[i], 2);
  return std::sqrt(off / static_cast<double>(pixels.rgba.size()));
}

}  // namespace

// Skies, edges and transparent parts.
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
  Device::Open();
  const Packing own = TextureUpload::packing;
  EXPECT_LT(Wrong(pixels, Packing::Etc2), 8);  // it has no good way for edges between two hues
  EXPECT_LT(Wrong(pixels, Packing::Bc7), 2.5);
  TextureUpload::packing = own;
}
