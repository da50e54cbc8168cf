#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/PerRun.h"
#include "engine/scene/Node.h"

class RoomPlayer;

namespace Quelt::Creator {

// Places on which people can sit, whatever they belong to: a thing that somebody has made a seat, or the chairs of a
// building. Who takes one says so in the room, and where two took the same at once, the one who was in the room
// first has it.
class SeatPlaces {
 public:
  static constexpr const char* InfoKey = "seat";  // of a player: whose places, and which of them
  struct Place {
    SeatPlaces* seat = nullptr;
    int place = -1;
  };
  static bool Any() { return !all_->empty(); }
  static Place Parse(std::string_view info);  // as a player's value says; none: it names no such place
  static bool HeldStill();     // who plays here, by a host, a script or a window: they neither sit down nor get up
  static bool HeldByOthers();  // by no window of their own

  virtual Node& Where() const = 0;              // the thing itself
  virtual std::string_view SeatId() const = 0;  // the same on all devices
  virtual int PlaceCount() const = 0;
  virtual int PlaceKey(int place) const = 0;          // by which people hold it: it stays when others come or go
  virtual Vector3 PlacePoint(int place) const = 0;    // of the hips, in the world
  virtual Quaternion PlaceTurn(int place) const = 0;  // upright, however the thing is tilted

  virtual bool HasFront(int) const { return true; }  // a stool has none

  std::string KeyOf(int place) const;
  // Not the person here: neither now, nor as they were until their program ended. That place is kept for a while.
  static bool IsAnother(const RoomPlayer* player);
  bool Taken(int place) const;  // by somebody else, also one whose line is down
  bool Mine(int place) const;
  bool Free(int place) const;  // for who plays here, and they may go there

 protected:
  ~SeatPlaces() = default;
  void Offer() { all_->push_back(this); }
  void Withdraw();  // whoever sits there gets up

 private:
  static inline PerRun<std::vector<SeatPlaces*>> all_;
};

}  // namespace Quelt::Creator
