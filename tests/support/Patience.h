#pragma once
#include <algorithm>
#include <chrono>
#include <utility>

// How long a test waits for what must happen: so many seconds, of which each turn of its loop uses up 10 ms at most.
// Where other programs take the processor, turns are rare, and it waits longer.
class Patience {
 public:
  explicit Patience(double seconds) : left_(seconds) {}
  // Asked once in each turn.
  bool Lasts() {
    const auto now = std::chrono::steady_clock::now();
    left_ -= std::min(std::chrono::duration<double>(now - std::exchange(last_, now)).count(), 0.01);
    return left_ > 0;
  }

 private:
  double left_;
  std::chrono::steady_clock::time_point last_ = std::chrono::steady_clock::now();
};
