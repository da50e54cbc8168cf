#pragma once
#include <memory>
#include <optional>

#include "engine/animation/HumanPose.h"

namespace Quelt::Creator {

// A motion of a human body as it was recorded or imported: a pose thirty times a second. Its file, ".vmotion", holds
// them as half floats.
class MotionData {
 public:
  static constexpr int Fps = 30, Most = 3600;     // frames a second, and in all
  static constexpr int Stride = MuscleCount + 7;  // values a frame: muscles, place x y z, turn x y z w
  static constexpr uint32_t Magic = 0x544F4D56;   // "VMOT"
  static constexpr uint8_t FormatVersion = 2;

  int format = FormatVersion;
  std::vector<HumanPose> frames;

  float Length() const;  // seconds
  // Between two frames; the first and the last one hold. In place: without its way over the floor.
  HumanPose At(float seconds, bool inPlace = false) const;
  std::string Save() const;
  static std::optional<MotionData> Read(std::string_view file);

  bool Loops() const;    // it ends as it began, whatever way it faces
  float Travel() const;  // how far it gets over the floor, in sizes of the body
  bool Travels() const { return Travel() > 0.3f; }
  static Quaternion Flat(Quaternion turn);  // without its heading
};

}  // namespace Quelt::Creator
