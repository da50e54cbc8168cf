#pragma once
#include <map>
#include <mutex>
#include <string>

// How much all rooms together keep of what people draw, place and say there. An account has a share of it, however many
// rooms it opens. New accounts have one together, since anybody can have many of those. A room has a part of its own
// that nothing in other rooms can take. From any thread.
class RoomBudget {
 public:
  // In bytes. Rooms have their own part in the order in which they open; those beyond share what is common.
  static constexpr size_t Common = size_t{640} << 20, OfNew = 256 << 20, MostOfOne = 64 << 20, OfRoom = 4 << 20,
                          RoomsWithOwn = 96;

  // `own`: it fits into the part of its room.
  bool HasRoomFor(const std::string& user, size_t bytes, bool isNew = false, bool own = false) const {
    std::lock_guard hold(lock_);
    const auto theirs = taken_.find(user);
    if ((theirs == taken_.end() ? 0 : theirs->second) + bytes > MostOfOne) return false;
    return own || (all_ + bytes <= Common && (!isNew || ofNew_ + bytes <= OfNew));
  }
  // What somebody has in a room was so much, and is so much now.
  void Change(const std::string& user, bool isNew, size_t before, size_t now) {
    if (before == now) return;
    std::lock_guard hold(lock_);
    all_ += now - before;
    if (isNew) ofNew_ += now - before;
    size_t& theirs = taken_[user];
    theirs += now - before;
    if (!theirs) taken_.erase(user);
  }

  // Answers whether a room gets a part of its own. Those of new accounts leave half of them to others.
  bool SetAside(bool isNew) {
    std::lock_guard hold(lock_);
    if (rooms_ >= RoomsWithOwn || (isNew && roomsOfNew_ >= RoomsWithOwn / 2)) return false;
    ++rooms_;
    roomsOfNew_ += isNew;
    return true;
  }
  void GiveBack(bool isNew) {
    std::lock_guard hold(lock_);
    --rooms_;
    roomsOfNew_ -= isNew;
  }

 private:
  mutable std::mutex lock_;
  std::map<std::string, size_t> taken_;  // by account
  size_t all_ = 0, ofNew_ = 0, rooms_ = 0, roomsOfNew_ = 0;
};
