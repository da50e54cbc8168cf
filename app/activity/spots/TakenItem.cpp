/*
 * Tracks down an item that has left its place by asking the bag of who plays, the floor, the spots
 * and finally the named holder. An item that hasn't been taken gives an empty result.
 */
#include "app/activity/spots/TakenItem.h"

#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

TakenItem TakenItem::Of(const QueltItem& item) {
  TakenItem found;
  if (item.Left()) return found;
  const auto isIt = [&](const ItemUnit& unit) { return unit.src == item.Id(); };
  found.isMine = std::ranges::any_of(QueltBag::All(), isIt);
  if (found.isMine) return found;
  for (const Own<WorldItem>& lying : QueltItemRoom::Lying()) {
    if (isIt(lying->unit)) found.seen = lying->look.Get();
  }
  for (const QueltDropSpot* spot : QueltDropSpot::Present()) {
    for (const QueltSpotItem* lying : spot->Items()) {
      // A find on the floor wins over one in a spot.
      if (!found.seen && isIt(lying->entry.unit)) found.seen = &lying->node();
    }
  }
  // Holder text that isn't a number means no holder.
  const std::optional<int32_t> actor = Numbers::ParseInt(item.Holder());
  found.holder = actor ? QueltCreatorNet::WhoIs(*actor) : nullptr;
  // Only while the holder's shared key names this block type does their hand replace an earlier
  // find.
  if (found.holder && QueltCreatorNet::Info(found.holder, QueltBag::HoldKey) == item.block().type)
    found.seen = ItemLooks::HeldBy(found.holder->actor);
  return found;
}

Node* TakenItem::Seen(Node& thing) {
  const auto* item = thing.Get<QueltItem>();
  return item && !item->Left() ? Of(*item).seen : &thing;
}

}  // namespace Quelt::Creator
