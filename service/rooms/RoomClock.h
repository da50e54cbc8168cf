#pragma once
#include <atomic>
#include <chrono>
#include <cstdint>

// The time that everybody in the rooms shares: milliseconds since the oldest room began, so that it goes on after
// a restart and stays far from the end of 32 bits.
class RoomClock {
 public:
  static uint64_t SystemNow() {
    return static_cast<uint64_t>(
        std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch())
            .count());
  }
  static constexpr int64_t NotedEvery = 5000;  // milliseconds
  // The system's clock may be set while this runs; only the first look at it counts. It may also have been set back
  // since the last run, which noted `shown`: time goes on from the latest that anybody can have been told then.
  void Begin(uint64_t epoch, uint64_t shown) {
    const auto system = static_cast<int64_t>(SystemNow() - epoch), noted = static_cast<int64_t>(shown);
    offset_ = (system < noted ? noted + NotedEvery : system) - Steady();
  }
  uint64_t Now() const { return static_cast<uint64_t>(std::max<int64_t>(1, Steady() + offset_)); }
  // As it goes over the line. 0 would mean "no time".
  static uint32_t Short(uint64_t time) {
    auto value = static_cast<uint32_t>(time);
    return value ? value : 1;
  }

 private:
  static int64_t Steady() {
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
  }
  int64_t offset_ = 0;
};
