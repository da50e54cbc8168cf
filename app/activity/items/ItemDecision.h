#pragma once
#include "app/activity/items/ItemUnit.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::Creator {

class QueltItem;

// An item on its way to somebody: it stands in the room until their device has it, so that nothing is lost when a line
// drops. If they leave for good, it goes back.
struct ItemOnWay {
  static constexpr std::string_view Key = "ig.";  // of the room, followed by an id of its own
  static constexpr const char *Take = "take", *Pick = "pick", *Spot = "spot", *Gift = "gift", *Back = "back";
  ItemUnit unit;
  int to = 0, from = 0;      // actor numbers; from: who gave it
  std::string why;           // one of the words above
  std::string ref;           // the placed item, or the drop spot
  bool hand = false;         // else into the bag
  bool touched = false;      // it was taken by walking into it
  bool asks = false;         // an offer, which waits for a yes
  std::vector<float> place;  // where it was
  FIELDS(Named("u", unit), to, from, why, ref, hand, touched, asks, Named("p", place))
};

// An item that lies on the floor.
struct ItemOnFloor {
  static constexpr std::string_view Key = "wi.";
  ItemUnit unit;
  std::vector<float> place;
  float yaw = 0;
  FIELDS(Named("u", unit), Named("p", place), Named("y", yaw))
};

// Moves shared items. Only the device that decides does that. Each item is in one place: with the thing it was made
// from, on the floor, in a drop spot, with somebody or on the way to them. Everything that one decision changes goes
// out at once, when it ends.
class ItemDecision {
 public:
  ItemDecision() = default;
  ItemDecision(const ItemDecision&) = delete;
  ~ItemDecision();

  void Set(std::string_view prefix, std::string_view id, RoomValue value);  // null: none any more
  std::string Read(std::string_view prefix, std::string_view id) const;     // as it will be

  // ---- where it goes. What its old place says has to be set beside that.
  void ToPerson(ItemOnWay way, const std::string& id = {});  // without an id it gets one
  void ToFloor(const ItemUnit& unit, Vector3 place, float yaw = 0, std::string id = {});
  void ToSpot(const ItemUnit& unit, std::string_view spot) { SetHolder(unit, "d:" + std::string(spot)); }
  // Sends an item back to where it came from. False if that place is no more, or never was.
  bool Home(const ItemUnit& unit);
  // The same, else to who had it last, else onto the floor.
  void GoBack(const ItemUnit& unit, int last, Vector3 place);

  // As its placed item says it is, if it comes from one. None where somebody else has it.
  static std::optional<ItemUnit> Proven(const ItemUnit& claimed, const RoomPlayer* by);
  static std::vector<float> Written(Vector3 place);
  static Vector3 Place(const std::vector<float>& written);

 private:
  static bool IsSingle(const ItemUnit& unit) {
    return unit.copy == ItemUnit::One && !unit.personal && !unit.src.empty();
  }
  void SetHolder(const ItemUnit& unit, RoomValue holder);
  RoomTable changes_;
};

}  // namespace Quelt::Creator
