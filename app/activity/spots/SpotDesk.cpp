#include "app/activity/spots/SpotDesk.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

std::vector<SpotEntry> ContentsOf(const ItemDecision& now, std::string_view spot) {
  const std::string text = now.Read(QueltDropSpot::ContentsKey, spot);
  return text.empty() ? std::vector<SpotEntry>()
                      : Record::Read<std::vector<SpotEntry>>(text, Record::Blocks).OrDefault();
}

void Write(ItemDecision& now, std::string_view spot, const std::vector<SpotEntry>& contents) {
  now.Set(QueltDropSpot::ContentsKey, spot,
          contents.empty() ? RoomValue() : RoomValue(Record::Write(contents, Record::Blocks)));
}

}  // namespace

void SpotDesk::Put(RoomPlayer* by, const PutWish& wish) {
  QueltDropSpot* spot = QueltDropSpot::Find(wish.spot);
  const auto unit = ItemDecision::Proven(wish.entry.unit, by);
  if (!unit || wish.entry.id.empty()) return;
  ItemDecision now;
  // Into the hand that it has just left.
  const auto giveBack = [&] {
    now.ToPerson({.unit = *unit,
                  .to = by->actor,
                  .why = ItemOnWay::Back,
                  .ref = wish.spot,
                  .hand = true,
                  .place = ItemDecision::Written(spot ? spot->node().position() : Vector3{})});
  };
  if (!spot || spot->block().IsPersonal()) return giveBack();  // it was just removed
  std::vector<SpotEntry> contents = ContentsOf(now, wish.spot);
  if (std::ranges::count(contents, wish.entry.id, &SpotEntry::id)) return;
  SpotEntry entry = wish.entry;
  entry.unit = *unit;
  entry.by = by->actor;
  entry.gone = spot->block().after == DropSpotBlock::Vanish;
  if (unit->Def()) entry.right = spot->Accepts(*unit);  // else whoever put it knows better
  const bool refused = !entry.right && spot->block().wrong.action == DropWrong::Refuse;
  const bool full = spot->block().holds >= 1 && QueltDropSpot::Lying(contents) >= spot->block().holds;
  if (refused || full) {
    giveBack();
    if (refused) (*QueltDropSpot::Refused)(*spot, *unit, by);
    return;
  }
  entry.slot = QueltDropSpot::FreeSlot(contents);
  contents.push_back(entry);
  Write(now, wish.spot, contents);
  now.ToSpot(*unit, wish.spot);
  (*QueltDropSpot::Settled)(*spot, entry, by, spot->Completes(entry, contents));
}

void SpotDesk::Take(RoomPlayer* by, const TakeWish& wish) {
  const QueltDropSpot* spot = QueltDropSpot::Find(wish.spot);
  if (!by || !spot || spot->block().after != DropSpotBlock::TakeBack) return;
  ItemDecision now;
  std::vector<SpotEntry> contents = ContentsOf(now, wish.spot);
  const auto entry = std::ranges::find(contents, wish.id, &SpotEntry::id);
  if (entry == contents.end() || entry->gone) return;  // somebody else was faster
  const ItemUnit unit = entry->unit;
  contents.erase(entry);
  Write(now, wish.spot, contents);
  now.ToPerson({.unit = unit,
                .to = by->actor,
                .why = ItemOnWay::Spot,
                .ref = wish.spot,
                .hand = true,
                .place = ItemDecision::Written(spot->node().position())});
}

void SpotDesk::GiveBack(ItemDecision& now, const std::string& spot, Vector3 place) {
  for (const SpotEntry& entry : ContentsOf(now, spot)) now.GoBack(entry.unit, entry.by, place);
  Write(now, spot, {});
}

void SpotDesk::Empty(RoomPlayer*, const std::string& id) {
  const QueltDropSpot* spot = QueltDropSpot::Find(id);
  ItemDecision now;
  if (spot) GiveBack(now, id, spot->node().position());
}

// A spot that was deleted gives back what it held. One that is only hidden keeps it.
void SpotDesk::Tidy(ItemDecision& now) {
  const std::vector<RuntimeMadeObject*>& spots = QueltRecords::All(QueltDropSpot::Kind);
  for (const auto& [key, text] : Net::RoomInfoStartingWith(QueltDropSpot::ContentsKey)) {
    const std::string spot = key.substr(QueltDropSpot::ContentsKey.size());
    if (!std::ranges::count(spots, spot, &RuntimeMadeObject::objectApiID)) GiveBack(now, spot, {});
  }
}

void SpotDesk::Boot() {
  Net::OnRequest(QueltDropSpot::AskPut, &Put, &Net::Anybody);
  Net::OnRequest(QueltDropSpot::AskTake, &Take, &Net::Anybody);
  Net::OnRequest(QueltDropSpot::AskEmpty, &Empty,
                 [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"items_empty_spot"}); });
  ItemDesk::Tidying->Listen(Action<ItemDecision&>(&Tidy));
}

}  // namespace Quelt::Creator
