#pragma once
#include <string>
#include <vector>

namespace Quelt::Creator {

// The motions that characters can play, by their ids: "anim:wave".
class QueltAnimations {
 public:
  static std::string_view Bare(std::string_view id);  // without "anim:"
  static float SecondsOf(std::string_view id);        // 0: it has no end; 2 for an unknown one
  static bool Sits(std::string_view id);
  // For who stands or sits for a while.
  static std::vector<std::string> Poses();
  static std::string NameOf(std::string_view id);  // in the language of the person here
};

}  // namespace Quelt::Creator
