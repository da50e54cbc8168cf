/*
 * Carries gifts, removals and changes of visibility from scripts to the devices of the people they
 * concern, and applies them there. Give, Take and Show send a notice through ForPeople; the
 * handlers from Boot pass it to an overload of Here, which changes the bag or the placed item. Bag
 * work runs as a task, since a type may have to be loaded first, so the bag can still be unchanged
 * when GiveHere or TakeHere returns.
 */
#include "app/activity/items/ItemGifts.h"

#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltNotices.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::PlayNotice, UI::ToastKind;

namespace {

constexpr int Most = 99;  // at once; scripts ask for no more

struct Gift {
  std::string type;
  int n = 1;
  FIELDS(type, n)
};
struct Taking {
  std::string item;
  int n = 1;
  FIELDS(item, n)
};

struct Showing {
  std::string id;
  bool show = true;
  FIELDS(id, show)
};

PerRun<std::map<std::string, int>> received;  // in this frame, by type

// Whoever comes later gets several gifts at once, and is told of them once.
Task<> TellOf(std::string type) {
  co_await NextFrame();
  // Taking the entry out lets the next gift of this type start a new count. The entry must exist,
  // which holds because Receive adds to it before it starts this task.
  const int count = received->extract(type).mapped();
  QueltNotices::Minor(QueltLoc::Get("items.flow.given", {count, QueltItems::NameOf(type)}), "inventory_2",
                      ToastKind::Info);
}

// How many share a slot says the type: it is read first.
Task<> Receive(std::string type, int count) {
  // The type travels by value because the task outlives its caller.
  if (!QueltItems::Known(type)) co_await QueltItems::Resolve(type);
  const ItemUnit unit{.type = type};
  int fitted = 0;
  while (fitted < count && QueltBag::Add(unit, false)) ++fitted;
  QueltBag::Publish();
  // The sum equals fitted only if nothing was counted before, so one task is started per type.
  // Gifts of 2 and then 3 in a frame give 2 == 2, which starts it, then 5 against 3, which
  // doesn't; the person reads of 5.
  if (fitted && ((*received)[type] += fitted) == fitted) TellOf(type).Forget();
  // What didn't fit is not kept for later; the person is only warned.
  if (fitted < count) PlayNotice::ShowKey("items.bag.full", ToastKind::Warning);
}

// A gift that was given before may still wait for its kind.
Task<> TakeAway(std::string typeOrTag, int count) {
  // A tag names no single type, so there is nothing to load for it.
  if (!typeOrTag.starts_with(ItemUnit::TagPrefix) && !QueltItems::Known(typeOrTag))
    co_await QueltItems::Resolve(typeOrTag);
  // Fewer than count may come out of the bag; just those that did are given back to the room.
  for (const ItemUnit& unit : QueltBag::Remove(typeOrTag, count)) QueltItemRoom::GiveBack(unit);
}

void Here(const Gift& gift) { ItemGifts::GiveHere(gift.type, gift.n); }
void Here(const Taking& taking) { ItemGifts::TakeHere(taking.item, taking.n); }
void Here(const Showing& showing) {
  if (QueltItem* item = QueltItem::Find(showing.id)) item->SetShown(showing.show, true);
}

}  // namespace

void ItemGifts::Give(const ForPeople::People& people, const std::string& type, int count) {
  // Zero and less send nothing, and 150 becomes 99.
  if (!type.empty() && count > 0)
    ForPeople::Tell(GiveNotice, type, Gift{type, std::min(count, Most)}, people, ForPeople::Each);
}

void ItemGifts::Take(const ForPeople::People& people, const std::string& typeOrTag, int count) {
  if (!typeOrTag.empty() && count > 0)
    ForPeople::Tell(TakeNotice, typeOrTag, Taking{typeOrTag, std::min(count, Most)}, people, ForPeople::Each);
}

void ItemGifts::Show(const ForPeople::People& people, const std::string& placed, bool show) {
  ForPeople::Tell(ShowNotice, placed, Showing{placed, show}, people);
}

void ItemGifts::GiveHere(const std::string& type, int count) {
  if (!type.empty() && count > 0) Receive(type, std::min(count, Most)).Forget();
}

void ItemGifts::TakeHere(const std::string& typeOrTag, int count) { TakeAway(typeOrTag, count).Forget(); }

void ItemGifts::Boot() {
  // The last argument decides whose notice is heard: the sender needs the right from a script, a
  // separate one for each of the three notices.
  Net::OnNotice(
      GiveNotice, [](RoomPlayer*, const Gift& gift) { Here(gift); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"items_give"}); });
  Net::OnNotice(
      TakeNotice, [](RoomPlayer*, const Taking& taking) { Here(taking); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"items_take"}); });
  Net::OnNotice(
      ShowNotice, [](RoomPlayer*, const Showing& showing) { Here(showing); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"items_visibility"}); });
  for (const char* notice : {GiveNotice, TakeNotice}) Net::KeepUntilHeard(notice);
  ForPeople::HearAgain(ShowNotice);
}

}  // namespace Quelt::Creator
