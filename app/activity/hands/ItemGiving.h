#pragma once
#include "app/activity/items/ItemUnit.h"
#include "base/Event.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// Handing things over: somebody near is offered one, and says yes or no. Meanwhile it belongs to nobody's bag; the room
// keeps it.
class ItemGiving {
 public:
  static constexpr float Near = 3;                         // metres
  static constexpr float Seconds = 10;                     // to answer
  static void Choose(int slot);                            // of the bag: asks to whom
  static void Give(const ItemUnit& unit, RoomPlayer& to);  // if the bag still has it
  static std::vector<RoomPlayer*> Nearby();
  static inline PerRun<Event<const ItemUnit&, int>> Given;  // by the player here: accepted by whom
  static void Boot();
};

}  // namespace Quelt::Creator
