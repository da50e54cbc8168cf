#pragma once
#include <algorithm>
#include <chrono>
#include <fstream>
#include <thread>
#include <utility>

// How long a test waits for what must happen: so many seconds, of which each turn of its loop uses up 10 ms at most.
// Where other programs take the processor, turns are rare, and it waits longer.
class Patience {
 public:
  explicit Patience(double seconds) : left_(seconds * Longer) {}
  static inline double Longer = 1;  // while the program's own seconds don't fly by
  // Asked once in each turn.
  bool Lasts() {
    const auto now = std::chrono::steady_clock::now();
    left_ -= std::min(std::chrono::duration<double>(now - std::exchange(last_, now)).count(), 0.01);
    return left_ > 0;
  }
  // How many programs want each processor: from one to a few.
  static double Crowd() {
    constexpr double Most = 5;
    static thread_local std::chrono::steady_clock::time_point lookedAt;
    static thread_local double crowd = 1;
    const auto now = std::chrono::steady_clock::now();
    if (now - lookedAt < std::chrono::milliseconds(250)) return crowd;
    lookedAt = now;
    double minute = 0, fiveMinutes = 0, quarter = 0, running = 0;
    std::ifstream("/proc/loadavg") >> minute >> fiveMinutes >> quarter >> running;
    return crowd = std::clamp(std::max(minute, running) / std::max(std::thread::hardware_concurrency(), 1u), 1.0, Most);
  }

 private:
  double left_;
  std::chrono::steady_clock::time_point last_ = std::chrono::steady_clock::now();
};
