// Steps of a play-through: items, documents, info cards, and looking closely.
#include "app/activity/cards/InfoCard.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/inspect/QueltInspect.h"
#include "app/activity/inspect/QueltInspectCopy.h"
#include "app/activity/inspect/QueltInspectView.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/links/agents/play/QueltMcpPlayTest.h"

using namespace Quelt::Creator;

namespace Quelt::Mcp {

namespace {

bool HandHolds(const std::string& item) { return QueltBag::Hand() && QueltBag::Hand()->src == item; }

// The slot of the bag in which such an item lies; -1 for none.
int SlotOf(const std::string& item) {
  const std::vector<BagSlot>& slots = QueltBag::Contents();
  const auto holds = [&](const BagSlot& slot) { return std::ranges::count(slot, item, &ItemUnit::src) > 0; };
  const auto found = std::ranges::find_if(slots, holds);
  // An empty id must not match a unit without a src, so it gives -1 like an item that isn't there.
  return item.empty() || found == slots.end() ? -1 : static_cast<int>(found - slots.begin());
}

}  // namespace

// Looks in the hand, then in the bag, then in the room, and judges a pick-up from the room by
// where the item is a second later.
Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Take(std::string id) {
  if (!id.empty() && HandHolds(id)) co_return Outcome{true, "Already in the hand."};
  if (const int slot = SlotOf(id); slot >= 0) {
    if (!QueltBag::TakeOut(slot, true))
      co_return Outcome{false, "It stays in the bag: the hand is full, and what it holds does not fit into the bag."};
    co_await Seconds(0.5);
    co_return Outcome{true, "Taken out of the bag."};
  }
  QueltItem* item = QueltItem::Find(id);
  if (!item) co_return Outcome{false, "No item " + id + " to take (taken already, or not an item)."};
  // Makes room in the hand before the new item is taken.
  if (QueltBag::Hand()) QueltBag::Stow();
  Face(item->node().position());
  QueltItemRoom::Take(*item, false);
  co_await Seconds(1);
  if (HandHolds(id)) co_return Outcome();
  // Some kinds can't be held in a hand.
  if (SlotOf(id) >= 0) co_return Outcome{true, "It went into the bag."};
  co_return Outcome{false, "It did not come into the hand."};
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Put(std::string id, std::string item) {
  QueltDropSpot* spot = QueltDropSpot::Find(id);
  if (!spot) co_return Outcome{false, "No drop spot " + id + "."};
  // A hand that already holds something puts that, whatever item says. Otherwise item is fetched
  // from the bag; SlotOf gives -1 if it isn't there, and the next test catches a hand left empty.
  if (!QueltBag::Hand()) QueltBag::TakeOut(SlotOf(item), true);
  if (!QueltBag::Hand()) co_return Outcome{false, "Nothing in the hand to put."};
  Face(spot->node().position());
  spot->PutHand();
  co_await Seconds(1);
  // The hand is the only sign of success: empty means that the spot took the item.
  if (QueltBag::Hand()) co_return Outcome{false, "The spot refused it."};
  co_return Outcome();
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Read(std::string document, double seconds) {
  if (document.empty()) co_return Outcome{false, "read needs doc (\"sheet:doc_x\")."};
  DocReader::Open(document);
  // Wait and not Seconds: Seconds would throw when the run is over, and the reader would stay
  // open. The time is kept from 1 to 60 s.
  co_await Wait(std::clamp(seconds, 1.0, 60.0));
  const int share = QueltDocs::ReadShare(document);
  DocReader::Close();
  co_return Outcome{true, "Read " + std::to_string(share) + "%."};
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Info(std::string id) {
  const std::vector<QueltInfo*> cards = QueltInfo::Present();
  // Cards that are not shown are passed over, even if the id fits.
  const auto card = std::ranges::find_if(cards, [&](auto* one) { return one->node().shown() && one->Id() == id; });
  if (id.empty() || card == cards.end()) co_return Outcome{false, "No info point " + id + "."};
  (*card)->Open();
  // Wait here too, so that the card is closed even if the run ends meanwhile.
  co_await Wait(1.5);
  InfoCard::Close();
  co_return Outcome();
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Examine(std::string id) {
  QueltInspect* thing = QueltInspect::Find(id);
  if (!thing) co_return Outcome{false, "No object with Examine " + id + "."};
  thing->Begin();
  // Begin can lead to a view of its own or to a copy. Both are asked now, before CloseHere, which
  // is called whether or not it began.
  const bool began = QueltInspectView::IsOpen() || QueltInspectCopy::Active();
  co_await Wait(1.5);
  QueltInspect::CloseHere();
  if (!began) co_return Outcome{false, id + " cannot be looked at closely now."};
  co_await Wait(0.6);
  co_return Outcome();
}

}  // namespace Quelt::Mcp
