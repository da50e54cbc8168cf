/*
 * Checks the reading and writing of picture files by sending known pictures through the encoders
 * and back through the decoders: whole, too large, turned or damaged. Slope supplies a gradient
 * whose value at any place can be reckoned from its position. Decoding returns an empty message
 * when it succeeds and a reason when it fails, so the tests look at the pixels of a good file only
 * after checking the message.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/files/Photo.h"
#include "engine/files/Pixels.h"

namespace {

// Red rises with x and green with y, so swapped axes, a mirrored picture or a shift show in the
// values.
Pixels Slope(int width, int height) {
  Pixels pixels(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      uint8_t* p = pixels.At(x, y);
      p[0] = static_cast<uint8_t>(x * 255 / width);
      p[1] = static_cast<uint8_t>(y * 255 / height);
      p[2] = 40;
      p[3] = static_cast<uint8_t>(255 - x);
    }
  }
  return pixels;
}

}  // namespace

TEST(Pixels, PngKeepsEveryValue) {
  Pixels slope = Slope(37, 21), back;
  ASSERT_EQ(Pixels::Decode(slope.EncodePng(), back), "");
  EXPECT_EQ(back.width, 37);
  EXPECT_EQ(back.rgba, slope.rgba);
}

TEST(Pixels, JpegKeepsTheLookAndSavesBytes) {
  Pixels slope = Slope(64, 48), back;
  auto fine = slope.EncodeJpeg(90), rough = slope.EncodeJpeg(30);
  EXPECT_LT(rough.size(), fine.size());
  ASSERT_EQ(Pixels::Decode(fine, back), "");
  ASSERT_EQ(back.height, 48);
  // Red is 60 * 255 / 64 = 239 here and green 2 * 255 / 48 = 10, give or take what the lossy
  // coding changes. Alpha was 195, but JPEG has no place for it, so it comes back opaque.
  EXPECT_NEAR(back.At(60, 2)[0], slope.At(60, 2)[0], 8);
  EXPECT_NEAR(back.At(60, 2)[1], slope.At(60, 2)[1], 8);
  EXPECT_EQ(back.At(60, 2)[3], 255);
}

// Wide panoramas, and what phones with very fine cameras take.
TEST(Pixels, JpegsTooLargeToHoldComeSmaller) {
  struct Case {
    int width, height, toWidth, toHeight;
  };
  // Pictures are halved until the width fits, and odd sizes are rounded up: 40001 is still 20001
  // after one halving, so it is quartered to 10001, and its 30 rows become 8.
  for (const Case& one : {Case{16384, 8, 16384, 8}, Case{16386, 32, 8193, 16}, Case{40001, 30, 10001, 8}}) {
    Pixels back;
    ASSERT_EQ(Pixels::Decode(Slope(one.width, one.height).EncodeJpeg(90), back), "") << one.width;
    EXPECT_EQ(std::pair(back.width, back.height), std::pair(one.toWidth, one.toHeight));
    EXPECT_NEAR(back.At(back.width * 3 / 4, back.height / 2)[0], 191, 8);
    EXPECT_NEAR(back.At(back.width * 3 / 4, back.height - 1)[1], 255 - 255 / back.height, 24);
  }
}

// The sensor's first corner is red; a phone notes where that belongs.
TEST(Photo, StandsUprightHoweverThePhoneWasHeld) {
  Pixels sensor(32, 16);
  for (int y = 8; y < 16; ++y) {
    // Rows count from the bottom, so y from 8 to 15 is the upper half and this patch the top left
    // corner.
    for (int x = 0; x < 8; ++x) sensor.At(x, y)[0] = 255;
  }
  struct Case {
    uint8_t lie;
    bool aside, right, below;
  };
  // The values 5 to 8 swap width and height; 9 is out of range and must be read like 1.
  for (const Case& one : {Case{1, false, false, false},
                          {2, false, true, false},
                          {3, false, true, true},
                          {4, false, false, true},
                          {5, true, false, false},
                          {6, true, true, false},
                          {7, true, true, true},
                          {8, true, false, true},
                          {9, false, false, false}}) {
    for (bool bigFirst : {true, false}) {
      std::vector<uint8_t> notes = {0xff, 0xe1, 0, 34, 'E', 'x', 'i', 'f', 0, 0};
      const std::vector<uint8_t> big = {'M', 'M', 0, 42, 0, 0, 0,       8, 0, 1, 0x01, 0x12, 0,
                                        3,   0,   0, 0,  1, 0, one.lie, 0, 0, 0, 0,    0,    0};
      const std::vector<uint8_t> small = {'I', 'I', 42, 0, 8, 0,       0, 0, 1, 0, 0x12, 0x01, 3,
                                          0,   1,   0,  0, 0, one.lie, 0, 0, 0, 0, 0,    0,    0};
      notes.insert(notes.end(), (bigFirst ? big : small).begin(), (bigFirst ? big : small).end());
      std::vector<uint8_t> file = sensor.EncodeJpeg(90);
      // The note goes in behind the two bytes that open a JPEG, which have to stay first.
      file.insert(file.begin() + 2, notes.begin(), notes.end());
      Pixels photo;
      ASSERT_EQ(Photo::Decode(file, photo), "") << int(one.lie);
      ASSERT_EQ(photo.width, one.aside ? 16 : 32) << int(one.lie);
      // Three pixels lie between this place and the picture's edges, which is well inside the red
      // patch of eight, away from its blurred rim.
      EXPECT_GT(photo.At(one.right ? photo.width - 4 : 3, one.below ? 3 : photo.height - 4)[0], 200) << int(one.lie);
      for (size_t cut = 0; cut < 40; ++cut) Photo::Orientation(std::span(file).first(cut));  // half a note is none
    }
  }
}

TEST(Pixels, DamagedFilesSayWhy) {
  std::vector<uint8_t> png = Slope(50, 50).EncodePng(), jpeg = Slope(50, 50).EncodeJpeg(80);
  std::vector<uint8_t> huge = png;
  huge[16] = 0x7f;  // a width of two thousand million
  struct Case {
    std::vector<uint8_t> bytes;
    const char* says;
  } cases[] = {
      {{}, "empty"},
      {{'G', 'I', 'F', '8', '9', 'a'}, "neither"},
      {{png.begin(), png.begin() + 90}, ""},
      {{jpeg.begin(), jpeg.end() - static_cast<ptrdiff_t>(jpeg.size() / 3)}, "end"},
      {huge, ""},
      {{'R', 'I', 'F', 'F', 0, 0, 0, 0, 'W', 'E', 'B', 'P', 0}, "damaged"},
  };
  for (const Case& one : cases) {
    Pixels pixels;
    std::string wrong = Pixels::Decode(one.bytes, pixels);
    EXPECT_NE(wrong, "");
    EXPECT_NE(wrong.find(one.says), std::string::npos) << wrong;
    EXPECT_TRUE(pixels.rgba.empty());
  }
}

// Changed and cut bytes must end in a picture or a reason, never elsewhere.
TEST(Pixels, SurvivesChangedFiles) {
  // A fixed seed, so that a round that fails does so again on the next run.
  std::srand(7);
  const std::vector<uint8_t> files[] = {Slope(24, 24).EncodePng(), Slope(24, 24).EncodeJpeg(70)};
  for (int round = 0; round < 4000; ++round) {
    std::vector<uint8_t> bytes = files[round % 2];
    // Counts down to zero inclusive, so one to six changes are made, some perhaps to the same
    // byte.
    for (int change = std::rand() % 6; change >= 0; --change) {
      bytes[static_cast<size_t>(std::rand()) % bytes.size()] = static_cast<uint8_t>(std::rand());
    }
    if (round % 5 == 0) bytes.resize(static_cast<size_t>(std::rand()) % bytes.size());
    Pixels pixels;
    if (Pixels::Decode(bytes, pixels).empty())
      EXPECT_EQ(pixels.rgba.size(), static_cast<size_t>(pixels.width * pixels.height * 4));
  }
}
