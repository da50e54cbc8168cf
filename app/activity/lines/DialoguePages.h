#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace Quelt::Creator {

// Cuts a long text into pages that one can read at a glance. They end with sentences where they can, else with parts of
// sentences, else with words.
class DialoguePages {
 public:
  static constexpr int DefaultLetters = 120;
  static constexpr std::array<int, 4> Choices{0, 90, 120, 180};  // 0: one page
  static std::vector<std::string> Split(std::string_view text, int letters = DefaultLetters);
};

}  // namespace Quelt::Creator
