/*
 * Works out what changes in the room's shared values when an item moves, and sends it together
 * from the destructor. The moves write through Set into changes_, and Read looks there first, so
 * later steps of a decision build on earlier ones. For a single item, the entry under TakenKey
 * names its holder: an actor number, "w:" with a floor id or "d:" with a spot.
 */
#include "app/activity/items/ItemDecision.h"

#include "app/activity/items/QueltItem.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Numbers.h"
#include "base/Random.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {
constexpr size_t IdLength = 12;
std::string KeyOf(std::string_view prefix, std::string_view id) { return std::string(prefix).append(id); }
std::string NewId() { return Secure::HexId().substr(0, IdLength); }
}  // namespace

ItemDecision::~ItemDecision() {
  if (!changes_.empty()) Net::SetRoomInfo(changes_);
}

void ItemDecision::Set(std::string_view prefix, std::string_view id, RoomValue value) {
  changes_[KeyOf(prefix, id)] = std::move(value);
}

std::string ItemDecision::Read(std::string_view prefix, std::string_view id) const {
  const std::string key = KeyOf(prefix, id);
  // A value that was set to null here reads as empty and doesn't fall back to the room's old one.
  const RoomValue* changed = changes_.Find(std::string_view(key));
  return changed ? changed->Or<std::string>("") : std::string(Net::RoomInfo(key));
}

void ItemDecision::SetHolder(const ItemUnit& unit, RoomValue holder) {
  if (IsSingle(unit)) Set(QueltItem::TakenKey, unit.src, std::move(holder));
}

void ItemDecision::ToPerson(ItemOnWay way, const std::string& id) {
  // An offer stays with its giver until it is accepted: if 3 offers to 5 the holder is "3",
  // otherwise "5".
  SetHolder(way.unit, std::to_string(way.asks ? way.from : way.to));
  Set(ItemOnWay::Key, id.empty() ? NewId() : id, Record::Write(way, Record::Blocks));
}

void ItemDecision::ToFloor(const ItemUnit& unit, Vector3 place, float yaw, std::string id) {
  // Chosen before the holder is set, because holder and floor record must carry the same id.
  if (id.empty()) id = NewId();
  SetHolder(unit, "w:" + id);
  const ItemOnFloor lying{unit, Written(place), static_cast<float>(Numbers::Round(yaw, 2))};
  Set(ItemOnFloor::Key, id, Record::Write(lying, Record::Blocks));
}

bool ItemDecision::Home(const ItemUnit& unit) {
  const QueltItem* home = QueltItem::Find(unit.src);
  if (!home || unit.copy == ItemUnit::Given || unit.personal) return false;
  if (unit.copy == ItemUnit::One) {
    SetHolder(unit, nullptr);
  } else if (home->block().supply == ItemBlock::Stock) {
    // Without a count the stock is taken as full. Of 5 with 3 left, one return gives 4; a full
    // stock stays at 5. Read makes two returns in one decision both count.
    const int left = Numbers::ParseInt(Read(QueltItem::StockKey, unit.src)).value_or(home->block().stock);
    Set(QueltItem::StockKey, unit.src, std::to_string(std::min(left + 1, home->block().stock)));
  }
  return true;
}

void ItemDecision::GoBack(const ItemUnit& unit, int last, Vector3 place) {
  // Tried in order: its origin, its last owner if still known, the floor. A personal item without
  // that owner isn't put anywhere.
  if (Home(unit)) return;
  if (const RoomPlayer* owner = Net::WhoIs(last))
    ToPerson({.unit = unit, .to = owner->actor, .why = ItemOnWay::Back, .place = Written(place)});
  else if (!unit.personal)
    ToFloor(unit, place);
}

std::optional<ItemUnit> ItemDecision::Proven(const ItemUnit& claimed, const RoomPlayer* by) {
  if (!by || claimed.type.empty()) return std::nullopt;
  const QueltItem* home = QueltItem::Find(claimed.src);
  // Where the placed item exists, its own unit replaces the claimed one entirely.
  ItemUnit unit = home ? home->Unit() : claimed;
  if (!home) unit.copy = unit.src.empty() ? ItemUnit::Given : unit.copy;
  if (!IsSingle(unit)) return unit;
  // Asks the room directly, so changes still waiting in a decision don't count here.
  const std::string holder(Net::RoomInfo(KeyOf(QueltItem::TakenKey, unit.src)));
  return holder == std::to_string(by->actor) ? std::optional(std::move(unit)) : std::nullopt;
}

std::vector<float> ItemDecision::Written(Vector3 place) {
  const auto rounded = [](float value) { return static_cast<float>(Numbers::Round(value, 2)); };
  return {rounded(place.x), rounded(place.y), rounded(place.z)};
}

Vector3 ItemDecision::Place(const std::vector<float>& written) {
  // A list without exactly three numbers gives the default place.
  return written.size() == 3 ? Vector3{written[0], written[1], written[2]} : Vector3{};
}

}  // namespace Quelt::Creator
