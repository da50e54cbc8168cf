/*
 * Runs a drop spot: it judges what a player puts in, keeps the contents, gives items back and
 * watches the goal. The contents of a shared spot online are room info, which this code changes
 * only by asking SpotDesk; in all other cases they lie in the personal list and are changed right
 * here. Refresh carries a change into view: it reads the contents into contents_, draws them and
 * looks at the goal. Until the room confirms a put, sent_ keeps the entry so that it shows at
 * once. Changes to personal contents also go through Summarize, which tells the others.
 */
#include "app/activity/spots/QueltDropSpot.h"

#include "app/activity/items/ItemGifts.h"
#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/spots/SpotDesk.h"
#include "app/activity/spots/SpotLabel.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "app/network/hub/RoomEntries.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/ViewAngle.h"
#include "base/BoxDistance.h"
#include "base/PerRoom.h"
#include "base/Random.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::PlayNotice, UI::QueltUICue, UI::QueltUISound, UI::ToastKind;

namespace {

constexpr double SentFor = 10;  // seconds in which the room has to confirm it
PerRoom<std::map<std::string, std::vector<SpotEntry>, std::less<>>> personal;  // by spot
PerRun<Own<RoomEntries<std::string>>> contents;
constexpr const char* OwnKey = "dso";  // of a player: what they find in their own spots when they come back

// The room info key of a spot. Boot listens for the same prefix, so the two have to stay alike.
std::string KeyOf(const std::string& spot) { return std::string(QueltDropSpot::ContentsKey) + spot; }

// A guide leads there, and what the player here holds belongs there.
bool AwaitsHand(const QueltDropSpot& spot) {
  // A spot that takes anything doesn't count, since no item belongs there more than another.
  const ItemUnit* held = QueltBag::Hand();
  return held && !spot.block().accepts.Anything() && QueltInteractable::IsWanted(spot.node()) && spot.Accepts(*held);
}

void Record(const QueltDropSpot& spot, const char* type, Json data) {
  QueltSessions::Record({.sys = "items", .type = type, .ref = spot.Id(), .data = std::move(data)});
}

}  // namespace

// ---- what lies in it

std::string QueltDropSpot::ShownName() const { return UI::QueltDefaultNames::Show(Name()); }

// Offline, a spot that is set to shared keeps its contents in the personal list too.
bool QueltDropSpot::IsShared() const { return Net::Online() && !block().IsPersonal(); }
// The first call for a spot creates its empty list, so the reference can be used at once.
std::vector<SpotEntry>& QueltDropSpot::Personal() const { return (*personal)[Id()]; }

// Vanished items stay in the list. They take no room, but RightCount and TotalOf still count them.
int QueltDropSpot::Lying(const std::vector<SpotEntry>& contents) {
  return static_cast<int>(std::ranges::count(contents, false, &SpotEntry::gone));
}

// The lowest slot in which nothing lies: with 0, 1 and 3 taken it is 2. A vanished item leaves its
// slot free.
int QueltDropSpot::FreeSlot(const std::vector<SpotEntry>& contents) {
  const auto used = [&](int slot) {
    return std::ranges::any_of(contents, [&](const SpotEntry& one) { return !one.gone && one.slot == slot; });
  };
  int slot = 0;
  while (used(slot)) ++slot;
  return slot;
}

int QueltDropSpot::RightCount() const {
  return static_cast<int>(std::ranges::count(contents_, true, &SpotEntry::right));
}

float QueltDropSpot::TotalOf(std::string_view property) const {
  float total = 0;
  for (const SpotEntry& entry : contents_) total += ItemProperty::AsNumber(entry.unit.Value(property).value_or(Json()));
  return total;
}

std::string QueltDropSpot::TotalInWords() const {
  const std::string& key = block().total;
  // The first property found under the key decides how the total is worded, with the items present
  // asked before the definitions. If none knows the key, the plain number is shown.
  const ItemProperty* property = nullptr;
  for (const QueltItem* item : QueltItem::Present()) {
    if (!property && item->Def()) property = item->Def()->Property(key);
  }
  for (const ItemDef& def : QueltItems::Here()) {
    if (!property) property = def.Property(key);
  }
  return property ? property->Words(Total()) : UI::QueltNumbers::Say(Total(), "0.##");
}

bool QueltDropSpot::Accepts(const ItemUnit& unit) const {
  const DropAccepts& accepts = block().accepts;
  if (accepts.Anything() || std::ranges::count(accepts.types, unit.type)) return true;
  // Tags come from the definition. While that is unknown, an item that would fit by its tag counts
  // as wrong, which is why PutWhenKnown waits for it.
  const auto def = unit.Def();
  return def && std::ranges::any_of(accepts.tags, [&](const std::string& tag) { return def->HasTag(tag); });
}

// The room's word, and what was put here a moment ago.
void QueltDropSpot::ReadContents() {
  if (!IsShared()) {
    sent_.clear();
    contents_ = Personal();
    return;
  }
  const std::string_view text = Net::RoomInfo(KeyOf(Id()));
  contents_ = text.empty() ? std::vector<SpotEntry>()
                           : ::Record::Read<std::vector<SpotEntry>>(text, ::Record::Blocks).OrDefault();
  std::vector<SpotEntry> confirmed;
  // An entry waits here until the room lists its id or the time is up. While reconnecting, time
  // alone doesn't drop it, as no answer could have come.
  std::erase_if(sent_, [&](const auto& sent) {
    const bool here = std::ranges::count(contents_, sent.first.id, &SpotEntry::id);
    if (here) confirmed.push_back(sent.first);
    return here || (!Net::Reconnecting && Clock::RealTime() > sent.second + SentFor);
  });
  for (const auto& [entry, since] : sent_) {
    contents_.push_back(entry);
    contents_.back().slot = FreeSlot(contents_);
  }
  // Comes last because Counted reports the total, which needs the finished contents_. Only the
  // device that put an item in has it in sent_, so each put is counted there and not by everybody.
  for (const SpotEntry& entry : confirmed) Counted(entry);
}

void QueltDropSpot::Refresh() {
  // Has to come first: RightCount and TotalOf answer from contents_.
  ReadContents();
  Draw();
  LookAtGoal();
}

// ---- putting something in

void QueltDropSpot::PutHand() {
  if (const ItemUnit* held = QueltBag::Hand()) PutWhenKnown(*held).Forget();
}

// Whether it is right says its kind: that may still be on its way.
Task<> QueltDropSpot::PutWhenKnown(ItemUnit unit) {
  // The unit is passed by value, so it survives the wait even if the hand lets go of its own.
  if (!unit.Def()) co_await QueltItems::Resolve(unit.type);
  // During the wait the spot may have ended or the hand may hold something else, so both are
  // looked at again.
  const ItemUnit* held = Ended() ? nullptr : QueltBag::Hand();
  if (held && held->SameAs(unit)) PutIn(unit);
}

// The hand must hold this unit when it is called, since Release is used without asking whether it
// gave anything.
void QueltDropSpot::PutIn(const ItemUnit& unit) {
  const bool right = Accepts(unit);
  const auto wrong = [&](const char* otherwise) {
    const std::string own = block().wrong.message.Get();
    PlayNotice::Show(own.empty() ? QueltLoc::Get(otherwise, {ShownName()}) : own, ToastKind::Warning);
    QueltUISound::Play(QueltUICue::Warning);
  };
  // A refused item never leaves the hand. This comes before the check for room, so a wrong item is
  // called wrong even when the spot is full.
  if (!right && block().wrong.action == DropWrong::Refuse) {
    wrong("items.spot.wrong");
    return (*Refused)(*this, unit, Net::Me());
  }
  if (Full()) return PlayNotice::ShowKeyWith("items.spot.full", ToastKind::Info, {ShownName()});
  // From here on the hand is empty, so whatever lets the player keep the item has to return above.
  // The id is how ReadContents later finds the entry in the room's list.
  SpotEntry entry{.unit = *QueltBag::Release(),
                  .right = right,
                  .by = QueltItemRoom::MyActor(),
                  .gone = block().after == DropSpotBlock::Vanish,
                  .id = Secure::HexId().substr(0, 10)};
  if (block().arrange == "free" && holder_) {
    if (const auto ahead = QueltItemHold::PlaceAhead(0.5f)) {
      // The place is turned into the holder's space, pulled into the box and raised to its top.
      // With a box that ends at x 0.5, an item put at x 0.9 lies at 0.5. Without a place ahead,
      // the entry carries none.
      const Vector3 at = holder_->world().Inverse().Point(ahead->place);
      const Vector3 inside = NearestIn(box_, at);
      entry.at = {inside.x, box_.max.y, inside.z};
    }
  }
  if (right)
    QueltUISound::Play(QueltUICue::Success);
  else
    wrong("items.spot.markedWrong");
  if (IsShared()) {
    // Kept before Refresh, which then shows the entry without waiting for the room. Counted
    // follows only on confirmation.
    sent_.emplace_back(entry, Clock::RealTime());
    Net::Request(AskPut, SpotDesk::PutWish{Id(), entry});
    return Refresh();
  }
  entry.slot = FreeSlot(Personal());
  Personal().push_back(entry);
  // Asked after the entry is in the list, because Completes counts it too.
  const bool last = Completes(entry, Personal());
  Summarize();
  Refresh();
  // After Refresh, so that the reported total includes this item.
  Counted(entry);
  (*Settled)(*this, entry, Net::Me(), last);
}

bool QueltDropSpot::Completes(const SpotEntry& last, const std::vector<SpotEntry>& contents) const {
  // True only for the item that reaches the goal exactly: with a goal of 3 it is the third right
  // one, not the fourth and not a wrong one in between.
  return block().goal >= 1 && last.right && std::ranges::count(contents, true, &SpotEntry::right) == block().goal;
}

void QueltDropSpot::Counted(const SpotEntry& entry) {
  Record(*this, "spot.put", {{"item", entry.unit.type}, {"right", entry.right}, {"total", Total()}});
  (*Put)(*this, entry.unit, entry.right);
}

// ---- taking it out

void QueltDropSpot::TakeBack(const SpotEntry& entry) {
  if (block().after != DropSpotBlock::TakeBack) return;
  // The item comes back into the hand, so what is there has to go into the bag first. If it
  // doesn't fit, nothing is taken out.
  if (QueltBag::Hand() && !QueltBag::Stow()) return PlayNotice::ShowKey("items.bag.full", ToastKind::Warning);
  if (IsShared()) return Net::Request(AskTake, SpotDesk::TakeWish{Id(), entry.id});
  const ItemUnit unit = entry.unit;  // the entry itself goes now
  const std::string id = entry.id;
  // If the entry is gone already, nothing is handed out, so a second call can't give the same item
  // twice.
  if (!std::erase_if(Personal(), [&](const SpotEntry& one) { return one.id == id; })) return;
  Summarize();
  Refresh();
  QueltItemRoom::Receive({.unit = unit, .why = ItemOnWay::Spot, .ref = Id(), .hand = true});
}

void QueltDropSpot::Empty() {
  if (IsShared()) return Net::Request(AskEmpty, Id());
  // The list is emptied before the others are told and before drawing, while the items to give
  // back live on in this copy.
  const std::vector<SpotEntry> all = std::exchange(Personal(), {});
  Summarize();
  Refresh();
  for (const SpotEntry& entry : all) {
    // An item whose source is still here goes back to it; the others go to the player.
    if (QueltItem::Find(entry.unit.src))
      QueltItemRoom::GiveBack(entry.unit);
    else
      QueltItemRoom::Receive({.unit = entry.unit, .why = ItemOnWay::Back});
  }
}

void QueltDropSpot::EmptyFor(const std::vector<RoomPlayer*>& players) {
  // Shared contents exist once, so they are emptied once, whoever the players are. Personal ones
  // lie with each player, whose own device has to empty them.
  if (IsShared()) return Empty();
  ItemGifts::ForEach<std::string>(players, EmptyNotice, Id(), [](const std::string& id) {
    if (QueltDropSpot* spot = Find(id)) spot->Empty();
  });
}

// Tells the others a summary of one's own spot.
void QueltDropSpot::Summarize() {
  if (!Net::Online()) return;
  // Two values are written: all is the summary for others, own is what FindOwnAgain reads later.
  Json all = Json::object(), own = Json::object();
  for (const auto& [id, entries] : *personal) {
    std::vector<SpotEntry> stays = entries;
    // Things with a source that aren't personal are left out of what is kept for later, though the
    // summary still counts them.
    std::erase_if(stays, [](const SpotEntry& one) { return !one.unit.src.empty() && !one.unit.personal; });
    if (!stays.empty()) own[id] = ::Record::Write(stays, ::Record::Blocks);
    const QueltDropSpot* spot = Find(id);
    float total = 0;
    for (const SpotEntry& entry : entries) {
      if (spot && !spot->block().total.empty())
        total += ItemProperty::AsNumber(entry.unit.Value(spot->block().total).value_or(Json()));
    }
    // Count, right ones and total: three items, two of them right, with a total of 7.5 give 3, 2
    // and 7.5. The total stays 0 if the spot isn't here or adds nothing up.
    if (!entries.empty())
      all[id] = {entries.size(), std::ranges::count(entries, true, &SpotEntry::right), FromFloat(total)};
  }
  Net::SetInfo(Net::Me(), {{SummaryKey, all.empty() ? RoomValue() : WriteJson(all)},
                           {OwnKey, own.empty() ? RoomValue() : WriteJson(own)}});
}

// Things of the whole room are back in their places meanwhile.
void QueltDropSpot::FindOwnAgain() {
  const Json own = ReadJson(Net::Info(Net::Me(), OwnKey)).OrDefault();
  if (!own.is_object() || own.empty()) return;
  for (const auto& [id, text] : own.items()) {
    // Replaces whatever the list held, so nothing is doubled.
    std::vector<SpotEntry>& entries = (*personal)[id];
    entries = ::Record::Read<std::vector<SpotEntry>>(AsText(text).value_or(""), ::Record::Blocks).OrDefault();
    for (const SpotEntry& entry : entries) {
      if (QueltItem* home = QueltItem::Find(entry.unit.src)) home->TakePersonal();
    }
  }
  Summarize();
}

// ---- its goal

void QueltDropSpot::LookAtGoal() {
  if (block().goal < 1) return complete_.reset();
  // complete_ has three states, and only the step from false to true is news. When it was unset,
  // as after joining a room where the goal is already reached, the state is just noted.
  const std::optional<bool> before = std::exchange(complete_, Complete());
  if (before != false || !*complete_) return;
  QueltUISound::Play(QueltUICue::Success);
  if (block().notice) PlayNotice::ShowKeyWith("items.spot.reached", ToastKind::Success, {ShownName()});
  // Everybody sees it, but it happened once.
  if (!IsShared() || Net::Decides())
    Record(*this, "spot.complete", {{"right", RightCount()}, {"wrong", WrongCount()}, {"total", Total()}});
  (*Completed)(*this, !IsShared());
}

// ---- into which one puts something

QueltDropSpot* QueltDropSpot::InReach(const Node* tapped) {
  constexpr float Chest = 1.1f, Allowance = 50;  // metres, degrees
  constexpr float Steps = 2.5f;                  // metres more, where a guide leads with what belongs there
  const Node* eye = QueltViewer::Eye();
  const std::optional<Vector3> feet = MyFeet();
  if (!eye || !feet) return nullptr;
  const Vector3 from = *feet + Up * Chest;
  QueltDropSpot* best = nullptr;
  float least = 360;
  for (QueltDropSpot* spot : Present()) {
    const Vector3 place = spot->node().position();
    if (!spot->Shown() || spot->Full()) continue;
    // A rough check first: the distance to the middle of the node, with the whole diagonal of the
    // box allowed on top. The exact distance to the nearest point follows only for those that
    // pass.
    if (Distance(place, from) > Reach + Steps + spot->box_.size().Length()) continue;
    const Bounds own = spot->Own();
    const float away = Distance(NearestIn(own, from), from);
    // Beyond the normal reach, a spot counts only if a guide leads there, the hand holds what
    // belongs there and nothing blocks the view.
    const bool awaits = away > Reach && away <= Reach + Steps && AwaitsHand(*spot) &&
                        QueltSight::Line(from, own.center(), &spot->node());
    if (away > Reach && !awaits) continue;
    // The one under the pointer is meant, whatever else stands in the middle of the view, then what a guide leads to.
    const bool pointed = tapped ? tapped->IsBelow(spot->node()) : QueltInteractable::PointedAt(spot->node());
    float angle = pointed ? -2 : ViewAngle::To(*eye, own.center());
    // Uses the real angle, before a wanted spot gets its -1, so that one has to be in view as
    // well. If the spot fills 10 degrees to each side, it counts up to 60. A pointed one passes
    // with -2.
    if (angle > ViewAngle::Half(*eye, own) + Allowance) continue;
    if (!pointed && QueltInteractable::IsWanted(spot->node())) angle = -1;
    // The smallest value wins: -2 for the pointed spot, -1 for a wanted one, then the angles from
    // 0 up. Among equals the first stays.
    if (angle >= least) continue;
    best = spot;
    least = angle;
  }
  return best;
}

QueltDropSpot* QueltDropSpot::At(Vector3 place) {
  QueltDropSpot* best = nullptr;
  float least = 0.08f;  // metres: it may lie on the edge
  for (QueltDropSpot* spot : Present()) {
    if (!spot->Shown() || spot->Full() || spot->Person()) continue;
    const float away = Distance(NearestIn(spot->Own(), place), place);
    // Inside the bounds the distance is 0, so such a spot beats one that is only near. Among
    // equals the later one wins.
    if (away > least) continue;
    best = spot;
    least = away;
  }
  return best;
}

// ---- its life

void QueltDropSpot::OnBlock() {
  Refresh();
  (*Changed)();
}

void QueltDropSpot::OnShown() {
  element().ContentBuilt.Listen(this, &QueltDropSpot::Draw);
  element().onVisibilityChanged.Listen(this, [this](bool) { Wake(); });
  QueltItems::TypeChanged->Listen(this, [this](const std::string&) { Draw(); });
  if (holder_) Refresh();  // what was put in or taken out meanwhile
}

void QueltDropSpot::OnHidden() {
  element().ContentBuilt.Stop(this);
  element().onVisibilityChanged.Stop(this);
  QueltItems::TypeChanged->Stop(this);
  // Only switched off, so it can be shown again; OnDestroy takes it down.
  if (holder_) holder_->SetActive(false);
}

// The items in it go back: the deciding device sees that the spot is gone.
void QueltDropSpot::OnDestroy() {
  if (holder_) Destroy(*holder_);
  ItemDesk::TidySoon();
  (*Changed)();
}

void QueltDropSpot::Boot() {
  SpotDesk::Boot();
  Net::OnNotice(
      EmptyNotice,
      [](RoomPlayer*, const std::string& id) {
        if (QueltDropSpot* spot = Find(id)) spot->Empty();
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"items_empty_spot"}); });
  Net::KeepUntilHeard(EmptyNotice);
  contents = ::Make<RoomEntries<std::string>>(std::string(ContentsKey));
  (*contents)->Changed.Listen([](const std::string& id, auto&&...) {
    if (QueltDropSpot* spot = Find(id)) spot->Refresh();
  });
  // In a new session, people find their own spots as they were at first.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    // After a rejoin the personal lists are still the current ones, and reading the saved entries
    // would overwrite them.
    if (in && !*Net::Rejoined) FindOwnAgain();
    // On leaving, the list is empty and nothing happens. Shared spots are skipped, as they follow
    // the changes of the room info above.
    for (QueltDropSpot* spot : in ? std::vector(Present()) : std::vector<QueltDropSpot*>()) {
      if (spot->IsShared()) continue;
      spot->complete_.reset();  // what was complete before is no news
      spot->Refresh();
    }
  }));
  // Answers whether a spot is at that place, not whether it took the item: the answer is true even
  // if the item is then refused.
  QueltItemRoom::Keeps->Add([](Vector3 place) {
    QueltDropSpot* spot = At(place);
    if (spot) spot->PutHand();
    return spot != nullptr;
  });
  // Taking out is recorded when the item arrives, not when it is asked for, so a request that
  // fails leaves no record.
  QueltItemRoom::Received->Listen(Action<const ItemOnWay&>([](const ItemOnWay& way) {
    QueltDropSpot* spot = Find(way.ref);
    if (spot && way.why == ItemOnWay::Spot)
      Record(*spot, "spot.take", {{"item", way.unit.type}, {"total", spot->Total()}});
    if (spot && way.why == ItemOnWay::Back) spot->HearBack(way.unit);
  }));
}

// Somebody else was faster, or it has other rules by now.
void QueltDropSpot::HearBack(const ItemUnit& unit) {
  // What comes back carries no entry id, so the first sent entry with the same type and source is
  // taken for it. It has to go before Refresh, or it would be drawn as still lying there.
  const auto sent = std::ranges::find_if(
      sent_, [&](const auto& one) { return one.first.unit.type == unit.type && one.first.unit.src == unit.src; });
  if (sent != sent_.end()) sent_.erase(sent);
  Refresh();
  // The reason is worked out from the rules as they are now: if the item would be let in, the spot
  // must have been full, otherwise it was wrong.
  PlayNotice::ShowKeyWith(
      Accepts(unit) || block().wrong.action != DropWrong::Refuse ? "items.spot.full" : "items.spot.wrong",
      ToastKind::Info, {ShownName()});
}

}  // namespace Quelt::Creator
