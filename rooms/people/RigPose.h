#pragma once
#include <array>
#include <cstdint>
#include <span>

#include "base/Math.h"

namespace Quelt::XR {

// The head and hands of somebody with a headset, relative to the place where their avatar stands.
struct RigPose {
  Vector3 HeadPosition;
  Quaternion HeadRotation;
  Vector3 LeftPosition;
  Quaternion LeftRotation;
  Vector3 RightPosition;
  Quaternion RightRotation;
  bool LeftTracked = false, RightTracked = false;
  float LeftGrip = 0, LeftTrigger = 0, RightGrip = 0, RightTrigger = 0;  // 0 to 1
  bool Crouched = false;                                                 // they bend, and are as tall as before
  uint8_t Wearer = 0;  // 0 to 3: another one each time that the headset is put on

  bool operator==(const RigPose&) const = default;
  static RigPose Lerp(const RigPose& a, const RigPose& b, float t);
};

// The same in 33 bytes, 20 times a second for each of them.
class RigPoseCodec {
 public:
  static constexpr size_t Size = 33, SizeWithoutFingers = 31;  // older devices say nothing of fingers
  static constexpr float RotationRange = 0.70710677f;
  static constexpr int RotationBits = 10, RotationMax = 1023;
  static void Write(const RigPose& pose, std::span<uint8_t, Size> into);
  // False, and nobody's pose, when it is too short or no body reaches so far.
  static bool Read(std::span<const uint8_t> from, RigPose& pose);
  static constexpr float Reach = 10;  // metres
};

// Shows received poses a moment late, so that they move smoothly.
class RigPoseBuffer {
 public:
  static constexpr size_t Capacity = 24;
  double Delay = 0.1;  // seconds

  bool HasPose() const { return count_ > 0; }
  void Add(double sentAt, const RigPose& pose);  // by the clock that all in the room share; late ones are dropped
  void Clear() { count_ = newest_ = 0; }
  RigPose Sample(double now) const { return At(now - Delay); }
  RigPose At(double moment) const;

 private:
  void Push(double at, const RigPose& pose);
  size_t Slot(size_t back) const { return (newest_ + Capacity - back) % Capacity; }
  std::array<double, Capacity> times_{};
  std::array<RigPose, Capacity> poses_;
  size_t count_ = 0, newest_ = 0;
};

}  // namespace Quelt::XR
