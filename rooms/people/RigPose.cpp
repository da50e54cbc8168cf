/*
 * Blends poses, packs them into bytes and back, and plays received ones at a given moment. Write
 * and Read go through the fields in the same order, so a change to one needs the same in the
 * other. The buffer is a ring with rising times: Add bridges pauses and drops what is late, and At
 * looks back from the newest pose for the two around a moment and has Lerp blend them.
 */
#include "rooms/people/RigPose.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace Quelt::XR {

RigPose RigPose::Lerp(const RigPose& a, const RigPose& b, float t) {
  t = Clamp01(t);
  auto between = [t](float from, float to) { return from + (to - from) * t; };
  // These values have nothing between them; from 0.5 on they are b's.
  const RigPose& nearer = t < 0.5f ? a : b;
  return {a.HeadPosition + (b.HeadPosition - a.HeadPosition) * t,
          Slerp(a.HeadRotation, b.HeadRotation, t),
          a.LeftPosition + (b.LeftPosition - a.LeftPosition) * t,
          Slerp(a.LeftRotation, b.LeftRotation, t),
          a.RightPosition + (b.RightPosition - a.RightPosition) * t,
          Slerp(a.RightRotation, b.RightRotation, t),
          nearer.LeftTracked,
          nearer.RightTracked,
          between(a.LeftGrip, b.LeftGrip),
          between(a.LeftTrigger, b.LeftTrigger),
          between(a.RightGrip, b.RightGrip),
          between(a.RightTrigger, b.RightTrigger),
          nearer.Crouched,
          nearer.Wearer};
}

// ---- in bytes, the lowest first

namespace {

// A number between 0 and `most`, halves going to the even neighbour.
uint32_t Level(float share, float most) {
  // Clamped after rounding: 0.5 of 15 is 7.5 and gives 8, while 1.2 gives 18 and then 15.
  return static_cast<uint32_t>(std::clamp(std::nearbyint(share * most), 0.0f, most));
}

struct Writer {
  uint8_t* at;
  void Put(uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) *at++ = static_cast<uint8_t>(value >> 8 * i);
  }
  // As half floats: between 1 and 2 metres the steps are about a millimetre. What is too large
  // becomes infinite, and Read refuses it.
  void Place(Vector3 place) {
    for (float axis : {place.x, place.y, place.z}) Put(std::bit_cast<uint16_t>(static_cast<_Float16>(axis)), 2);
  }
  // Without its largest part, which follows from the others.
  void Turn(Quaternion turn) {
    Quaternion unit = turn.Unit();
    float parts[] = {unit.x, unit.y, unit.z, unit.w};
    uint32_t left = 0;
    for (uint32_t i = 1; i < 4; ++i) {
      if (std::abs(parts[i]) > std::abs(parts[left])) left = i;
    }
    // Two bits tell which part is left out, then come three parts of ten: 32 in all.
    uint32_t packed = left;
    for (uint32_t i = 0; i < 4; ++i) {
      if (i == left) continue;
      // A turn and its negative are the same turn. The sign is chosen so that the missing part is
      // positive, as Reader assumes.
      float part = parts[left] < 0 ? -parts[i] : parts[i];
      // A part of 0 lies at 511.5 of 1023, is written as 512 and comes back as about 0.0007.
      packed =
          packed << RigPoseCodec::RotationBits |
          Level((part + RigPoseCodec::RotationRange) / (2 * RigPoseCodec::RotationRange), RigPoseCodec::RotationMax);
    }
    Put(packed, 4);
  }
  void Hand(float grip, float trigger) { Put(Level(grip, 15) << 4 | Level(trigger, 15), 1); }
};

struct Reader {
  const uint8_t* at;
  uint32_t Take(int bytes) {
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) value |= uint32_t{*at++} << 8 * i;
    return value;
  }
  float Half() { return std::bit_cast<_Float16>(static_cast<uint16_t>(Take(2))); }
  Vector3 Place() {
    float x = Half(), y = Half();
    return {x, y, Half()};
  }
  Quaternion Turn() {
    uint32_t packed = Take(4), left = packed >> 30;
    float parts[4], squares = 0;
    // The first part that was kept lies at bit 20, the next at 10, the last at 0.
    for (uint32_t i = 0, shift = 20; i < 4; ++i) {
      if (i == left) continue;
      float level = static_cast<float>(packed >> shift & RigPoseCodec::RotationMax) / RigPoseCodec::RotationMax;
      parts[i] = level * 2 * RigPoseCodec::RotationRange - RigPoseCodec::RotationRange;
      squares += parts[i] * parts[i];
      shift -= RigPoseCodec::RotationBits;
    }
    // Rounding can bring the squares above 1, and the root of a negative number is no number.
    parts[left] = std::sqrt(std::max(0.0f, 1 - squares));
    return Quaternion{parts[0], parts[1], parts[2], parts[3]}.Unit();
  }
  void Hand(float& grip, float& trigger) {
    uint32_t both = Take(1);
    grip = static_cast<float>(both >> 4) / 15;
    trigger = static_cast<float>(both & 15) / 15;
  }
};

}  // namespace

// Three places with their turns take 30 bytes and the state one: the 31 without fingers. Grips and
// triggers come last, so that the shorter form is simply the beginning.
void RigPoseCodec::Write(const RigPose& pose, std::span<uint8_t, Size> into) {
  Writer to{into.data()};
  to.Place(pose.HeadPosition);
  to.Turn(pose.HeadRotation);
  to.Place(pose.LeftPosition);
  to.Turn(pose.LeftRotation);
  to.Place(pose.RightPosition);
  to.Turn(pose.RightRotation);
  to.Put(
      (pose.LeftTracked ? 1u : 0) | (pose.RightTracked ? 2u : 0) | (pose.Crouched ? 4u : 0) | (pose.Wearer & 3u) << 3,
      1);
  to.Hand(pose.LeftGrip, pose.LeftTrigger);
  to.Hand(pose.RightGrip, pose.RightTrigger);
}

bool RigPoseCodec::Read(std::span<const uint8_t> from, RigPose& pose) {
  pose = {};
  if (from.size() < SizeWithoutFingers) return false;
  Reader bytes{from.data()};
  pose.HeadPosition = bytes.Place();
  pose.HeadRotation = bytes.Turn();
  pose.LeftPosition = bytes.Place();
  pose.LeftRotation = bytes.Turn();
  pose.RightPosition = bytes.Place();
  pose.RightRotation = bytes.Turn();
  uint32_t state = bytes.Take(1);
  pose.LeftTracked = state & 1;
  pose.RightTracked = state & 2;
  pose.Crouched = state & 4;
  pose.Wearer = state >> 3 & 3;
  for (Vector3 place : {pose.HeadPosition, pose.LeftPosition, pose.RightPosition}) {
    if (place.LengthSquared() <= Reach * Reach) continue;  // false for what is no number
    pose = {};
    return false;
  }
  // 31 or 32 bytes still make a pose, with grips and triggers at 0 from the reset above.
  if (from.size() < Size) return true;
  bytes.Hand(pose.LeftGrip, pose.LeftTrigger);
  bytes.Hand(pose.RightGrip, pose.RightTrigger);
  return true;
}

// ---- a moment late

void RigPoseBuffer::Add(double sentAt, const RigPose& pose) {
  constexpr double Apart = 0.05, Pause = 0.15;  // seconds
  // With the last pose at 1.0 and the next at 2.0, the old one is repeated at 1.95: the move takes
  // 0.05 seconds and not a whole one.
  const double since = count_ > 0 ? sentAt - times_[newest_] : 0;
  // Equal times would make At divide by zero.
  if (count_ > 0 && since <= 0) return;
  // Nothing is said while nothing moves: the last pose was true until just before this one.
  if (since > Pause) Push(sentAt - Apart, RigPose(poses_[newest_]));
  Push(sentAt, pose);
}

void RigPoseBuffer::Push(double at, const RigPose& pose) {
  // The first pose stays in the slot where `newest_` stands; once the ring is full, the oldest is
  // overwritten.
  if (count_ > 0) newest_ = (newest_ + 1) % Capacity;
  times_[newest_] = at;
  poses_[newest_] = pose;
  count_ = std::min(count_ + 1, Capacity);
}

RigPose RigPoseBuffer::At(double shown) const {
  if (count_ == 0) return {};
  for (size_t back = 0; back < count_; ++back) {
    size_t slot = Slot(back);
    if (times_[slot] > shown) continue;
    // After the newest pose it stands still; nothing is guessed.
    if (back == 0) return poses_[slot];
    size_t next = Slot(back - 1);
    return RigPose::Lerp(poses_[slot], poses_[next],
                         static_cast<float>((shown - times_[slot]) / (times_[next] - times_[slot])));
  }
  // The moment is earlier than all that is kept, so the oldest has to do.
  return poses_[Slot(count_ - 1)];
}

}  // namespace Quelt::XR
