#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>

// The events of a room, in order. A member is a position in it and takes all that is new in one go.
class RoomLog {
 public:
  static constexpr int32_t Everyone = 0;
  // A member who lags gets this many records of a view's stream, not only the newest: a thing that stops moving says so
  // twice, and may then leave parts out.
  static constexpr int LatestStreams = 6;

  uint64_t end() const { return first_ + entries_.size(); }
  uint64_t bytes() const { return cut_ + bytes_.size(); }  // that were ever written
  // `except` and `only` are actor numbers, 0 for none. A stream names its view; others pass 0.
  void Add(std::string_view record, int32_t except, int32_t only, int32_t streamOf = 0);
  // The record that was added last goes to one more.
  void AlsoTo(int32_t only);
  // Appends what an actor hasn't had yet, up to an end, and moves his position on. Stops early once `most` bytes are
  // there.
  void Take(uint64_t& position, uint64_t end, int32_t actor, bool lagging, std::string& into, size_t most) const;
  // Nobody needs what is before it. Answers whether there was any.
  bool Trim(uint64_t position);
  size_t Behind(uint64_t position) const;  // bytes

 private:
  struct Entry {
    uint64_t at;  // in all bytes that were ever written
    uint32_t size;
    int32_t except, only, streamOf;
  };
  uint64_t first_ = 0, cut_ = 0;
  std::deque<Entry> entries_;
  std::string bytes_;  // from byte `cut_` on
};
