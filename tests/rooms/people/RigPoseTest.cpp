/*
 * Checks how a pose of head and hands is packed into bytes and read back, and how received poses
 * are played back. The codec tests pin exact bytes, the loss in a round trip, and that failed
 * reads leave an empty pose. The buffer shows poses a tenth of a second late, so that it can blend
 * between two it already has.
 */
#include <gtest/gtest.h>

#include <vector>

#include "rooms/people/RigPose.h"

using namespace Quelt::XR;

namespace {

std::vector<uint8_t> WrittenPose(const RigPose& pose) {
  std::vector<uint8_t> bytes(RigPoseCodec::Size);
  RigPoseCodec::Write(pose, std::span<uint8_t, RigPoseCodec::Size>(bytes));
  return bytes;
}
std::vector<uint8_t> Part(const std::vector<uint8_t>& bytes, int from, int count) {
  return {bytes.begin() + from, bytes.begin() + from + count};
}

// Other devices read these bytes: they are part of the rooms' language.
TEST(RigPose, IsWrittenAsOtherDevicesReadIt) {
  std::vector<uint8_t> none = WrittenPose({});
  // Read with the low byte first this is 0xE0080200: the top two bits, 3, name the part left out,
  // w, and each of the three ten-bit fields holds 512, the middle, for zero.
  EXPECT_EQ(Part(none, 6, 4), (std::vector<uint8_t>{0x00, 0x02, 0x08, 0xE0}));
  EXPECT_EQ(Part(none, 10, 6), std::vector<uint8_t>(6));

  RigPose pose;
  pose.HeadPosition = {1.5f, -0.25f, 0};
  pose.HeadRotation = {0.5f, 0.5f, 0.5f, 0.5f};
  pose.RightTracked = true;
  pose.LeftGrip = 0.3f;
  pose.LeftTrigger = 0.7f;
  pose.RightGrip = 0.5f;
  pose.RightTrigger = 7;
  std::vector<uint8_t> bytes = WrittenPose(pose);
  // Positions are half floats, low byte first: 1.5 is 0x3E00 and -0.25 is 0xB400. The rotation has
  // 873 in each field, from (0.5 / 0.7071 + 1) / 2 * 1023.
  EXPECT_EQ(Part(bytes, 0, 10), (std::vector<uint8_t>{0x00, 0x3E, 0x00, 0xB4, 0, 0, 0x69, 0xA7, 0x9D, 0x36}));
  // Fingers take four bits each, and halves go to the even number: 0.3 * 15 = 4.5 gives 4, 10.5
  // gives 10 and 7.5 gives 8. The trigger of 7 is held to 15.
  EXPECT_EQ(Part(bytes, 30, 3), (std::vector<uint8_t>{2, 4 << 4 | 10, 8 << 4 | 15}));
  // A quaternion and its negative are the same turn, so they have to give the same bytes.
  pose.HeadRotation = {-0.5f, -0.5f, -0.5f, -0.5f};
  EXPECT_EQ(WrittenPose(pose), bytes);
}

TEST(RigPose, ComesBackAsItWas) {
  RigPose pose;
  pose.HeadPosition = {0.1f, 1.62f, -0.05f};
  pose.HeadRotation = Quaternion::Euler({20, 200, 5});
  pose.LeftRotation = Quaternion::Euler({-80, 10, 170});
  pose.LeftTracked = true;
  pose.LeftGrip = 1;
  std::vector<uint8_t> bytes = WrittenPose(pose);
  RigPose read;
  ASSERT_TRUE(RigPoseCodec::Read(bytes, read));
  EXPECT_LT(Distance(read.HeadPosition, pose.HeadPosition), 0.001f);
  EXPECT_LT(Angle(read.HeadRotation, pose.HeadRotation), 0.2f);
  EXPECT_LT(Angle(read.LeftRotation, pose.LeftRotation), 0.2f);
  EXPECT_TRUE(read.LeftTracked && !read.RightTracked && read.LeftGrip == 1);
  bytes.resize(RigPoseCodec::SizeWithoutFingers);
  // Data without the finger bytes is still accepted, and the grip becomes 0 instead of keeping the
  // 1 read before.
  ASSERT_TRUE(RigPoseCodec::Read(bytes, read));
  EXPECT_EQ(read.LeftGrip, 0);
  bytes.pop_back();
  EXPECT_FALSE(RigPoseCodec::Read(bytes, read));
  EXPECT_EQ(read, RigPose());
}

// One changed program must not spoil everybody's picture.
TEST(RigPose, IsNobodysWhenNoBodyReachesSoFar) {
  for (float far : {std::numeric_limits<float>::infinity(), std::nanf(""), -50.0f}) {
    RigPose pose, read;
    pose.RightPosition.x = far;
    std::vector<uint8_t> bytes(RigPoseCodec::Size);
    RigPoseCodec::Write(pose, std::span<uint8_t, RigPoseCodec::Size>(bytes));
    EXPECT_FALSE(RigPoseCodec::Read(bytes, read));
    EXPECT_EQ(read, RigPose());
  }
}

TEST(RigPose, IsShownAMomentLate) {
  RigPoseBuffer buffer;
  auto add = [&](double at, float height) {
    RigPose pose;
    pose.HeadPosition.y = height;
    buffer.Add(at, pose);
  };
  auto height = [&](double now) { return buffer.Sample(now).HeadPosition.y; };
  EXPECT_EQ(height(1), 0);
  add(1, 1);
  add(1.05, 2);
  add(1.02, 9);
  // Shows the time 1.025, halfway from 1 to 1.05. The 9 arrived after a newer pose and is left
  // out.
  EXPECT_NEAR(height(1.125), 1.5f, 0.001f);
  EXPECT_EQ(height(1.2), 2);
  EXPECT_EQ(height(1.05), 1);
  // While nothing moves nothing is said: it rested until just before the next word.
  add(3, 3);
  EXPECT_EQ(height(2.5), 2);
  // Shows 2.975. The rest ends 0.05 before the new pose, at 2.95, so half the way from 2 to 3 is
  // done.
  EXPECT_NEAR(height(3.075), 2.5f, 0.001f);
  for (int i = 4; i <= 30; ++i) add(3 + 0.05 * (i - 3), static_cast<float>(i));
  // Of the 30 poses taken in, the latest 24 remain, with heights 7 to 30, and a time before them
  // shows the oldest.
  EXPECT_EQ(height(0), 7);  // the first ones are gone
  buffer.Clear();
  EXPECT_FALSE(buffer.HasPose());
}

}  // namespace
