/*
 * Finds out who and what is in which zone, and tells it as events. Each device looks for its own
 * player, writes the zone ids into that player's room info, and reads the info of everybody; the
 * device that decides does the same for characters and objects in the room's values. Readers
 * compare each new list with the last one they saw, and the difference becomes entering and
 * leaving. `playersChanged_` and `thingsChanged_` keep the reading idle while nothing has
 * happened. Handlers may remove zones, so lists are copied and zones looked up again between
 * calls.
 */
#include "app/activity/zones/QueltZonePresence.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/zones/ZoneKeepOut.h"
#include "app/blocks/world/triggers/CollisionEventListener.h"
#include "app/blocks/world/triggers/LocalPlayerProbe.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/EditMode.h"
#include "app/people/moving/Passage.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/Presence.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

// Sorted and without repeats, as the comparisons search these lists by halves: "b,a,,b" becomes a,
// b.
std::vector<std::string> Parse(std::string_view list) {
  std::vector<std::string> ids = Text::Split(list, ",");
  std::erase(ids, "");
  std::ranges::sort(ids);
  ids.erase(std::ranges::unique(ids).begin(), ids.end());
  return ids;
}

// Compares whole entries without building a list: in "a,bc" there is no "b". An empty id is in no
// list, even if two commas stand together.
bool Has(std::string_view list, std::string_view id) {
  for (size_t from = 0; from < list.size();) {
    const size_t to = std::min(list.find(',', from), list.size());
    if (list.substr(from, to - from) == id) return !id.empty();
    from = to + 1;
  }
  return false;
}

void Enter(QueltZone& zone, const ZoneWho& who) {
  zone.OnEnter(who.Key());
  (*QueltZonePresence::Entered)(zone, who);
}

void Exit(QueltZone& zone, const ZoneWho& who) {
  zone.OnLeave(who.Key());
  (*QueltZonePresence::Left)(zone, who);
}

// Words, points and other zones only mark a place. So do the records of characters, but these walk.
bool IsThing(const RuntimeMadeObject& element) { return !dynamic_cast<const TPTexte*>(element.objectData.get()); }
bool ComesIn(const Node& thing) {
  const auto* element = thing.Get<RuntimeMadeObject>();
  return !element || IsThing(*element) || std::ranges::count(QueltRecords::All("character"), element);
}

// A thing that a script has only hidden still counts as being there.
bool IsThere(const RuntimeMadeObject& element) {
  return Presence::Of(element.node(), Presence::For::Room) != Presence::Away;
}

// A collider that is switched off has no say; then what is seen decides, and without either the
// place of the node.
Vector3 MiddleOf(const Node& thing, const Collider* solid, const Renderer* seen) {
  Bounds box;
  if (solid && solid->ActiveAndEnabled()) box = solid->bounds();
  if (box.Empty() && seen) box = seen->WorldBounds();
  return box.Empty() ? thing.position() : box.center();
}

}  // namespace

// Players have their bare number, such as "3", and the prefixes keep ids of characters and things
// apart from it. For a player who has left, `actor` still gives the number.
std::string ZoneWho::Key() const {
  if (IsPlayer()) return std::to_string(player ? player->actor : actor);
  if (character) return "c:" + character->objectApiID;
  return thing ? "o:" + thing->objectApiID : "";
}

void QueltZonePresence::Boot() { Scenes::Kept().Add("QueltZonePresence").Add<QueltZonePresence>(); }

void QueltZonePresence::OnCreate() {
  instance_ = this;
  const Action<> players(this, &QueltZonePresence::HearPlayer);
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(this, [this](auto...) { HearPlayer(); }));
  Net::PlayerArrived->Listen(Action<RoomPlayer&>(this, [this](auto&) { HearPlayer(); }));
  Net::PlayerLeft->Listen(Action<RoomPlayer&>(this, [this](auto&) { HearPlayer(); }));
  for (const auto& listed : {characters_, objects_})
    listed->Changed.Listen(this, [this](auto&&...) { thingsChanged_ = true; });
  Net::InRoomChanged->Listen(this, &QueltZonePresence::HearRoom);
  QueltPlayers::SetupChanged->Listen(players);
  QueltZone::Changed->Listen(this, &QueltZonePresence::HearZones);
  Passage::BeforeMove->Listen(this, &QueltZonePresence::ForgetWay);
  // Answers for zones alone; for another thing `in` stays as it was.
  LocalPlayerProbe::inside->Listen(Action<const Node&, std::optional<bool>&>([](const Node& thing, auto& in) {
    if (const auto* zone = thing.Get<QueltZone>()) in = AmIn(zone);
  }));
  // Measured at the moment of asking, so it may be ahead of the lists in the room, which are
  // renewed at intervals.
  CollisionEventListener::holds->Listen(
      Action<const Node&, const Node&, std::optional<bool>&>([](const Node& place, const Node& thing, auto& in) {
        if (const auto* zone = place.Get<QueltZone>())
          in = ZoneState::IsOn(zone) && ComesIn(thing) &&
               zone->Contains(MiddleOf(thing, thing.Get<Collider>(), thing.Below<Renderer>()));
      }));
}

// People who come back after a dropped line have never been away.
void QueltZonePresence::HearRoom(bool in) {
  if (in && *Net::Rejoined) return HearZones();
  // What was known belongs to the other room. With these empty, the first reading there sets a new
  // starting point instead of being compared with strangers' lists.
  seen_.clear();
  known_.clear();
  seenThings_.clear();
  published_.clear();
  LeaveAll();
  HearZones();
}

void QueltZonePresence::OnFrame() {
  const double now = Clock::RealTime();
  if (now >= nextLocal_) {
    nextLocal_ = now + LocalSeconds;
    // The order matters: `Publish` needs `playersChanged_`, which `LookForMe` sets and
    // `ReadEveryone` clears. Reading first would leave the new zones unpublished.
    LookForMe(now);
    Publish();
    ReadEveryone();
  }
  if (now >= nextMaster_) {
    nextMaster_ = now + MasterSeconds;
    // Every device reads the lists below, but one writes them, so they don't overwrite each other.
    if (Net::Online() && Net::Decides()) LookForThings();
    ReadThings();
  }
}

// ---- the person who plays here

void QueltZonePresence::LookForMe(double now) {
  // While editing or loading there are no feet, so no zone counts, and the player leaves quietly
  // once `QuietGrace` is over.
  const bool paused = EditMode::IsOn() || *UI::QueltLoadingCover::IsShowing;
  const std::optional<Vector3> feet = paused ? std::nullopt : MyFeet();
  // The first look after a pause takes the present place as the last one too. Otherwise the way
  // since before the pause would count as walked, and zones in between as crossed.
  const std::optional<Vector3> before = feet ? std::exchange(feet_, feet).value_or(*feet) : feet;
  if (!feet) feet_ = feet;

  const auto& all = QueltZone::Present();
  for (size_t i = 0; i < all.size(); ++i) {  // what hears of it may change the list
    QueltZone& zone = *all[i];
    const bool counts =
        feet && ZoneState::IsOn(&zone) && zone.block().Notices(ZoneBlock::Players) && !ZoneKeepOut::Closed(zone);
    const auto in = std::ranges::find_if(mine_, [&](const In& one) { return one.zone == &zone; });
    // `seen` isn't renewed here. A zone that is switched off or closed for a moment is therefore
    // kept until `QuietGrace` has passed.
    if (!counts) continue;
    // A runner may cross a narrow zone between two looks.
    const bool inside = zone.Contains(*feet), passed = inside || (*before != *feet && zone.Crossed(*before, *feet));
    if (in != mine_.end()) {
      in->seen = now;
      // `outSince` is 0 while inside, else the time of the first look outside; running through
      // again starts it anew. Out at 10.0 and back before 10.0 plus `LeaveGrace`, one has never
      // left.
      if (passed) in->outSince = inside ? 0 : now;
      if (!inside && in->outSince == 0) in->outSince = now;
    } else if (passed) {
      // Who only ran through comes in with the grace already running, so the zone has them for a
      // short while and then lets them go.
      mine_.push_back({Ref<QueltZone>(&zone), inside ? 0 : now, now});
      (*LocalEntered)(zone);
      playersChanged_ = true;
    }
  }
  // Backwards, because `Leave` erases. Its listeners may shorten the list further, hence the
  // second check of the index.
  for (size_t i = mine_.size(); i-- > 0;) {
    if (i >= mine_.size()) continue;
    const In& one = mine_[i];
    const bool walkedOut = one.seen == now && one.outSince > 0 && now - one.outSince >= LeaveGrace;
    // Quiet means that the player didn't walk out: the zone has gone or stopped counting.
    if (!one.zone || walkedOut || now - one.seen >= QuietGrace) Leave(i, !walkedOut);
  }
}

void QueltZonePresence::Leave(size_t place, bool quiet) {
  const Ref<QueltZone> zone = mine_[place].zone;
  // Erased before anybody is told, so listeners who ask `AmIn` already hear no. The `Ref` is
  // copied first, since the entry goes with it.
  mine_.erase(mine_.begin() + static_cast<ptrdiff_t>(place));
  playersChanged_ = true;
  if (zone) (*LocalLeft)(*zone, quiet);
}

void QueltZonePresence::LeaveAll() {
  while (!mine_.empty()) Leave(mine_.size() - 1, true);
}

bool QueltZonePresence::AmIn(const QueltZone* zone) {
  return zone && instance_ && std::ranges::any_of(instance_->mine_, [&](const In& one) { return one.zone == zone; });
}

std::vector<QueltZone*> QueltZonePresence::Mine() {
  std::vector<QueltZone*> zones;
  if (!instance_) return zones;
  for (const In& one : instance_->mine_) {
    if (one.zone) zones.push_back(one.zone.Get());
  }
  return zones;
}

// Sorted, so that the same zones entered in another order make the same text and aren't sent
// again.
std::vector<std::string> QueltZonePresence::MyIds() const {
  Ids ids;
  for (const In& one : mine_) {
    if (one.zone && !one.zone->Id().empty()) ids.push_back(one.zone->Id());
  }
  std::ranges::sort(ids);
  return ids;
}

void QueltZonePresence::Publish() {
  // Offline the flag stays set, and the zones are sent once there is a room.
  if (!playersChanged_ || !Net::Online()) return;
  std::string ids = Text::Join(MyIds(), ",");
  if (ids == published_) return;
  published_ = ids;
  Net::SetInfo(Net::Me(), InfoKey, ids.empty() ? RoomValue() : RoomValue(std::move(ids)));
}

// ---- everybody

bool QueltZonePresence::IsIn(const RoomPlayer* player, const QueltZone* zone) {
  if (!zone) return false;
  // Others are known by what they published. Who plays here is taken from this device's own list,
  // which is ahead of the room; there an equal id is enough, too.
  if (player && player != Net::Me()) return Has(Net::Info(player, InfoKey), zone->Id());
  return instance_ && std::ranges::any_of(instance_->mine_, [&](const In& one) {
           return one.zone && (one.zone == zone || one.zone->Id() == zone->Id());
         });
}

std::vector<RoomPlayer*> QueltZonePresence::PlayersIn(const QueltZone* zone) {
  std::vector<RoomPlayer*> players = Net::Everyone();
  std::erase_if(players, [&](const RoomPlayer* one) { return !one || !IsIn(one, zone); });
  return players;
}

int QueltZonePresence::CountIn(const QueltZone* zone) {
  if (!Net::Online()) return AmIn(zone);
  return static_cast<int>(
      std::ranges::count_if(Net::EveryoneNow(), [&](const RoomPlayer* one) { return IsIn(one, zone); }));
}

void QueltZonePresence::ReadEveryone() {
  // The flag is cleared only when online, since the exchange isn't reached otherwise.
  if (!Net::Online() || !std::exchange(playersChanged_, false)) return;
  const std::vector<RoomPlayer*> players = Net::Everyone();
  for (RoomPlayer* player : players)
    Note(player->actor, player, player == Net::Me() ? MyIds() : Parse(Net::Info(player, InfoKey)));
  // Gathered first and erased afterwards, as erasing would break the loop over `seen_`. An empty
  // list makes those who left the room leave their zones.
  std::vector<int32_t> gone;
  for (const auto& [actor, zones] : seen_) {
    if (std::ranges::none_of(players, [&](const RoomPlayer* one) { return one->actor == actor; }))
      gone.push_back(actor);
  }
  for (const int32_t actor : gone) {
    Note(actor, nullptr, {});
    seen_.erase(actor);
  }
  std::erase_if(known_, [](const auto& one) { return !QueltZone::Find(one.first); });
  const std::vector<QueltZone*> zones = QueltZone::Present();
  for (QueltZone* zone : zones) {
    // Tests the pointer against the list before using it, because a handler of the zone before may
    // have removed this one. If two zones share an id, the one that `Find` gives is counted.
    if (std::ranges::find(QueltZone::Present(), zone) != QueltZone::Present().end() &&
        QueltZone::Find(zone->Id()) == zone)
      Count(*zone);
  }
}

// Compares with the last list: from a, b to b, c one enters c and leaves a. The new list is stored
// before anybody is told.
void QueltZonePresence::Note(int32_t actor, RoomPlayer* player, Ids zones) {
  const Ids before = std::exchange(seen_[actor], zones);
  const ZoneWho who{.player = player, .actor = actor};
  const auto tell = [&](const Ids& ids, const Ids& others, auto say) {
    for (const std::string& id : ids) {
      if (std::ranges::binary_search(others, id)) continue;
      QueltZone* zone = QueltZone::Find(id);
      // A zone that hasn't been counted yet has no starting point, so people who already stood
      // there aren't announced as newcomers. Who plays here is.
      if (zone && (known_.contains(id) || player == Net::Me())) say(*zone, who);
    }
  };
  tell(zones, before, &Enter);
  tell(before, zones, &Exit);
}

// Counts from `seen_`, so the numbers fit the comings and goings just told.
void QueltZonePresence::Count(QueltZone& zone) {
  Known now;
  int counted = 0, countedIn = 0;
  bool amIn = false, amCounted = false;
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    const auto seen = seen_.find(player->actor);
    const bool in = seen != seen_.end() && std::ranges::binary_search(seen->second, zone.Id());
    const bool counts = QueltPlayers::Counted(player) && !QueltPlayers::IsHost(player);
    now.count += in;
    counted += counts;
    countedIn += counts && in;
    if (player != Net::Me()) continue;
    amIn = in;
    amCounted = counts && in;
  }
  // Hosts and people who aren't counted don't hold this up. With nobody to count it is false, so
  // an empty room doesn't set it off.
  now.everyone = counted > 0 && countedIn == counted;
  const auto [known, first] = known_.try_emplace(zone.Id(), now);
  // With two others already inside, the start is 2 and the count 3: the number changes, but nobody
  // is first. Alone it goes from 0 to 1, and who plays here is.
  if (first) known->second = {now.count - amIn, now.everyone && !amCounted};  // only who plays here has just come
  const Known before = std::exchange(known->second, now);
  // Each event may remove the zone, so `still` is asked before the next.
  const Ref<QueltZone> still(&zone);
  if (now.count != before.count) {
    zone.OnCountChanged(now.count);
    if (still) (*CountChanged)(zone, now.count);
  }
  if (still && now.count > 0 && before.count == 0) {
    zone.OnFirstIn();
    (*FirstIn)(zone);
  }
  if (still && now.count == 0 && before.count > 0) {
    zone.OnLastOut();
    (*LastOut)(zone);
  }
  if (still && now.everyone && !before.everyone) (*EveryoneIn)(zone);
}

// ---- characters and things

std::vector<std::string> QueltZonePresence::Listed(std::string_view prefix, const QueltZone* zone) {
  return zone ? Parse(Net::RoomInfo(std::string(prefix).append(zone->Id()))) : Ids();
}

void QueltZonePresence::FindThings() {
  // The list is gathered anew when the content has changed. The middles and the order are renewed
  // at each call, because things move.
  if (std::exchange(contentSeen_, *RuntimeMadeObject::ContentVersion) != *RuntimeMadeObject::ContentVersion) {
    things_.clear();
    for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
      if (element->objectApiID.empty() || !IsThing(*element)) continue;
      things_.push_back({element,
                         Ref<Collider>(element->node().Get<Collider>()),
                         Ref<Renderer>(element->node().Below<Renderer>()),
                         {}});
    }
  }
  for (Thing& thing : things_) thing.middle = MiddleOf(thing.element->node(), thing.solid.Get(), thing.seen.Get());
  std::ranges::sort(things_, {}, [](const Thing& thing) { return thing.middle.x; });
}

void QueltZonePresence::LookForThings() {
  bool known = false;
  for (const QueltZone* zone : QueltZone::Present()) {
    if (zone->Id().empty()) continue;
    const bool on = ZoneState::IsOn(zone);
    const QueltZone::Standing here = zone->Now();
    // A zone that is off, or doesn't notice this kind, goes to `Tell` with nothing found, which
    // clears its old list in the room.
    found_.clear();
    if (on && zone->block().Notices(ZoneBlock::Characters)) {
      for (const RuntimeMadeObject* one : QueltRecords::All("character")) {
        if (!one->objectApiID.empty() && IsThere(*one) && here.Contains(one->node().position()))
          found_.push_back(one->objectApiID);
      }
    }
    Tell(CharactersKey, *zone);
    found_.clear();
    if (on && zone->block().Notices(ZoneBlock::Objects)) {
      // Done once for all zones of this look, and not at all if none notices objects.
      if (!std::exchange(known, true)) FindThings();
      const float reach = here.region.Reach();
      const auto x = [](const Thing& thing) { return thing.middle.x; };
      // The things are sorted by x, so a zone at x 10 with a reach of 3 looks only at those from 7
      // to 13.
      for (auto thing = std::ranges::lower_bound(things_, here.origin.x - reach, {}, x);
           thing != things_.end() && thing->middle.x <= here.origin.x + reach; ++thing) {
        if (here.Contains(thing->middle) && IsThere(*thing->element)) found_.push_back(thing->element->objectApiID);
      }
    }
    Tell(ObjectsKey, *zone);
  }
}

// Tells the room what this device has seen, if it doesn't know it yet.
void QueltZonePresence::Tell(std::string_view prefix, const QueltZone& zone) {
  key_.assign(prefix).append(zone.Id());
  // Sorted, so the comparison with the room's text doesn't depend on the order of finding.
  std::ranges::sort(found_);
  list_.clear();
  for (const std::string_view id : found_) list_.append(list_.empty() ? "" : ",").append(id);
  if (Net::RoomInfo(key_) == list_) return;
  Net::SetRoomInfo(key_, list_.empty() ? RoomValue() : RoomValue(list_));
  thingsChanged_ = true;
}

void QueltZonePresence::ReadThings() {
  if (!Net::Online() || !std::exchange(thingsChanged_, false)) return;
  const std::vector<QueltZone*> zones = QueltZone::Present();
  for (QueltZone* zone : zones) {
    for (const std::string_view prefix : {CharactersKey, ObjectsKey}) {
      if (std::ranges::find(QueltZone::Present(), zone) != QueltZone::Present().end() && !zone->Id().empty())
        ReadThings(prefix, *zone);
    }
  }
}

void QueltZonePresence::ReadThings(std::string_view prefix, QueltZone& zone) {
  const Ids now = Listed(prefix, &zone);
  const auto [seen, first] = seenThings_.try_emplace(std::string(prefix).append(zone.Id()), now);
  const Ids before = std::exchange(seen->second, now);
  // The first list read for a zone is a starting point: what is already there hasn't just come in.
  if (first) return;
  const Ref<QueltZone> still(&zone);
  const auto tell = [&](const Ids& ids, const Ids& others, auto say) {
    for (const std::string& id : ids) {
      // Once a handler has removed the zone, the rest of the list is passed over.
      if (std::ranges::binary_search(others, id) || !still) continue;
      RuntimeMadeObject* one = RuntimeMadeObject::WithId(id);
      say(zone, prefix == ObjectsKey ? ZoneWho{.thing = one} : ZoneWho{.character = one});
    }
  };
  tell(now, before, &Enter);
  tell(before, now, &Exit);
}

}  // namespace Quelt::Creator
