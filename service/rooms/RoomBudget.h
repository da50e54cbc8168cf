#pragma once
#include <map>
#include <mutex>
#include <string>

// How much all rooms together keep of what people draw, place and say there. An account has a share of it, however many
// rooms it opens. From any thread.
class RoomBudget {
 public:
  static constexpr size_t Most = size_t{1} << 30, MostOfOne = 64 << 20;  // bytes

  bool HasRoomFor(const std::string& user, size_t bytes) const {
    std::lock_guard hold(lock_);
    const auto own = taken_.find(user);
    return all_ + bytes <= Most && (own == taken_.end() ? 0 : own->second) + bytes <= MostOfOne;
  }
  void Take(const std::string& user, size_t bytes) {
    std::lock_guard hold(lock_);
    taken_[user] += bytes;
    all_ += bytes;
  }
  void Return(const std::string& user, size_t bytes) {
    std::lock_guard hold(lock_);
    const auto own = taken_.find(user);
    if (own == taken_.end()) return;
    all_ -= bytes;
    if ((own->second -= bytes) == 0) taken_.erase(own);
  }

 private:
  mutable std::mutex lock_;
  std::map<std::string, size_t> taken_;  // by account
  size_t all_ = 0;
};
