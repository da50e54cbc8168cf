#pragma once
#include "app/activity/motions/MotionData.h"
#include "base/Action.h"
#include "base/Task.h"

namespace Quelt::Creator {

// One motion of a file.
struct ImportedTake {
  std::string name;  // empty where the file has none that says anything
  std::shared_ptr<const MotionData> motion;
  bool loops = false, travels = false;
};

struct ImportResult {
  std::string format, skeleton;  // "fbx" or "glb"; the family of its skeleton
  std::vector<ImportedTake> takes;
  std::string failKey;   // the text that says what is wrong; none: all is well
  bool leftOut = false;  // takes that were too long
  bool Ok() const { return failKey.empty() && !takes.empty(); }
};

// Makes motions that every character can play out of an FBX or GLB file.
class QueltMotionImport {
 public:
  enum Step { Converted, Skeleton, Motion, Loop };
  static constexpr uint64_t MaxBytes = 30 << 20;
  static constexpr size_t MaxTakes = 20;
  static const std::vector<std::string> Extensions;
  static Task<ImportResult> Read(std::string path, Action<Step> passed = {});
};

}  // namespace Quelt::Creator
