#pragma once
#include <string>
#include <string_view>

// How names that people type become those of variables and messages: "Score équipe-1" is Score_equipe_1.
struct FlowNames {
  static constexpr int Longest = 40;  // that can be typed
  static constexpr size_t LongestKey = 64;
  static std::string ToKey(std::string_view typed);  // empty if it has no letter or digit that can stay
};
