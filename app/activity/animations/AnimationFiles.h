#pragma once
#include "app/activity/animations/Keyframes.h"

namespace Quelt::Creator {

// Animations kept on this device, to be used again for other things.
class AnimationFiles {
 public:
  static std::vector<std::string> List();
  static std::optional<CustomAnimation> Read(const std::string& name);
  static bool Keep(CustomAnimation animation);  // beside others of the same name
  static void Delete(const std::string& name);
  static std::string FileName(std::string_view animation);  // empty: it can't have one
};

}  // namespace Quelt::Creator
