#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace Quelt::Creator {

// Other names for the things that makers look for: whoever types "couch" wants the sofa.
struct AlikeWords {
  // A word and those that mean the same; the typed one comes first. All are folded (Text::Folded).
  static std::vector<std::string> Of(std::string_view folded);
  static bool Any(std::string_view foldedName, const std::vector<std::string>& words);
};

}  // namespace Quelt::Creator
