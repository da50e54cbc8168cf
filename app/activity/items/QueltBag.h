#pragma once
#include "app/activity/items/ItemUnit.h"
#include "base/Event.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// The things that the player here carries: one thing in the hand, and a bag with slots. Others see of it what kinds of
// things there are, how many, and what the hand holds.
class QueltBag {
 public:
  static constexpr const char *BagKey = "bag", *HoldKey = "hold";  // of what players show of themselves
  static constexpr const char* GivenKey = "given";                 // what they get back when they return
  static inline PerRun<int> Slots{12};                             // 0: as many as one likes
  static inline PerRun<bool> ShowEmpty{false};                     // the bar of the bag stays when nothing is in it
  static inline PerRun<Event<>> Changed;

  static const ItemUnit* Hand();  // null: it is empty. Good until the bag changes, as is the next
  static const std::vector<BagSlot>& Contents();
  static std::vector<ItemUnit> All();  // the hand first, then the slots, each from the bottom up

  static bool Add(const ItemUnit& unit, bool announce = true);  // false: there is no room
  static bool Full(const ItemUnit& unit);                       // for this one
  static bool Hold(const ItemUnit& unit);                       // false: the hand isn't empty
  static std::optional<ItemUnit> Release();                     // what the hand held
  static bool Stow();                                           // from the hand into the bag
  static std::optional<ItemUnit> TakeOut(int slot, bool toHand);
  static bool Move(int from, int to);  // onto a slot of the same kind as many as fit, else to that place in the row
  static std::vector<ItemUnit> Remove(std::string_view typeOrTag, int count);  // as many of them as there are

  static int Count(std::string_view typeOrTag);
  static bool Carries(std::string_view typeOrTag) { return Count(typeOrTag) > 0; }
  static int CountOf(const RoomPlayer* player, std::string_view typeOrTag);  // none: oneself

  static void Publish();
  static void Clear();
  static std::vector<ItemUnit> LeftHere();  // what the player here had been given when they left this room
};

}  // namespace Quelt::Creator
