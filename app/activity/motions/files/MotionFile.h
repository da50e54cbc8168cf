#pragma once
#include "app/activity/motions/MotionData.h"
#include "engine/animation/Humanoid.h"

namespace Quelt::Creator {

// The skeleton of a GLB or FBX file, and how it moves. Plain numbers: everything here works on any thread.
struct MotionFile {
  static constexpr float Longest = 60.01f;  // seconds of a take that is read

  struct Take {
    std::string name;
    float length = 0;  // seconds
    int frames = 0;    // thirty a second; none where it is too long, or doesn't move
    struct Moves {
      size_t joint = 0;
      std::vector<Joint> poses;  // by frame: place, turn and scale
    };
    std::vector<Moves> moves;
  };
  // Each after its parent. The first is the file itself, the second turns the body the way that ours stand.
  std::vector<Joint> joints;
  std::vector<Take> takes;

  // None if the file can't be read.
  static std::optional<MotionFile> FromGlb(std::string_view file);
  static std::optional<MotionFile> FromFbx(const std::string& path);

  std::vector<std::string> Names() const;
  // Puts the body on its feet and lets it look ahead, however the file lays it.
  void StandUp(std::span<const int> bones);
  // `bones`: by bone, the number of its joint or -1.
  MotionData Bake(const Take& take, const Humanoid& body, std::span<const int> bones) const;

  static int FramesOf(float length);
};

}  // namespace Quelt::Creator
