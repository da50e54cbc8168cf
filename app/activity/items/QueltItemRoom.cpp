/*
 * Carries things between the space, the floor and the player's bag. For shared things Take, Pick
 * and Lay send a request to ItemDesk, and the outcome comes back as room values that HearRoom
 * passes to Look; personal things, and takings offline, are settled here at once. Look keeps the
 * list of lying things in step with the room and starts Bring for what is on its way to this
 * player, which ends in Keep and a report of whether it was kept. Boot has to run once to connect
 * the listeners, and OnFrame drives the clocks.
 */
#include "app/activity/items/QueltItemRoom.h"

#include <set>

#include "app/activity/items/ItemDesk.h"
#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/QueltNotices.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/hub/PlayValues.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/MyFeet.h"
#include "base/AlongGround.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::PlayNotice, UI::QueltUICue, UI::QueltUISound, UI::ToastKind;

namespace {

constexpr float WidestLying = 1.2f, ApartFromFeet = 0.55f;                              // metres
constexpr double LabelEvery = 0.2, ClockEvery = 1, AskTypesEvery = 15, UnsureFor = 10;  // seconds

struct RoomState {
  std::vector<Own<WorldItem>> lying;
  std::set<std::string, std::less<>> asked;     // things and lying items whose answer is on its way
  std::set<std::string, std::less<>> arriving;  // what is being received, or was
  bool editing = false;
  double nextLabels = 0, nextClock = 0, nextTypes = 0;
};
PerRun<RoomState> roomState;
// Raised with each new start. A coroutine remembers the number before it waits and gives up if it
// has changed since.
PerRun<int> beginnings;  // of the person here: in a room, and anew in it

void BagIsFull() { PlayNotice::ShowKey("items.bag.full", ToastKind::Warning); }

// The hand is free for a thing, or there is room in the bag.
bool MakeRoom(const ItemUnit& unit, bool hand) {
  // This is more than a question: for the hand it may already stow the held thing in the bag to
  // make room.
  if (hand ? !QueltBag::Hand() || QueltBag::Stow() : !QueltBag::Full(unit)) return true;
  BagIsFull();
  return false;
}

void Drop(const Own<WorldItem>& lying) {
  if (lying->look) Destroy(*lying->look);
}

WorldItem& Add(std::string uid, const ItemUnit& unit, Vector3 at, float yaw) {
  Own<WorldItem> made = Make<WorldItem>();
  made->uid = std::move(uid);
  made->unit = unit;
  made->at = at;
  made->yaw = yaw;
  made->since = Clock::RealTime();
  // The list holds owners, not the objects themselves, so the returned reference stays good when
  // the list grows.
  roomState->lying.push_back(made);
  ItemLooks::Lay(*made);
  return *made;
}

std::vector<float> MyPlace() { return ItemDecision::Written(MyFeet().value_or(Vector3{})); }

}  // namespace

const std::vector<Own<WorldItem>>& QueltItemRoom::Lying() { return roomState->lying; }

int QueltItemRoom::MyActor() {
  const RoomPlayer* me = Net::Me();
  return me ? me->actor : 0;
}

bool QueltItemRoom::GoesToHand(const ItemDef* def, bool wantsBag, bool touched) {
  // Touched things and unknown kinds go to the bag. A kind that allows both goes to a free hand,
  // or to the bag if the hand is full; one that allows only the hand goes there even then, and
  // MakeRoom has to stow what is held.
  if (touched || !def || (wantsBag && def->carry.bag)) return false;
  return def->carry.hand && (!QueltBag::Hand() || !def->carry.bag);
}

// ---- taking

void QueltItemRoom::Take(QueltItem& item, bool wantsBag, bool touched) {
  // A thing whose answer is still awaited is skipped, so a second press doesn't send a second
  // request.
  if (!item.Def() || !item.ShownForMe() || roomState->asked.contains(item.Id())) return;
  if (!item.TakeableNow()) return PlayNotice::ShowKey("items.take.notYet");
  const ItemUnit unit = item.Unit();
  const bool hand = GoesToHand(item.Def().get(), wantsBag, touched);
  if (!MakeRoom(unit, hand)) return;
  // Only what others could take first needs a decision. A personal or endless thing can't run out
  // through somebody else, and offline there is nobody to ask.
  if (Net::Online() && !unit.personal && item.block().supply != ItemBlock::Endless) {
    roomState->asked.insert(item.Id());
    return Net::Request(ItemDesk::AskTake, ItemDesk::Wish{item.Id(), hand, touched});
  }
  if (unit.personal) item.TakePersonal();
  Receive({.unit = unit, .why = ItemOnWay::Take, .ref = item.Id(), .hand = hand, .touched = touched});
}

void QueltItemRoom::Pick(WorldItem& lying, bool wantsBag) {
  if (lying.unsure || roomState->asked.contains(lying.uid)) return;
  const bool hand = GoesToHand(lying.unit.Def().get(), wantsBag, false);
  if (!MakeRoom(lying.unit, hand)) return;
  if (!lying.personal) {
    roomState->asked.insert(lying.uid);
    return Net::Request(ItemDesk::AskPick, ItemDesk::Wish{lying.uid, hand});
  }
  // The list may hold the last owner of this object, so one is kept here until its look is
  // destroyed and its unit handed over.
  const Own<WorldItem> picked(lying);
  std::erase(roomState->lying, picked);
  Drop(picked);
  Receive({.unit = picked->unit, .why = ItemOnWay::Pick, .hand = hand});
}

// ---- receiving

void QueltItemRoom::Look(std::string_view key, std::string_view text) {
  if (key.starts_with(ItemOnFloor::Key)) {
    const std::string_view uid = key.substr(ItemOnFloor::Key.size());
    const auto known = std::ranges::find_if(roomState->lying, [&](const auto& one) { return one->uid == uid; });
    // An empty text means the value is gone, and the thing with it. Personal ones were never in
    // the room, so its silence doesn't remove them.
    if (text.empty()) {
      if (known == roomState->lying.end() || (*known)->personal) return;
      Drop(*known);
      roomState->lying.erase(known);
    } else if (known != roomState->lying.end()) {
      (*known)->unsure = false;
    } else if (const Reading<ItemOnFloor> read = Record::Read<ItemOnFloor>(text, Record::Blocks);
               read && !read->unit.type.empty()) {
      Add(std::string(uid), read->unit, ItemDecision::Place(read->place), read->yaw);
    }
  } else if (key.starts_with(ItemOnWay::Key)) {
    std::string id(key.substr(ItemOnWay::Key.size()));
    // Forgetting the id here lets the same id be received again later.
    if (text.empty()) return void(roomState->arriving.erase(id));
    const Reading<ItemOnWay> way = Record::Read<ItemOnWay>(text, Record::Blocks);
    // Everybody in the room sees these values, but only the player they are addressed to acts on
    // them.
    if (!way || way->to != MyActor()) return;
    if (way->asks) return (*Offered)(id, *way);
    // The same value can come by a change and again by LookAtRoom; the insert succeeds only the
    // first time, so the thing is brought once.
    if (roomState->arriving.insert(id).second) Bring(id, *way).Forget();
  }
}

// How many share a slot says the kind of thing: it has to be known first.
Task<> QueltItemRoom::Bring(std::string id, ItemOnWay way) {
  const int me = MyActor();
  if (!way.unit.Def()) co_await QueltItems::Resolve(way.unit.type);
  // After the wait the player may be out of the room or have another number in it; the thing was
  // meant for the earlier one.
  if (me != MyActor()) co_return;
  roomState->asked.erase(way.ref);
  const bool kept = Keep(way);
  // The report goes out even if there was no room, with kept as false and the player's place along
  // with it.
  Net::Request(ItemDesk::SayGot, ItemDesk::Received{id, kept, MyPlace()});
}

bool QueltItemRoom::Keep(const ItemOnWay& way) {
  // If the hand is full and can't be stowed, the thing is tried in the bag instead of being turned
  // away.
  const bool hand = way.hand && (!QueltBag::Hand() || QueltBag::Stow());
  if (hand ? !QueltBag::Hold(way.unit) : !QueltBag::Add(way.unit)) {
    BagIsFull();
    return false;
  }
  QueltUISound::Play(way.touched ? QueltUICue::Success : QueltUICue::Click);
  if (way.touched)
    QueltNotices::Minor(QueltLoc::Get("items.collected", {way.unit.Name()}), "inventory_2", ToastKind::Info);
  (*Received)(way);
  if (way.why == ItemOnWay::Take)
    (*Taken)(QueltItem::Find(way.ref), way.unit, way.touched);
  else if (way.why == ItemOnWay::Pick)
    (*Taken)(nullptr, way.unit, false);
  return true;
}

void QueltItemRoom::Receive(const ItemOnWay& way) {
  if (Keep(way)) return;
  // A thing that wasn't kept goes back to its item if that still exists. Given units, and those
  // whose item is gone, are laid at the player's feet.
  if (QueltItem::Find(way.unit.src) && way.unit.copy != ItemUnit::Given)
    GiveBack(way.unit);
  else
    Lay(way.unit, MyFeet().value_or(Vector3{}), 0);
}

void QueltItemRoom::GiveBack(const ItemUnit& unit) {
  if (unit.src.empty()) return;
  // Shared things go back through the desk, while personal ones are booked on the item right here.
  // Units without a source have no place to return to.
  if (!unit.personal) return Net::Request(ItemDesk::AskReturn, unit);
  if (QueltItem* home = QueltItem::Find(unit.src)) home->ReturnPersonal();
}

// ---- putting down

void QueltItemRoom::PutDownHand() {
  const ItemUnit* held = QueltBag::Hand();
  if (!held) return;
  // Measured from the middle of the thing, so wider ones land further off: a half width of 0.3 m
  // gives 0.85 m.
  const float ahead = ItemVisuals::HalfWidth(held->type, WidestLying) + ApartFromFeet;
  if (const auto spot = QueltItemHold::PlaceAhead(ahead)) PutDownAt(spot->place, spot->yaw);
}

void QueltItemRoom::PutDownHandAt(Vector3 point) {
  if (!QueltBag::Hand()) return;
  const Vector3 toMe = MyFeet().value_or(point) - point;
  // Turned towards the player, unless the point is within 10 cm of their feet, where the direction
  // means little. An unknown place of the feet gives no distance and so a yaw of 0 too.
  const bool apart = std::hypot(toMe.x, toMe.z) > 0.1f;
  PutDownAt(point, apart ? Quaternion::Looking(AlongGround(toMe)).ToEuler().y : 0);
}

void QueltItemRoom::PutDownAt(Vector3 at, float yaw) {
  // Asked before the hand is emptied: if a listener keeps the thing, nothing is released or laid
  // here. Callers make sure that the hand holds something, as the released unit is read without a
  // check.
  if ((*Keeps)(at)) return;
  const ItemUnit unit = *QueltBag::Release();
  Lay(unit, at, yaw);
  QueltUISound::Play(QueltUICue::Click);
  (*PutDown)(unit);
}

// It lies there at once; the room's word for it is a moment away.
void QueltItemRoom::Lay(const ItemUnit& unit, Vector3 at, float yaw) {
  // The id is made here and sent along, so that when the room's value arrives Look finds this very
  // thing and only clears unsure, rather than laying a second one.
  WorldItem& lying = Add(Secure::HexId().substr(0, 12), unit, at, yaw);
  lying.personal = unit.personal || !Net::Online();
  if (lying.personal) return;
  lying.unsure = true;
  Net::Request(ItemDesk::AskPutDown, ItemDesk::Put{lying.uid, unit, ItemDecision::Written(at), yaw});
}

// ---- the room

void QueltItemRoom::HearRoom(const RoomTable& changed) {
  QueltItem::HearRoom(changed);
  for (const auto& [key, value] : changed) {
    // A removed value is null and is passed on as an empty text, which Look takes as gone.
    if (key.text()) Look(*key.text(), value.IsNull() ? "" : value.Or<std::string>(""));
  }
}

void QueltItemRoom::LookAtRoom() {
  for (const std::string_view prefix : {ItemOnFloor::Key, ItemOnWay::Key}) {
    for (const auto& [key, text] : Net::RoomInfoStartingWith(prefix)) Look(key, text);
  }
}

// People who were away for a moment keep what they carry, and see what changed meanwhile.
void QueltItemRoom::LookAgain() {
  std::erase_if(roomState->lying, [](const Own<WorldItem>& lying) {
    // Unsure things stay, since the room may not have heard of them yet; ReturnOwn deals with them
    // after their time.
    const bool gone =
        !lying->personal && !lying->unsure && Net::RoomInfo(std::string(ItemOnFloor::Key) + lying->uid).empty();
    if (gone) Drop(lying);
    return gone;
  });
  LookAtRoom();
  QueltItem::RefreshAll();
}

// Others still play with the shared ones.
void QueltItemRoom::HearForget() {
  // The bag itself isn't emptied here. Units without a source are passed over by GiveBack.
  for (const ItemUnit& unit : QueltBag::All()) GiveBack(unit);
}

// How many share a slot says the kind of thing: it has to be known first. Whoever begins anew meanwhile has none of it.
Task<> QueltItemRoom::BringBack(std::vector<ItemUnit> given) {
  const int beginning = *beginnings;
  for (const ItemUnit& unit : given) {
    if (!unit.Def()) co_await QueltItems::Resolve(unit.type);
    // Checked after each wait, so that units from an earlier start don't end up in a bag that has
    // been cleared since.
    if (beginning != *beginnings) co_return;
    QueltBag::Add(unit);
  }
}

// Nothing is carried from one room to the next. Who comes back has what they were given there.
void QueltItemRoom::HearInRoom(bool in) {
  if (in && *Net::Rejoined) return LookAgain();
  ++beginnings.Get();
  // Has to be read before the bag is cleared: Clear publishes an empty bag, and with it the value
  // that LeftHere reads is gone.
  std::vector<ItemUnit> given = in ? QueltBag::LeftHere() : std::vector<ItemUnit>();
  // The looks are destroyed one by one first, because resetting the state drops the list through
  // which they are reached.
  for (const Own<WorldItem>& lying : roomState->lying) Drop(lying);
  *roomState = {};
  QueltBag::Clear();
  QueltItem::ForgetPersonal();
  if (in) LookAtRoom();
  if (!given.empty()) BringBack(std::move(given)).Forget();
}

void QueltItemRoom::HearMaster() {
  for (const Own<WorldItem>& lying : roomState->lying) {
    // The time is of this device's own clock, so the count starts afresh with the new master.
    // Unsure things get their full 10 seconds again too.
    if (!lying->personal) lying->since = Clock::RealTime();
  }
}

void QueltItemRoom::ReturnOwn(double now) {
  const auto over = [&](const Own<WorldItem>& lying) {
    if (lying->unsure && now - lying->since > UnsureFor && !Net::Reconnecting) return true;  // it was refused
    const QueltItem* home = lying->personal ? QueltItem::Find(lying->unit.src) : nullptr;
    // With a return time of 60, a thing laid down at second 100 goes back at the first check from
    // second 160 on. At 0 it stays, as it does when its item no longer exists.
    return home && home->block().back > 0 && now - lying->since >= home->block().back;
  };
  for (size_t i = roomState->lying.size(); i-- > 0;) {
    // A copy of the owner, since the entry is erased before the look is destroyed and the unit
    // given back. Going backwards keeps the remaining indices valid.
    const Own<WorldItem> lying = roomState->lying[i];
    if (!over(lying)) continue;
    roomState->lying.erase(roomState->lying.begin() + static_cast<ptrdiff_t>(i));
    Drop(lying);
    if (lying->personal) GiveBack(lying->unit);
  }
}

void QueltItemRoom::OnFrame() {
  const double now = Clock::RealTime();
  // The exchange notes the new mode and tells in one step whether it changed. A change refreshes
  // every item at once; in between, the labels follow moved things five times a second.
  if (const bool editing = EditMode::IsOn(); std::exchange(roomState->editing, editing) != editing) {
    QueltItem::RefreshAll();
  } else if (editing && now >= roomState->nextLabels) {
    roomState->nextLabels = now + LabelEvery;
    for (QueltItem* item : QueltItem::Present()) item->PlaceLabel();
  }
  if (now >= roomState->nextClock) {
    roomState->nextClock = now + ClockEvery;
    ReturnOwn(now);
  }
  if (now >= roomState->nextTypes) {
    roomState->nextTypes = now + AskTypesEvery;
    for (QueltItem* item : QueltItem::Present()) {
      // Kinds that are still unknown are asked for again every 15 seconds, so one failed answer
      // doesn't leave an item without its definition for good.
      if (!item->Def()) QueltItems::Resolve(item->block().type).Forget();
    }
  }
  ItemDesk::Frame();
}

void QueltItemRoom::Boot() {
  const auto answered = [](RoomPlayer*, const ItemDesk::Answer& answer) {
    // The id is freed whether the answer is yes or no, so a refused thing can be tried again. On a
    // yes there is nothing more to do here: the thing itself comes as a room value through Look.
    roomState->asked.erase(answer.id);
    if (!answer.ok) PlayNotice::ShowKey("items.tooSlow");
  };
  Net::OnNotice(ItemDesk::Took, answered, &Net::Anybody);
  Net::OnNotice(ItemDesk::Picked, answered, &Net::Anybody);
  Net::RoomChanged->Listen(Action<const RoomTable&>(&HearRoom));
  Net::InRoomChanged->Listen(Action<bool>(&HearInRoom));
  Net::MasterChanged->Listen(Action<>(&HearMaster));
  PlayValues::PersonForgets->Listen(Action<>(&HearForget));
}

}  // namespace Quelt::Creator
