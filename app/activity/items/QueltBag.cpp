/*
 * Keeps what the local player carries, one unit in the hand and stacks of like units in slots, and
 * tells the room about it. Units enter the slots one by one through Put, which fills a fitting
 * stack before it opens a new slot. Successful changes end in Publish, which writes the carried
 * kinds to the room and raises Changed, unless Add is told not to announce. No slot stays empty
 * between calls; TakeOut and Move rely on that when they call back() on a slot.
 */
#include "app/activity/items/QueltBag.h"

#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

struct BagState {
  std::optional<ItemUnit> hand;
  std::vector<BagSlot> slots;
};
PerRun<BagState> bag;

bool Fits(const BagSlot& slot, const ItemUnit& unit) {
  // The unit on top stands for the whole slot, so an empty one fits nothing. With a Stack() of 5,
  // a slot of 4 like units takes one more and a slot of 5 takes none.
  return !slot.empty() && slot.back().SameAs(unit) && static_cast<int>(slot.size()) < unit.Stack();
}

// Compared with >= so that a bag that already has more slots than a lowered limit counts as full
// too.
bool NoSlotLeft() { return *QueltBag::Slots > 0 && static_cast<int>(bag->slots.size()) >= *QueltBag::Slots; }

bool Put(const ItemUnit& unit) {
  auto slot = std::ranges::find_if(bag->slots, [&](const BagSlot& one) { return Fits(one, unit); });
  if (slot == bag->slots.end()) {
    if (NoSlotLeft()) return false;
    slot = bag->slots.emplace(slot);
  }
  slot->push_back(unit);
  return true;
}

}  // namespace

const ItemUnit* QueltBag::Hand() { return bag->hand ? &*bag->hand : nullptr; }
const std::vector<BagSlot>& QueltBag::Contents() { return bag->slots; }

std::vector<ItemUnit> QueltBag::All() {
  std::vector<ItemUnit> all;
  if (bag->hand) all.push_back(*bag->hand);
  for (const BagSlot& slot : bag->slots) all.insert(all.end(), slot.begin(), slot.end());
  return all;
}

bool QueltBag::Add(const ItemUnit& unit, bool announce) {
  if (!Put(unit)) return false;
  if (announce) Publish();
  return true;
}

bool QueltBag::Full(const ItemUnit& unit) {
  return NoSlotLeft() && std::ranges::none_of(bag->slots, [&](const BagSlot& slot) { return Fits(slot, unit); });
}

bool QueltBag::Hold(const ItemUnit& unit) {
  if (bag->hand) return false;
  bag->hand = unit;
  Publish();
  return true;
}

std::optional<ItemUnit> QueltBag::Release() {
  std::optional<ItemUnit> held = std::exchange(bag->hand, std::nullopt);
  Publish();
  return held;
}

bool QueltBag::Stow() {
  // Put copies the unit, so when there is no room the hand still holds it and nothing is
  // published.
  if (!bag->hand || !Put(*bag->hand)) return false;
  bag->hand.reset();
  Publish();
  return true;
}

std::optional<ItemUnit> QueltBag::TakeOut(int index, bool toHand) {
  if (index < 0 || index >= static_cast<int>(bag->slots.size())) return std::nullopt;
  // Put can fail only after the unit has left its slot and taken the hand, so the whole state is
  // kept to go back to.
  const BagState before = *bag;
  const auto slot = bag->slots.begin() + index;
  ItemUnit unit = std::move(slot->back());
  slot->pop_back();
  if (slot->empty()) bag->slots.erase(slot);
  // In a full bag, what the hand held goes to where the other was.
  const std::optional<ItemUnit> held = toHand ? std::exchange(bag->hand, unit) : std::nullopt;
  // With 12 of 12 slots used, taking the only unit of a slot frees that slot for the held thing.
  // Taking one from a stack of 3 frees none, so the held thing must fit a stack or the exchange is
  // undone.
  if (held && !Put(*held)) {
    *bag = before;
    return std::nullopt;
  }
  Publish();
  return unit;
}

bool QueltBag::Move(int from, int to) {
  const int count = static_cast<int>(bag->slots.size());
  if (from < 0 || to < 0 || from == to || from >= count) return false;
  const auto source = bag->slots.begin() + from;
  if (to < count && Fits(bag->slots[static_cast<size_t>(to)], source->back())) {
    BagSlot& target = bag->slots[static_cast<size_t>(to)];
    // Fits is asked again for each unit, as the target grows: with a Stack() of 5, moving 4 onto 3
    // moves 2 and leaves 2 in the source.
    while (!source->empty() && Fits(target, source->back())) {
      target.push_back(std::move(source->back()));
      source->pop_back();
    }
    if (source->empty()) bag->slots.erase(source);
  } else {
    BagSlot moved = std::move(*source);
    bag->slots.erase(source);
    // The count was taken before the erase, so count - 1 is now the end of the row: with 4 slots,
    // a move to 9 lands at 3, behind the other three.
    bag->slots.insert(bag->slots.begin() + std::min(to, count - 1), std::move(moved));
  }
  Publish();
  return true;
}

std::vector<ItemUnit> QueltBag::Remove(std::string_view typeOrTag, int count) {
  std::vector<ItemUnit> removed;
  const auto wanted = [&](const ItemUnit& unit) {
    return static_cast<int>(removed.size()) < count && unit.Is(typeOrTag);
  };
  // Runs from the last slot to the first, so that erasing one doesn't shift those still to be
  // visited. The hand comes last and is emptied only if the slots didn't give enough.
  for (size_t i = bag->slots.size(); i-- > 0;) {
    BagSlot& slot = bag->slots[i];
    while (!slot.empty() && wanted(slot.back())) {
      removed.push_back(std::move(slot.back()));
      slot.pop_back();
    }
    if (slot.empty()) bag->slots.erase(bag->slots.begin() + static_cast<ptrdiff_t>(i));
  }
  if (bag->hand && wanted(*bag->hand)) removed.push_back(*std::exchange(bag->hand, std::nullopt));
  Publish();
  return removed;
}

int QueltBag::Count(std::string_view typeOrTag) {
  const auto wanted = [&](const ItemUnit& unit) { return unit.Is(typeOrTag); };
  std::ptrdiff_t count = bag->hand && wanted(*bag->hand) ? 1 : 0;
  for (const BagSlot& slot : bag->slots) count += std::ranges::count_if(slot, wanted);
  return static_cast<int>(count);
}

int QueltBag::CountOf(const RoomPlayer* player, std::string_view typeOrTag) {
  if (!player || player == QueltCreatorNet::Me()) return Count(typeOrTag);
  const std::string_view shown = QueltCreatorNet::Info(player, BagKey);
  if (shown.empty()) return 0;
  const Reading<Json> kinds = ReadJson(shown);
  if (!kinds || !kinds->is_object()) return 0;
  int64_t count = 0;
  for (const auto& [type, several] : kinds->items()) {
    // The numbers come from another player's room value, so each is held to 0 to 100000, and one
    // that can't be read as a whole number counts as 0.
    if (ItemUnit{.type = type}.Is(typeOrTag)) count += std::clamp<int64_t>(AsWhole(several).value_or(0), 0, 100000);
  }
  return static_cast<int>(count);
}

void QueltBag::Publish() {
  Json kinds = Json::object();
  std::vector<ItemUnit> given;
  for (const ItemUnit& unit : All()) {
    kinds[unit.type] = kinds.value(unit.type, 0) + 1;
    // Units without a source are written out in full, as LeftHere has to rebuild them from this
    // text; the others are only counted by kind.
    if (unit.src.empty()) given.push_back(unit);
  }
  if (Net::Online()) {
    RoomTable shown{{BagKey, kinds.empty() ? RoomValue() : WriteJson(kinds)},
                    {HoldKey, bag->hand ? RoomValue(bag->hand->type) : RoomValue()}};
    const std::string now = given.empty() ? "" : Record::Write(given, Record::Blocks);
    // Sent only when it differs from what the room already has, so moving things about in the bag
    // doesn't resend the same text.
    if (now != Net::Info(Net::Me(), GivenKey)) shown[GivenKey] = now.empty() ? RoomValue() : RoomValue(now);
    Net::SetInfo(Net::Me(), shown);
  }
  (*Changed)();
}

std::vector<ItemUnit> QueltBag::LeftHere() {
  const std::string_view text = Net::Info(Net::Me(), GivenKey);
  return text.empty() ? std::vector<ItemUnit>() : Record::Read<std::vector<ItemUnit>>(text, Record::Blocks).OrDefault();
}

void QueltBag::Clear() {
  *bag = {};
  Publish();
}

}  // namespace Quelt::Creator
