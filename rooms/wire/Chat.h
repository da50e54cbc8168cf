#pragma once
#include <algorithm>
#include <cstdint>
#include <string_view>

// Chat messages travel as a call on a view that every room has, and are kept for people who come later. The room server
// writes the sender's name.
namespace Chat {

inline constexpr int32_t View = 12;
inline constexpr std::string_view Call = "sendChatMessage";  // text, name of the sender
inline constexpr size_t Longest = 500, MostKept = 2000;

// One message a second, after the first few.
class Pace {
 public:
  static constexpr double Most = 5;
  // `slack` forgives what the way between two clocks does to their seconds.
  bool Take(double now, double slack = 0) {
    free_ = std::min(Most, free_ + std::max(now - since_, 0.0));
    since_ = now;
    if (free_ + slack < 1) return false;
    free_ -= 1;
    return true;
  }

 private:
  double free_ = Most, since_ = 0;
};

}  // namespace Chat
