#pragma once
#include "app/activity/items/ItemDesk.h"
#include "app/activity/spots/DropSpotBlock.h"

namespace Quelt::Creator {

// Decides, for the whole room, what goes into shared drop spots and out of them.
class SpotDesk {
 public:
  struct PutWish {
    std::string spot;
    SpotEntry entry;
    FIELDS(spot, entry)
  };
  struct TakeWish {
    std::string spot, id;
    FIELDS(spot, id)
  };
  static void Boot();

 private:
  static void Put(RoomPlayer* by, const PutWish& wish);
  static void Take(RoomPlayer* by, const TakeWish& wish);
  static void Empty(RoomPlayer* by, const std::string& spot);
  static void GiveBack(ItemDecision& now, const std::string& spot, Vector3 place);
  static void Tidy(ItemDecision& now);
};

}  // namespace Quelt::Creator
