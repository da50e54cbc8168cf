/*
 * Compares digests and seeded random numbers with fixed values, and checks the form of ids and the
 * limits of unpacking. The fixed values make a changed algorithm show up as a failure, even if its
 * results still look plausible.
 */
#include <gtest/gtest.h>

#include "base/Random.h"
#include "base/Text.h"
#include "base/data/GZip.h"
#include "base/data/Hash.h"

TEST(Hash, GivesTheKnownDigests) {
  EXPECT_EQ(Text::Hex(Hash::Md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(Text::Hex(Hash::Sha1("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_EQ(Text::Hex(Hash::Sha256("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
  EXPECT_EQ(Text::Hex(Hash::HmacSha256("key", "The quick brown fox jumps over the lazy dog")),
            "f7bc83f430538424b13298e6aa6fb143ef4d59a14946175997479dbc2d1a3cd8");
  EXPECT_EQ(Hash::OfText(""), 0x811C9DC5u);
  EXPECT_EQ(Hash::OfText("a"), 0xE40C292Cu);
  EXPECT_EQ(Hash::OfText("foobar"), 0xBF9CF968u);
  // Units above 255 enter whole: (basis ^ 0xD83D) * prime, then 0xDE00.
  EXPECT_EQ(Hash::OfText("😀"), ((0x811C9DC5u ^ 0xD83D) * 16777619u ^ 0xDE00) * 16777619u);
}

TEST(Random, IsTheSameForASeedEverywhere) {
  Random random(7);
  EXPECT_EQ(random.Next(), 0x63CBE1E4u);
  std::vector<int> order{0, 1, 2, 3, 4, 5, 6, 7};
  Random(1).Shuffle(order);
  EXPECT_EQ(order, (std::vector<int>{0, 3, 7, 1, 2, 6, 5, 4}));
  std::array<int, 6> counts{};
  // The upper end is excluded: -3 to 2 are six values, about 10000 draws for each. A 3 would index
  // past the array.
  for (int i = 0; i < 60000; ++i) ++counts[static_cast<size_t>(random.Whole(-3, 3) + 3)];
  for (int count : counts) EXPECT_NEAR(count, 10000, 500);
  // An empty range gives its lower end instead of dividing by a width of zero.
  EXPECT_EQ(random.Whole(INT32_MIN, INT32_MIN), INT32_MIN);
  // Rounding to float can turn a value just below 1 into 1, which must not come out.
  for (int i = 0; i < 1000; ++i) ASSERT_LT(random.Unit(), 1.0f);
}

TEST(Secure, IdsHaveTheirForm) {
  EXPECT_TRUE(Pattern("^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$").In(Secure::Id()));
  EXPECT_EQ(Secure::HexId().size(), 32u);
  EXPECT_NE(Secure::Bytes(300), Secure::Bytes(300));
}

TEST(GZip, PacksAndRefusesDamageAndBombs) {
  std::string text(1'000'000, 'x');
  std::string packed = GZip::Pack(text);
  EXPECT_LT(packed.size(), 5000u);
  EXPECT_EQ(GZip::Unpack(packed), text);
  // A limit equal to the unpacked size is enough; one byte less refuses the whole text.
  EXPECT_EQ(GZip::Unpack(packed, text.size()), text);
  EXPECT_FALSE(GZip::Unpack(packed, text.size() - 1));
  EXPECT_FALSE(GZip::Unpack(packed.substr(0, packed.size() - 1)));
  // A gzip stream ends with four bytes of checksum and four of length, so this flips a bit in the
  // checksum while the packed data stays whole.
  packed[packed.size() - 5] ^= 1;
  EXPECT_FALSE(GZip::Unpack(packed));
  EXPECT_FALSE(GZip::Unpack(""));
  // An empty text is a valid result and differs from a refusal.
  EXPECT_EQ(GZip::Unpack(GZip::Pack("")), "");
}
