/*
 * Decides who gets shared items, on the one device that decides for the room. Requests arrive at
 * the handlers that Boot registers; each reads what the room's table says now, and puts its
 * changes into an ItemDecision. A thing is lying on the floor, on its way to somebody or taken,
 * each under its own key prefix, and a handler moves it from one to another. Frame does the
 * upkeep: Tidy after people leave or the deciding device changes, and ReturnLate once a second.
 * Offers are timed in local state, which HearRoom and Note keep in step with the room.
 */
#include "app/activity/items/ItemDesk.h"

#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/EditMode.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

struct Shown {
  std::string id;
  bool show = true;
  FIELDS(id, show)
};

struct State {
  // Set by TidySoon and taken by Frame, so several departures before the next look cost one Tidy.
  bool tidy = false;
  double nextLook = 0;
  // By the id of the offer, in the time of this device's own clock.
  std::map<std::string, double> offers;  // since when
};
PerRun<State> state;

template <class T>
std::optional<T> Stands(std::string_view prefix, const std::string& id) {
  // An empty id is not looked up, since the key would then be the bare prefix. An entry that is
  // missing and one that can't be read give the same result, so callers treat both as nothing
  // there.
  const std::string_view text = id.empty() ? "" : Net::RoomInfo(std::string(prefix) + id);
  if (text.empty()) return std::nullopt;
  Reading<T> read = Record::Read<T>(text, Record::Blocks);
  return read ? std::optional(std::move(*read)) : std::nullopt;
}

// False while the room still has to find it.
bool IsSetOut(const QueltItem& item) {
  const std::string_view said = Net::RoomInfo(std::string(QueltItem::ShownKey) + item.Id());
  // Without an entry the item is as it was built. An entry overrides that: "1" shows it, other
  // text hides it.
  return said.empty() ? !item.block().hidden : said == "1";
}

// People to whom a script alone showed a hidden thing may take it, whatever is seen here. There are two ways to hide
// one, and a script for the other way shows nothing.
bool MayTake(const RoomPlayer* by, const QueltItem& item) {
  // The two kinds of script rights each stand in for one check alone: items_visibility for the
  // room's entry, the appearance ones for being seen. Neither helps with a personal item or one
  // that has nothing left.
  return !item.block().IsPersonal() && item.Left(false) &&
         (IsSetOut(item) || QueltPlayers::ByScript(by, {"items_visibility"})) &&
         (ElementCalls::SeenInRoom(item.element()) ||
          QueltPlayers::ByScript(by, {"appearance_set_visibility", "appearance_inverse_visibility"}));
}

// Whoever builds sees all things in their places. For the others, taken ones are still away.
void KnowItem(const Node& part, Presence::For whom, Presence::Is& is) {
  const auto* item = whom == Presence::For::Room && EditMode::IsOn() ? part.Above<QueltItem>() : nullptr;
  // It can only turn the answer to Away. Otherwise what other listeners said stays as it is.
  if (item && !(item->Left(false) && IsSetOut(*item))) is = Presence::Away;
}

void Take(RoomPlayer* by, const ItemDesk::Wish& wish) {
  if (!by) return;
  const QueltItem* item = QueltItem::Find(wish.id);
  const bool may = item && MayTake(by, *item);
  if (may) {
    ItemDecision now;
    // Only a counted stock goes down: with 5 left, the entry becomes "4". It changes in the same
    // decision that sends the unit off.
    if (item->block().supply == ItemBlock::Stock)
      now.Set(QueltItem::StockKey, wish.id, std::to_string(item->StockLeft() - 1));
    now.ToPerson({.unit = item->Unit(),
                  .to = by->actor,
                  .why = ItemOnWay::Take,
                  .ref = wish.id,
                  .hand = wish.hand,
                  .touched = wish.touched,
                  .place = ItemDecision::Written(item->node().position())});
  }
  // A refusal is answered too, so that whoever asked learns that nothing will come.
  Net::Notice(ItemDesk::Took, ItemDesk::Answer{wish.id, may}, by);
}

void Pick(RoomPlayer* by, const ItemDesk::Wish& wish) {
  if (!by) return;
  const auto lying = Stands<ItemOnFloor>(ItemOnFloor::Key, wish.id);
  if (lying) {
    ItemDecision now;
    // The floor entry goes in the same decision that sends the unit to the person. If two people
    // ask for one thing, the second finds no entry and gets false.
    now.Set(ItemOnFloor::Key, wish.id, nullptr);
    now.ToPerson({.unit = lying->unit,
                  .to = by->actor,
                  .why = ItemOnWay::Pick,
                  .ref = wish.id,
                  .hand = wish.hand,
                  .place = lying->place});
  }
  Net::Notice(ItemDesk::Picked, ItemDesk::Answer{wish.id, lying.has_value()}, by);
}

void PutDown(RoomPlayer* by, const ItemDesk::Put& put) {
  const auto unit = ItemDecision::Proven(put.unit, by);
  // The asker picks the id, so one that already lies on the floor is turned down; otherwise the
  // new thing would replace the old entry. From here on the unit that Proven gave back counts, not
  // the one that was claimed.
  if (!unit || put.id.empty() || !Net::RoomInfo(std::string(ItemOnFloor::Key) + put.id).empty()) return;
  ItemDecision().ToFloor(*unit, ItemDecision::Place(put.place), put.yaw, put.id);
}

void Return(RoomPlayer* by, const ItemUnit& claimed) {
  if (const auto unit = ItemDecision::Proven(claimed, by)) ItemDecision().Home(*unit);
}

void Got(RoomPlayer* by, const ItemDesk::Received& received) {
  const auto way = Stands<ItemOnWay>(ItemOnWay::Key, received.id);
  // Only the addressee can confirm, and not while the entry is still a question: an offer must
  // first go through AnswerOffer, or it could be ended without a yes or no.
  if (!by || !way || way->asks || way->to != by->actor) return;
  ItemDecision now;
  now.Set(ItemOnWay::Key, received.id, nullptr);
  // They had no room for it: to hand it to them again would lead nowhere.
  if (!received.ok) now.GoBack(way->unit, 0, ItemDecision::Place(received.place));
}

void Give(RoomPlayer* by, const ItemDesk::Offer& offer) {
  const auto unit = ItemDecision::Proven(offer.unit, by);
  // Personal units can't be given away, and an id already in use is refused, so that a second
  // request can't overwrite a running offer.
  if (!unit || unit->personal || offer.id.empty() || Stands<ItemOnWay>(ItemOnWay::Key, offer.id)) return;
  const RoomPlayer* to = Net::WhoIs(offer.to);
  // If the receiver isn't found, the giver becomes the addressee, with the reason Back and no
  // question. So the unit returns by the same way instead of getting lost.
  ItemDecision().ToPerson({.unit = *unit,
                           .to = to ? to->actor : by->actor,
                           .from = by->actor,
                           .why = to ? ItemOnWay::Gift : ItemOnWay::Back,
                           .asks = to != nullptr,
                           .place = offer.place},
                          offer.id);
}

// Ends an offer in one of three ways. Taken, it goes on to the receiver without a question.
// Refused with the giver here, it turns round to them under their present number. Refused with the
// giver gone, the entry is removed and the unit goes back from the place noted in it. The giver
// hears of the outcome if they are here.
void Settle(const std::string& id, ItemOnWay way, bool taken, bool late) {
  RoomPlayer* giver = Net::WhoIs(way.from);
  // Filled before way.to changes below, because it must name the person who was asked and not the
  // giver.
  const ItemDesk::OfferAnswered said{id, taken, late, way.to, way.unit};
  way.asks = false;
  if (!taken) {
    way.to = giver ? giver->actor : way.from;
    way.why = ItemOnWay::Back;
  }
  ItemDecision now;
  if (taken || giver) {
    now.ToPerson(way, id);
  } else {
    now.Set(ItemOnWay::Key, id, nullptr);
    now.GoBack(way.unit, 0, ItemDecision::Place(way.place));
  }
  if (giver) Net::Notice(ItemDesk::Answered, said, giver);
}

// Only the first answer finds an offer.
void AnswerOffer(RoomPlayer* by, const ItemDesk::Answer& answer) {
  const auto way = Stands<ItemOnWay>(ItemOnWay::Key, answer.id);
  // Settle clears asks, and that is what turns a second answer away.
  if (by && way && way->asks && way->to == by->actor) Settle(answer.id, *way, answer.ok, false);
}

// Whoever leaves gives no answer: the giver has it back, and hears of it.
void AnswerForWhoLeft() {
  for (const auto& [key, text] : Net::RoomInfoStartingWith(ItemOnWay::Key)) {
    const Reading<ItemOnWay> way = Record::Read<ItemOnWay>(text, Record::Blocks);
    // An offer whose giver can't be found either is left to Tidy, which takes it from the room.
    if (way && way->asks && !Net::Find(way->to) && Net::WhoIs(way->from))
      Settle(key.substr(ItemOnWay::Key.size()), *way, false, true);
  }
}

void SetShown(RoomPlayer*, const Shown& wish) {
  const QueltItem* item = QueltItem::Find(wish.id);
  if (!item) return;
  const bool atStart = !item->block().hidden;
  // A wish that matches the item's start removes the entry, and IsSetOut falls back to the block.
  // For an item hidden at the start, showing it writes "1" and hiding it again clears the entry.
  ItemDecision().Set(QueltItem::ShownKey, wish.id, wish.show == atStart ? RoomValue() : wish.show ? "1" : "0");
}

}  // namespace

void ItemDesk::Show(const std::string& item, bool shown) { Net::Request(AskShow, Shown{item, shown}); }

void ItemDesk::Boot() {
  Presence::Asked->Listen(Action<const Node&, Presence::For, Presence::Is&>(&KnowItem));
  // Anybody may send these requests, so the handlers themselves check what the person may do.
  // AskShow alone is limited here, to those whom a script gave the right.
  Net::OnRequest(AskTake, &Take, &Net::Anybody);
  Net::OnRequest(AskPick, &Pick, &Net::Anybody);
  Net::OnRequest(AskPutDown, &PutDown, &Net::Anybody);
  Net::OnRequest(AskReturn, &Return, &Net::Anybody);
  Net::OnRequest(SayGot, &Got, &Net::Anybody);
  Net::OnRequest(AskGive, &Give, &Net::Anybody);
  Net::OnRequest(AskAnswer, &AnswerOffer, &Net::Anybody);
  Net::OnRequest(AskShow, &SetShown,
                 [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"items_visibility"}); });
  for (const char* answer : {Took, Picked, Answered}) Net::KeepUntilHeard(answer);
  Net::PlayerLeft->Listen(Action<RoomPlayer&>([](RoomPlayer&) { TidySoon(); }));
  Net::MasterChanged->Listen(Action<>([] {
    // A new deciding device counts afresh from the offers in the room: one that was 10 seconds old
    // waits up to 13 more.
    state->offers.clear();
    for (const auto& [key, text] : Net::RoomInfoStartingWith(ItemOnWay::Key)) Note(key.substr(ItemOnWay::Key.size()));
    TidySoon();
  }));
  Net::RoomChanged->Listen(Action<const RoomTable&>(&HearRoom));
}

// ---- by itself

void ItemDesk::TidySoon() { state->tidy = true; }

void ItemDesk::Frame() {
  // While this device may not decide or isn't ready, the tidy mark stays set and is acted on
  // later.
  if (!Net::Online() || !Net::Decides() || (*Net::NotReady)()) return;
  // The mark is cleared before the work, so a call of TidySoon during Tidy leads to another round
  // in the next frame.
  if (std::exchange(state->tidy, false)) Tidy();
  if (const double now = Clock::RealTime(); now >= state->nextLook) {
    state->nextLook = now + 1;
    ReturnLate(now);
  }
}

// The last deciding device may have left together with others, so all holders are compared with the people here.
void ItemDesk::Tidy() {
  // This has to come first: it turns offers whose receiver left into returns to a giver who is
  // here. The loop below then handles what remains.
  AnswerForWhoLeft();
  ItemDecision now;
  std::set<std::string> offered;
  for (const auto& [key, text] : Net::RoomInfoStartingWith(ItemOnWay::Key)) {
    const Reading<ItemOnWay> way = Record::Read<ItemOnWay>(text, Record::Blocks);
    if (!way) continue;
    // Whose giver has left is no longer offered: it goes home with everything else they had.
    const bool isOffered = !way->asks || !way->from || Net::WhoIs(way->from);
    // Find knows people by the number they have now; WhoIs may still find somebody who came back
    // under another one. An entry stays only if its addressee has the very number it names.
    if (isOffered && Net::Find(way->to)) {
      if (way->asks) offered.insert(way->unit.src);
      continue;
    }
    // The keys of this walk are whole, so the prefix is empty.
    now.Set("", key, nullptr);
    // Nobody gets a gift at another device before they have said yes.
    if (const RoomPlayer* elsewhere = way->asks ? nullptr : Net::WhoIs(way->to))
      now.ToPerson({.unit = way->unit, .to = elsewhere->actor, .why = ItemOnWay::Back, .place = way->place});
    else
      now.GoBack(way->unit, way->from, ItemDecision::Place(way->place));
  }
  for (const auto& [key, holder] : Net::RoomInfoStartingWith(QueltItem::TakenKey)) {
    const auto actor = Numbers::ParseInt(holder);
    // A taken entry holds the number of its holder as text. If the decision already says something
    // else, the first loop has dealt with this thing, and it must not be sent twice.
    if (!actor || Net::Find(*actor) || now.Read("", key) != holder) continue;
    const std::string id = key.substr(std::string_view(QueltItem::TakenKey).size());
    const QueltItem* item = QueltItem::Find(id);
    // A thing that no longer exists in the scene has no unit to send, so its entry is simply
    // cleared.
    const RoomPlayer* elsewhere = item ? Net::WhoIs(*actor) : nullptr;
    if (elsewhere && offered.contains(id)) continue;  // it comes back to them only if the other says no
    if (elsewhere)
      now.ToPerson({.unit = item->Unit(), .to = elsewhere->actor, .why = ItemOnWay::Back});
    else
      now.Set("", key, nullptr);
  }
  (*Tidying)(now);
}

// Items on the floor go home after a while, and offers that nobody answers go back.
void ItemDesk::ReturnLate(double now) {
  // Ids are gathered first and looked up again below, so one that was picked up or removed
  // meanwhile is passed over.
  std::vector<std::string> late;
  for (const Own<WorldItem>& lying : QueltItemRoom::Lying()) {
    const QueltItem* home = lying->personal ? nullptr : QueltItem::Find(lying->unit.src);
    // A back of 0 means that time alone never sends it home. With 60, a thing lying since 100 goes
    // at 160. Personal units are left out.
    if (home && home->block().back > 0 && now - lying->since >= home->block().back) late.push_back(lying->uid);
  }
  for (const std::string& uid : late) {
    const auto lying = Stands<ItemOnFloor>(ItemOnFloor::Key, uid);
    if (!lying) continue;
    ItemDecision decision;
    decision.Set(ItemOnFloor::Key, uid, nullptr);
    decision.Home(lying->unit);
  }
  // It walks a copy, because Settle changes the room, and hearing of that can erase from offers.
  for (const auto& [id, since] : std::map(state->offers)) {
    const auto way = now - since >= OfferSeconds ? Stands<ItemOnWay>(ItemOnWay::Key, id) : std::nullopt;
    if (way && way->asks) Settle(id, *way, false, true);
  }
}

void ItemDesk::HearRoom(const RoomTable& changed) {
  for (const auto& [key, value] : changed) {
    // Removed entries come through here too: Note then finds nothing and forgets the offer's time.
    if (key.text() && key.text()->starts_with(ItemOnWay::Key)) Note(key.text()->substr(ItemOnWay::Key.size()));
  }
}

// Their time counts from when this device first saw them.
void ItemDesk::Note(const std::string& id) {
  // A later change to an open offer doesn't restart its time, as try_emplace leaves an existing
  // entry alone.
  const auto way = Stands<ItemOnWay>(ItemOnWay::Key, id);
  if (way && way->asks)
    state->offers.try_emplace(id, Clock::RealTime());
  else
    state->offers.erase(id);
}

}  // namespace Quelt::Creator
