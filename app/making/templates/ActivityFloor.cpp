#include "app/making/templates/ActivityFloor.h"

#include <numeric>

#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/FreeFloor.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

namespace {

constexpr float Patch = 0.25f, Step = 0.4f;  // metres
constexpr float BetweenAreas = 6, AreaWide = 2, PlaceWide = 1, PersonWide = 0.6f;
constexpr float FromDoor = 2;     // of what is put there, from where its maker came in
constexpr float Half = 0.5f;      // of the planned distances
constexpr float OneFloor = 0.2f;  // up or down: no chair and no low table

// Where who plays here came in, and then the other places of the space, one of which the next person gets.
std::vector<CreatorEdit::Spot> Entrances() {
  constexpr float Beside = 2.2f;  // metres, so that people don't stand in one another
  const SpawnManager* entrance = SpawnManager::Instance.Get();
  if (!entrance) return {};
  const Vector3 mine = entrance->spawnPosition.position;
  std::vector<CreatorEdit::Spot> places{{mine, entrance->spawnPosition.heading}};
  const auto& all = entrance->spawnPositions;
  const auto isNear = [&](const SpawnManager::Place& place) { return Distance(place.position, mine) < Beside; };
  if (std::ranges::none_of(all, isNear)) return places;  // a point that its makers have put there takes everybody
  for (const SpawnManager::Place& place : all) places.push_back({place.position, place.heading});
  return places;
}

float FlatDistance(Vector3 one, Vector3 other) { return std::hypot(one.x - other.x, one.z - other.z); }

// Whether people who go straight there walk through an area. Nobody can avoid the one in which they stand.
bool IsOnWay(Vector3 area, Vector3 from, Vector3 to) {
  constexpr float Near = AreaWide / 2 + PersonWide / 2;
  const Vector3 way{to.x - from.x, 0, to.z - from.z}, there{area.x - from.x, 0, area.z - from.z};
  const float share = std::clamp(Dot(way, there) / std::max(Dot(way, way), 0.01f), 0.0f, 1.0f);
  return there.Length() >= Near && (there - way * share).Length() < Near;
}

}  // namespace

ActivityFloor::ActivityFloor(CreatorEdit::Spot person, std::span<const Spot> spots) : spots_(spots), start_(person) {
  for (const RuntimeMadeObject* area : QueltRecords::All("zone")) areas_.push_back(area->node().position());
  for (const RuntimeMadeObject* place : QueltRecords::All("point")) places_.push_back(place->node().position());
  entrances_ = Entrances();
  std::vector<Vector3> all, mine;
  for (const CreatorEdit::Spot& entrance : entrances_) all.push_back(entrance.place);
  if (!all.empty()) mine = {all.front()};
  for (const char* kind : {"screen", "control"}) {
    for (const RuntimeMadeObject* sign : QueltRecords::All(kind)) signs_.push_back(sign->node().position());
  }
  const auto finds = [&](bool (ActivityFloor::*find)(), const std::vector<Vector3>& kept) {
    start_ = person;
    share_ = Half;
    aside_ = 0;
    doors_ = kept;
    return (this->*find)();
  };
  const bool isInside = FreeFloor::UnderRoof(person.place);
  besideSigns_ = !signs_.empty();
  if (besideSigns_ && finds(isInside ? &ActivityFloor::FitsHere : &ActivityFloor::FitsBesideSigns, all)) return;
  besideSigns_ = false;
  const auto isClearOf = [&](const std::vector<Vector3>& doors) {
    return finds(&ActivityFloor::FitsHere, doors) || finds(&ActivityFloor::SearchRoomAhead, doors) ||
           finds(&ActivityFloor::ScatterInRoom, doors) || (!isInside && finds(&ActivityFloor::Search, doors));
  };
  // If there is no other way, people come in among it. In a room, each group of things then keeps clear of them.
  const auto isHere = [&] {
    return isClearOf(all) || finds(&ActivityFloor::ScatterAround, all) || isClearOf(mine) ||
           finds(&ActivityFloor::FitsHere, {}) || finds(&ActivityFloor::ScatterInRoom, {}) ||
           finds(&ActivityFloor::SearchRoom, {});
  };
  const auto isNear = [&] { return finds(&ActivityFloor::Search, all) || finds(&ActivityFloor::Search, {}); };
  if (isHere() || (!isInside && isNear())) return;
  const CreatorEdit::Spot here = person;
  for (const CreatorEdit::Spot& entrance : entrances_) {  // what is put there depends on from where it is seen
    person = entrance;
    if (finds(&ActivityFloor::ScatterInRoom, {person.place}) || finds(&ActivityFloor::ScatterInRoom, {})) return;
  }
  person = here;
  entrances_.clear();  // rather in the way of some than outside
  if (isHere() || isNear()) return;
  start_ = person;
  Squeeze();
}

bool ActivityFloor::FitsBesideSigns() {
  if (FitsHere()) return true;
  aside_ = 0;
  return Search();
}

bool ActivityFloor::FitsHere() {
  if (FreeFloor::UnderRoof(start_.place)) room_.emplace(start_.place);  // one sees the ground behind open doors, too
  bool fits = false;
  for (const float share : {1.0f, Half}) {
    share_ = share;
    for (int i = 0; i < 12 && !fits; ++i) {  // one side, then the other, always further
      aside_ = BetweenAreas * static_cast<float>((i + 1) / 2) * (i % 2 ? -1.0f : 1.0f);
      fits = Fits();
      if (std::ranges::none_of(spots_, &Spot::keepsApart)) break;
    }
    if (fits) break;
  }
  room_.reset();
  return fits;
}

// ---- where a thing comes

const ActivityFloor::Group* ActivityFloor::GroupOf(const Spot& spot) const {
  const auto found = groups_.by.find(KeyOf(spot.at));
  return found == groups_.by.end() ? nullptr : &groups_.all[found->second];
}

Vector3 ActivityFloor::Flat(const Spot& spot) const {
  if (const Group* group = GroupOf(spot)) {
    const Vector2 seen = (spot.at - group->at) * share_ + spot.by;
    return group->place + Quaternion::Around(Up, group->heading) * Vector3{seen.x, 0, seen.y};
  }
  Vector2 seen = spot.at * share_ + spot.by;
  const bool besideArea =
      std::ranges::any_of(spots_, [&](const Spot& other) { return other.keepsApart && other.at == spot.at; });
  if (besideArea) seen.x += aside_;
  return start_.place + Quaternion::Around(Up, start_.heading) * Vector3{seen.x, 0, seen.y};
}

Vector3 ActivityFloor::PlaceOf(const Spot& spot) const {
  Vector3 place = Flat(spot);
  place.y = FloorAt(place).value_or(start_.place.y);
  return place;
}

float ActivityFloor::HeadingOf(const Spot& spot) const {
  const Group* group = GroupOf(spot);
  return group ? group->heading : start_.heading;
}

ActivityFloor::Key ActivityFloor::CellOf(Vector3 place) {
  return {static_cast<int>(std::floor(place.x / Patch)), static_cast<int>(std::floor(place.z / Patch))};
}

std::optional<float> ActivityFloor::FloorAt(Vector3 place) const {
  const auto [known, fresh] = floor_.try_emplace(CellOf(place));
  if (fresh) {
    const auto floor = RoomFloor::FloorAt({place.x, start_.place.y, place.z});
    if (floor) known->second = floor->y;
  }
  return known->second;
}

// ---- whether all of it has room

bool ActivityFloor::Fits() const {
  const Quaternion turn = Quaternion::Around(Up, start_.heading);
  const auto stands = [&](Vector3 place) {
    const auto floor = FloorAt(place);
    return floor && std::abs(*floor - start_.place.y) < OneFloor && (!room_ || room_->IsFree({place}));
  };
  const auto isClear = [&](const Spot& spot) {
    const Vector3 place = Flat(spot);
    if (IsFoundOnArrival(spot, place)) return false;
    if (spot.room == Vector2{}) return true;
    if (!stands(place) || (!doors_.empty() && FlatDistance(doors_[0], place) < FromDoor)) return false;
    const float half = std::max(spot.room.x, spot.room.y) / 2;
    const auto isOnPlace = [&](Vector3 earlier) { return FlatDistance(earlier, place) < PlaceWide / 2 + half; };
    if (!doors_.empty() && std::ranges::any_of(places_, isOnPlace)) return false;
    // Nothing stands in an earlier area.
    const float around = spot.keepsApart ? BetweenAreas : AreaWide * 0.7f + half;
    return std::ranges::none_of(areas_, [&](Vector3 area) { return FlatDistance(area, place) < around; });
  };
  if (!std::ranges::all_of(spots_, isClear) || (!doors_.empty() && Crossings() > 0)) return false;
  for (const Spot& spot : spots_) {
    if (spot.reaches) {  // people walk along it
      const Vector3 from = Flat(spot), way = Flat({.at = *spot.reaches, .by = spot.by}) - from;
      for (float gone = 0, length = way.Length(); gone < length; gone += Step) {
        if (!stands(from + way * (gone / length))) return false;
      }
    }
    if (spot.room == Vector2{}) continue;
    const Vector3 place = Flat(spot);
    const int across = static_cast<int>(std::ceil(spot.room.x / Step)),
              deep = static_cast<int>(std::ceil(spot.room.y / Step));
    for (int x = 0; x <= across; ++x) {
      for (int z = 0; z <= deep; ++z) {
        const Vector3 from{spot.room.x * (static_cast<float>(x) / static_cast<float>(across) - 0.5f), 0,
                           spot.room.y * (static_cast<float>(z) / static_cast<float>(deep) - 0.5f)};
        if (!stands(place + turn * from)) return false;
      }
    }
  }
  const auto isSeen = [&](const Spot& spot) {
    if (spot.room == Vector2{}) return true;
    const Vector3 place = Flat(spot);
    const auto isInLine = [&](Vector3 from) { return IsInLineWithSign(place, spot.room.x, from); };
    if (besideSigns_ && (isInLine(start_.place) || (!doors_.empty() && isInLine(doors_.front())))) return false;
    return FreeFloor::OpenBetween(start_.place, place);
  };
  if (!std::ranges::all_of(spots_, isSeen)) return false;
  return entrances_.empty() || std::ranges::none_of(Planned().all, [&](const Group& group) { return Covers(group); });
}

// Whether somebody has done a task or stands in an area where they begin, without a step.
bool ActivityFloor::IsFoundOnArrival(const Spot& spot, Vector3 place) const {
  constexpr float Steps = 0.25f;  // metres that they have to go at least
  const float near = spot.keepsApart ? spot.room.Length() / 2 : spot.found;
  const auto isNear = [&](Vector3 feet) { return FlatDistance(feet, place) < near + Steps; };
  return near > 0 && (isNear(start_.place) || std::ranges::any_of(doors_, isNear));
}

// How many ways lead through an area that starts something else: from where people begin to the first task, from each
// to the next, and to places that were there before.
int ActivityFloor::Crossings() const {
  int crossings = 0;
  std::vector<Vector3> from = doors_;
  from.push_back(start_.place);
  for (const Spot& spot : spots_) {
    if (spot.found == 0 && !spot.keepsApart) continue;
    const Vector3 place = Flat(spot);
    for (const Vector3 feet : from)
      crossings += std::ranges::any_of(areas_, [&](Vector3 area) { return IsOnWay(area, feet, place); });
    from = {place};
    if (spot.keepsApart) crossings += BarsEarlierWays(place);
  }
  return crossings;
}

int ActivityFloor::BarsEarlierWays(Vector3 area) const {
  constexpr float Far = 12;  // metres: these don't belong together
  int ways = 0;
  for (size_t i = 0; i < places_.size(); ++i) {
    if (!doors_.empty()) ways += IsOnWay(area, doors_[0], places_[i]);
    if (i && FlatDistance(places_[i - 1], places_[i]) < Far) ways += IsOnWay(area, places_[i - 1], places_[i]);
  }
  return ways;
}

// Whether somebody who stands there would see one of the two only behind the other.
bool ActivityFloor::IsInLineWithSign(Vector3 place, float wide, Vector3 from) const {
  constexpr float SignWide = 1, Readable = 15;  // metres
  const Vector3 way = place - from;
  const auto degreesTo = [](Vector3 way) { return std::atan2(way.x, way.z) * ToDegrees; };
  const auto covers = [](float wide, float away) { return std::atan2(wide / 2, away) * ToDegrees; };
  return std::ranges::any_of(signs_, [&](Vector3 sign) {
    const Vector3 toSign = sign - from;
    const float away = std::hypot(toSign.x, toSign.z);
    return away < Readable && std::abs(WrapDegrees(degreesTo(toSign) - degreesTo(way))) <
                                  covers(SignWide, away) + covers(wide, std::hypot(way.x, way.z));
  });
}

// Whether somebody would come in on one of its things, or between its walls. Areas are open.
bool ActivityFloor::Covers(const Group& group) const {
  const Quaternion back = Quaternion::Around(Up, -group.heading);
  const auto covers = [&](Vector2 low, Vector2 high) {
    constexpr Vector2 Around{PersonWide / 2, PersonWide / 2};
    low = low - Around;
    high = high + Around;
    return std::ranges::any_of(entrances_, [&](const CreatorEdit::Spot& entrance) {
      const Vector3 at = back * (entrance.place - group.place);
      return at.x > low.x && at.x < high.x && at.z > low.y && at.z < high.y;
    });
  };
  const bool isOne = std::ranges::any_of(group.spots, [](const Spot* spot) { return spot->reaches.has_value(); });
  std::optional<std::pair<Vector2, Vector2>> all;
  for (const Spot* spot : group.spots) {
    if (spot->room == Vector2{} || spot->keepsApart) continue;
    const Vector2 middle = (spot->at - group.at) * share_ + spot->by, low = middle - spot->room / 2,
                  high = middle + spot->room / 2;
    if (!isOne && covers(low, high)) return true;
    if (!all) all = {low, high};
    all->first = {std::min(all->first.x, low.x), std::min(all->first.y, low.y)};
    all->second = {std::max(all->second.x, high.x), std::max(all->second.y, high.y)};
  }
  return isOne && all && covers(all->first, all->second);
}

// For whoever stands inside. Under the open sky there is no such difference.
bool ActivityFloor::SearchRoom() {
  if (!FreeFloor::UnderRoof(start_.place)) return false;
  room_.emplace(start_.place);
  const bool found = Search();
  room_.reset();
  return found;
}

bool ActivityFloor::SearchRoomAhead() {
  ahead_ = true;
  besideSigns_ = !signs_.empty();
  const bool found = SearchRoom();
  ahead_ = besideSigns_ = false;
  return found;
}

bool ActivityFloor::IsInView(const CreatorEdit::Spot& person) const {
  constexpr float Aside = 50;  // degrees
  return std::ranges::all_of(spots_, [&](const Spot& spot) {
    const Vector3 way = Flat(spot) - person.place;
    const float towards = std::atan2(way.x, way.z) * ToDegrees;
    return spot.room == Vector2{} || std::abs(WrapDegrees(towards - person.heading)) < Aside;
  });
}

// The nearest place from which all of it fits, turned as little as possible; rather in the same room.
bool ActivityFloor::Search() {
  const float reach = ahead_ ? 8 : 30;  // metres
  constexpr int Ways = 16, Turns = 24;
  const CreatorEdit::Spot person = start_;
  for (const bool inSight : {true, false}) {
    if (!inSight && ahead_) break;
    for (float away = 0; away <= reach; away += away < 6 ? 0.5f : 1.5f) {
      for (int way = 0; way < (away > 0 ? Ways : 1); ++way) {
        start_.place = person.place + Quaternion::Around(Up, 360.0f * static_cast<float>(way) / Ways) * Forward * away;
        const auto floor = FloorAt(start_.place);
        if (!floor || (inSight && !FreeFloor::OpenBetween(person.place, start_.place))) continue;
        if (room_ && !room_->IsFree({start_.place})) continue;
        start_.place.y = *floor;
        for (int i = 0; i < Turns; ++i) {
          start_.heading = person.heading + 360.0f / Turns * static_cast<float>((i + 1) / 2) * (i % 2 ? -1.0f : 1.0f);
          if ((!ahead_ || IsInView(person)) && Fits()) return true;
        }
      }
    }
  }
  return false;
}

// ---- where there is no room for all of it together

// Groups the things of an activity that have to stay together. Whatever stands between the two ends of a long thing, as
// a barrier, belongs to that.
ActivityFloor::Groups ActivityFloor::Planned() const {
  constexpr float Beside = 0.1f;  // metres
  const auto isOn = [&](const Spot& line, Vector2 at) {
    const Vector2 way = *line.reaches - line.at, there = at - line.at;
    const float share = std::clamp(Dot(way, there) / std::max(Dot(way, way), 0.01f), 0.0f, 1.0f);
    return (there - way * share).Length() < Beside;
  };
  Groups groups;
  for (const Spot& spot : spots_) {
    const auto line =
        std::ranges::find_if(spots_, [&](const Spot& other) { return other.reaches && isOn(other, spot.at); });
    const Vector2 at = line == spots_.end() ? spot.at : line->at;
    const size_t group = groups.by.try_emplace(KeyOf(at), groups.all.size()).first->second;
    if (group == groups.all.size())
      groups.all.push_back({.at = at, .place = Flat({.at = at}), .heading = start_.heading});
    groups.all[group].spots.push_back(&spot);
    groups.by.try_emplace(KeyOf(spot.at), group);
    if (spot.reaches) groups.by.try_emplace(KeyOf(*spot.reaches), group);
  }
  return groups;
}

// Spreads the groups over the floor of a room, so that people can still walk to all of them. If there is too little
// room, the things of a group move closer to each other. Of several ways to do it, it takes the first that leads nobody
// through an earlier area, or else the one that does it least.
bool ActivityFloor::ScatterInRoom() { return ScatterOn(RoomFloor::AtDoors); }

// The ground before the doors of a room, as far as people can walk there, belongs to it.
bool ActivityFloor::ScatterAround() { return ScatterOn(RoomFloor::Nowhere); }

bool ActivityFloor::ScatterOn(RoomFloor::Ends ends) {
  constexpr int Tries = 16;
  if (!FreeFloor::UnderRoof(start_.place)) return false;
  RoomFloor room(start_.place, ends);
  const SpawnManager* entrance = SpawnManager::Instance.Get();
  if (entrance && entrances_.empty()) room.Put({entrance->spawnPosition.position, {PersonWide, PersonWide}, 0, true});
  if (!doors_.empty()) {
    for (const Vector3 place : places_) room.Put({place, {PlaceWide, PlaceWide}, 0, true});
  }
  for (const Vector3 area : areas_) room.Put({area, {AreaWide, AreaWide}, 0, true});
  const CreatorEdit::Spot person = start_;
  seen_.clear();
  std::optional<Groups> best;
  int least = 0;
  for (const bool isCramped : {false, true}) {
    cramped_ = isCramped;
    share_ = isCramped ? 0.35f : Half;
    RoomFloor floor = room;
    if (!isCramped && !doors_.empty()) floor.Put({doors_[0], {FromDoor, FromDoor}, 0, true});
    isHopeless_ = false;
    for (int i = 0; i < Tries && !isHopeless_ && !(best && least == 0); ++i) {
      shuffled_ = i / 4;
      start_.heading =
          std::round(person.heading / 90 + static_cast<float>(i % 4)) * 90;  // along the walls is most room
      std::optional<Groups> found = Scatter(floor);
      if (!found) continue;
      groups_ = *found;
      const int crossings = Crossings();
      groups_ = {};
      if (best && crossings >= least) continue;
      best = std::move(found);
      least = crossings;
    }
    if (best) break;
  }
  if (!best) return false;
  groups_ = std::move(*best);
  Vector3 ahead;  // where most of it is
  for (const Group& group : groups_.all) ahead += (group.place - person.place).Unit();
  start_ = {person.place, std::atan2(ahead.x, ahead.z) * ToDegrees};
  return true;
}

bool ActivityFloor::IsSeen(Vector3 place) const {
  const auto [known, fresh] = seen_.try_emplace(CellOf(place));
  if (fresh) known->second = FreeFloor::OpenBetween(start_.place, place);
  return known->second;
}

// The largest first. Whatever finds no place any more comes before the others the next time.
std::optional<ActivityFloor::Groups> ActivityFloor::Scatter(const RoomFloor& room) {
  const Groups planned = Planned();
  std::vector<size_t> order(planned.all.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, std::greater(), [&](size_t group) {
    float floor = 0;
    for (const Spot* spot : planned.all[group].spots) floor += spot->room.x * spot->room.y;
    return floor;
  });
  std::vector<Vector3> doors;  // nobody is shut in
  for (const CreatorEdit::Spot& entrance : entrances_) {
    if (room.Reaches({&entrance.place, 1})) doors.push_back(entrance.place);
  }
  for (size_t tries = 0; tries < order.size(); ++tries) {
    Groups groups = planned;
    RoomFloor floor = room;
    std::vector<Vector3> fronts = doors;
    const auto left =
        std::ranges::find_if(order, [&](size_t group) { return !PutInRoom(groups.all[group], floor, fronts); });
    if (left == order.end()) return groups;
    isHopeless_ = left == order.begin();
    if (isHopeless_) break;
    std::rotate(order.begin(), left, left + 1);
  }
  return std::nullopt;
}

// Metres by which a place counts as further away in later tries: always the same for it, and another for each try.
float ActivityFloor::Shuffle(Vector3 place, Vector2 group) const {
  constexpr float Farthest = 4;
  if (!shuffled_) return 0;
  const float key = place.x * 12.9898f + place.z * 78.233f + group.x * 37.719f + group.y * 4.581f;
  const float noise = std::sin(std::floor(key / 8) + static_cast<float>(shuffled_) * 9.17f) * 43758.547f;
  return (noise - std::floor(noise)) * Farthest;
}

// Near to where it was planned, turned as little as possible, and rather neither right before its maker's camera nor
// in line with an earlier sign.
bool ActivityFloor::PutInRoom(Group& group, RoomFloor& room, std::vector<Vector3>& fronts) const {
  const float between = cramped_ ? 0.2f : 0.4f, areaShare = cramped_ ? 0.7f : 1;  // people can still step in
  constexpr float Before = 0.6f, TurnCosts = 1.5f, BeforeEye = 3.2f, EyeCosts = 6, SignCosts = 4, AreaCosts = 6,
                  HiddenCosts = 4;  // metres
  if (std::ranges::all_of(group.spots, [](const Spot* spot) { return spot->room == Vector2{}; })) return true;
  struct Way {
    Vector3 place;
    float turn, cost;
  };
  const bool isOne = std::ranges::any_of(group.spots, [](const Spot* spot) { return spot->reaches.has_value(); });
  const auto middleOf = [&](const Spot& spot, Vector3 place, float heading) {
    const Vector2 from = (spot.at - group.at) * share_ + spot.by;
    return place + Quaternion::Around(Up, heading) * Vector3{from.x, 0, from.y};
  };
  const Camera* camera = Camera::Main();
  const auto hidesRoom = [&](const Spot* spot, Vector3 place, float heading) {
    const Vector3 way = middleOf(*spot, place, heading) - camera->node().position();
    return spot->room != Vector2{} && !spot->keepsApart && std::hypot(way.x, way.z) < BeforeEye;
  };
  const auto isBehindSign = [&](const Spot* spot, Vector3 place, float heading) {
    return spot->room != Vector2{} && !spot->keepsApart && !entrances_.empty() &&
           IsInLineWithSign(middleOf(*spot, place, heading), spot->room.x, entrances_.front().place);
  };
  const bool isStep = std::ranges::any_of(group.spots, [](const Spot* spot) { return spot->found > 0; });
  const bool isArea = std::ranges::any_of(group.spots, &Spot::keepsApart);
  std::vector<float> turns{0, 90, -90, 180};
  for (const Spot* spot : group.spots) {  // a long thing lies along a wall, too
    if (!spot->reaches) continue;
    const Vector2 way = *spot->reaches - spot->at;
    const float aslant = std::atan2(way.x, way.y) * ToDegrees;
    if (std::abs(std::remainder(aslant, 90.0f)) > 1)
      turns.insert(turns.end(), {-aslant, 90 - aslant, -90 - aslant, 180 - aslant});
    break;
  }
  std::vector<Way> ways;
  for (const Vector3 place : room.Places()) {
    float away = FlatDistance(place, group.place) + Shuffle(place, group.at);
    if (!IsSeen(place)) away += HiddenCosts;
    const auto isThrough = [&](Vector3 area) { return IsOnWay(area, start_.place, place); };
    if ((isStep || isArea) && std::ranges::any_of(areas_, isThrough)) away += AreaCosts;
    if (isArea && BarsEarlierWays(place)) away += AreaCosts;
    for (const float turn : turns) {
      const bool hides = camera && std::ranges::any_of(group.spots, [&](const Spot* spot) {
                           return hidesRoom(spot, place, start_.heading + turn);
                         });
      const bool isBehind = std::ranges::any_of(
          group.spots, [&](const Spot* spot) { return isBehindSign(spot, place, start_.heading + turn); });
      ways.push_back(
          {place, turn,
           away + TurnCosts * std::abs(WrapDegrees(turn)) / 90 + (hides ? EyeCosts : 0) + (isBehind ? SignCosts : 0)});
    }
  }
  std::ranges::stable_sort(ways, {}, &Way::cost);
  for (const Way& way : ways) {
    const float heading = start_.heading + way.turn;
    std::vector<RoomFloor::Area> areas;
    std::vector<Vector3> before;  // where people stand to see or use what is there
    const bool isFree = std::ranges::all_of(group.spots, [&](const Spot* spot) {
      const Vector3 middle = middleOf(*spot, way.place, heading);
      if (IsFoundOnArrival(*spot, middle)) return false;
      if (spot->reaches) {  // people walk along it
        const Vector3 end = middleOf({.at = *spot->reaches, .by = spot->by}, way.place, heading), along = end - middle;
        const RoomFloor::Area line{
            middle + along / 2, {0.3f, along.Length()}, std::atan2(along.x, along.z) * ToDegrees, true};
        if (!room.IsFree(line)) return false;
      }
      if (spot->room == Vector2{}) return true;
      const float deep = (spot->turn == 0 ? spot->room.y : spot->room.x) / 2;
      const Vector3 front = Quaternion::Around(Up, heading + 180 + spot->turn) * Forward * (deep + Before);
      const Vector2 size = spot->keepsApart ? spot->room * areaShare : spot->room;
      areas.push_back({middle, size, heading, spot->keepsApart});
      if (!isOne || before.empty()) before.push_back(spot->keepsApart ? middle : middle + front);
      return room.IsFree(areas.back(), between);
    });
    if (!isFree) continue;
    Group there = group;
    there.place = way.place;
    there.heading = heading;
    if (Covers(there)) continue;
    RoomFloor then = room;
    for (const RoomFloor::Area& area : areas) then.Put(area);
    // Of things one behind the other, people stand before the first.
    std::erase_if(before, [&](Vector3 place) { return room.IsOpen(place) && !then.IsOpen(place); });
    before.insert(before.end(), fronts.begin(), fronts.end());
    if (!then.Reaches(before)) continue;
    group.place = way.place;
    group.heading = heading;
    room = std::move(then);
    fronts = std::move(before);
    return true;
  }
  return false;
}

void ActivityFloor::Squeeze() {
  tight_ = true;
  Groups groups = Planned();
  for (Group& group : groups.all) {
    const auto isDryAndLevel = [&](Vector3 found) {
      return std::abs(found.y - start_.place.y) < OneFloor && RoomFloor::FloorAt(found);
    };
    group.place = FreeFloor::Near(group.place, isDryAndLevel).value_or(group.place);
  }
  groups_ = std::move(groups);
}

}  // namespace Quelt::Creator
