#include "app/making/templates/ActivityFloor.h"

#include "app/making/templates/ActivityScatter.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/FreeFloor.h"
#include "base/LineDistance.h"

namespace Quelt::Creator {

namespace {

constexpr float Patch = 0.25f, Step = 0.4f, BetweenAreas = 6;  // metres
constexpr float OneFloor = 0.2f;                               // up or down: no chair and no low table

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

}  // namespace

ActivityFloor::ActivityFloor(CreatorEdit::Spot person, std::span<const Spot> spots) : spots_(spots), start_(person) {
  entrances_ = Entrances();
  std::vector<Vector3> all, mine;
  for (const CreatorEdit::Spot& entrance : entrances_) all.push_back(entrance.place);
  if (!all.empty()) mine = {all.front()};
  const bool isInside = FreeFloor::UnderRoof(person.place);
  const auto finds = [&](const auto& find, const std::vector<Vector3>& kept) {
    start_ = person;
    share_ = Half;
    aside_ = 0;
    doors_ = kept;
    return find();
  };
  const auto besideSigns = [&] {
    if (FitsHere({.besideSigns = true})) return true;
    aside_ = 0;
    return !isInside && Search({.besideSigns = true});
  };
  const auto here = [&] { return FitsHere({}); };
  const auto aheadInRoom = [&] { return SearchRoom({.ahead = true, .besideSigns = true}); };
  const auto inRoom = [&] { return SearchRoom({}); };
  const auto near = [&] { return Search({}); };
  const auto scattered = [&] { return Scatter(*this, RoomFloor::AtDoors).Finds(); };
  // The ground before the doors of a room, as far as people can walk there, belongs to it.
  const auto scatteredAround = [&] { return Scatter(*this, RoomFloor::Nowhere).Finds(); };

  if (!earlier_.signs.empty() && finds(besideSigns, all)) return;
  const auto isClearOf = [&](const std::vector<Vector3>& doors) {
    return finds(here, doors) || finds(aheadInRoom, doors) || finds(scattered, doors) ||
           (!isInside && finds(near, doors));
  };
  // If there is no other way, people come in among it. In a room, each group of things then keeps clear of them.
  const auto isHere = [&] {
    return isClearOf(all) || finds(scatteredAround, all) || isClearOf(mine) || finds(here, {}) ||
           finds(scattered, {}) || finds(inRoom, {});
  };
  const auto isNear = [&] { return finds(near, all) || finds(near, {}); };
  if (isHere() || (!isInside && isNear())) return;
  const CreatorEdit::Spot maker = person;
  for (const CreatorEdit::Spot& entrance : entrances_) {  // what is put there depends on from where it is seen
    person = entrance;
    if (finds(scattered, {person.place}) || finds(scattered, {})) return;
  }
  person = maker;
  entrances_.clear();  // rather in the way of some than outside
  if (isHere() || isNear()) return;
  start_ = person;
  Squeeze();
}

bool ActivityFloor::FitsHere(Limits limits) {
  if (FreeFloor::UnderRoof(start_.place)) limits.room.emplace(start_.place);  // one sees the ground behind open doors
  const bool hasArea = std::ranges::any_of(spots_, &Spot::keepsApart);
  for (const float share : {1.0f, Half}) {
    share_ = share;
    for (int i = 0; i < (hasArea ? 12 : 1); ++i) {  // one side, then the other, always further
      aside_ = BetweenAreas * static_cast<float>((i + 1) / 2) * (i % 2 ? -1.0f : 1.0f);
      if (Fits(limits)) return true;
    }
  }
  return false;
}

// ---- where a thing comes

const ActivityFloor::Group* ActivityFloor::GroupOf(const Spot& spot) const {
  const auto found = groups_.by.find(KeyOf(spot.at));
  return found == groups_.by.end() ? nullptr : &groups_.all[found->second];
}

Vector3 ActivityFloor::PlaceIn(const Group& group, const Spot& spot) const {
  const Vector2 seen = (spot.at - group.at) * share_ + spot.by;
  return group.place + Quaternion::Around(Up, group.heading) * Vector3{seen.x, 0, seen.y};
}

bool ActivityFloor::IsBesideArea(const Spot& spot) const {
  return std::ranges::any_of(spots_, [&](const Spot& other) { return other.keepsApart && other.at == spot.at; });
}

Vector3 ActivityFloor::Flat(const Spot& spot) const {
  if (const Group* group = GroupOf(spot)) return PlaceIn(*group, spot);
  Vector2 seen = spot.at * share_ + spot.by;
  if (IsBesideArea(spot)) seen.x += aside_;
  return start_.place + Quaternion::Around(Up, start_.heading) * Vector3{seen.x, 0, seen.y};
}

Vector3 ActivityFloor::PlaceOf(const Spot& spot) const {
  Vector3 place = Flat(spot);
  place.y = FloorAt(place).value_or(start_.place.y);
  return place;
}

float ActivityFloor::HeadingOf(const Spot& spot) const {
  const Group* group = GroupOf(spot);
  const float heading = group ? group->heading : start_.heading;
  if (!spot.isSign || !IsBesideArea(spot) || entrances_.empty()) return heading;
  constexpr float Readable = 30, Farthest = 45;  // degrees; turned further, it would stand in the area
  const Vector3 way = Flat(spot) - entrances_.front().place;
  const float towards = std::atan2(way.x, way.z) * ToDegrees;
  const float front = std::abs(WrapDegrees(towards - heading)) > 90 ? heading + 180 : heading;
  const float aslant = WrapDegrees(towards - front);
  return front + std::clamp(aslant - std::clamp(aslant, -Readable, Readable), -Farthest, Farthest);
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

bool ActivityFloor::Fits(const Limits& limits) const {
  const Quaternion turn = Quaternion::Around(Up, start_.heading);
  const auto stands = [&](Vector3 place) {
    const auto floor = FloorAt(place);
    return floor && std::abs(*floor - start_.place.y) < OneFloor && (!limits.room || limits.room->IsFree({place}));
  };
  const auto isClear = [&](const Spot& spot) {
    const Vector3 place = Flat(spot);
    if (IsFoundOnArrival(spot, place)) return false;
    if (spot.room == Vector2{}) return true;
    if (!stands(place) || (!doors_.empty() && FlatDistance(doors_[0], place) < FromDoor)) return false;
    const float half = std::max(spot.room.x, spot.room.y) / 2;
    const auto isOnPlace = [&](Vector3 earlier) {
      return FlatDistance(earlier, place) < EarlierThings::PlaceWide / 2 + half;
    };
    if (!doors_.empty() && std::ranges::any_of(earlier_.places, isOnPlace)) return false;
    // Nothing stands in an earlier area.
    const float around = spot.keepsApart ? BetweenAreas : EarlierThings::AreaWide * 0.7f + half;
    return std::ranges::none_of(earlier_.areas, [&](Vector3 area) { return FlatDistance(area, place) < around; });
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
    const auto isInLine = [&](Vector3 from) { return earlier_.HasSignInLine(place, spot.room.x, from); };
    if (limits.besideSigns && (isInLine(start_.place) || (!doors_.empty() && isInLine(doors_.front())))) return false;
    return FreeFloor::OpenBetween(start_.place, place);
  };
  if (!std::ranges::all_of(spots_, isSeen)) return false;
  return entrances_.empty() || std::ranges::none_of(Planned().all, [&](const Group& group) { return Covers(group); });
}

// Whether somebody has done a task or stands in an area where they begin, without a step.
bool ActivityFloor::IsFoundOnArrival(const Spot& spot, Vector3 place) const {
  constexpr float Steps = 0.25f;  // metres that they have to go at least
  constexpr float Aside = 0.8f;   // metres; where others come in, they may stand beside somebody who is there
  const float near = spot.keepsApart ? spot.room.Length() / 2 : spot.found;
  const auto isNear = [&](Vector3 feet, float steps) { return FlatDistance(feet, place) < near + steps; };
  return near > 0 && (isNear(start_.place, Steps) ||
                      std::ranges::any_of(doors_, [&](Vector3 door) { return isNear(door, Steps + Aside); }));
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
    for (const Vector3 feet : from) crossings += earlier_.HasAreaOnWay(feet, place);
    from = {place};
    if (spot.keepsApart) crossings += earlier_.WaysThrough(place, doors_);
  }
  return crossings;
}

// How many of its places people see from behind, or hardly from before, as they come from the one before: what stands
// around these has one front.
int ActivityFloor::Backs() const {
  int backs = 0;
  Vector3 from = doors_.empty() ? start_.place : doors_.front();
  for (const Spot& spot : spots_) {
    if (spot.found == 0 && !spot.keepsApart) continue;
    const Vector3 place = Flat(spot), way = place - from;
    const Group* group = GroupOf(spot);
    const float heading = group ? group->heading : start_.heading;
    if (!spot.keepsApart) backs += Dot(way.Unit(), Quaternion::Around(Up, heading) * Forward) < ShowsFront;
    from = place;
  }
  return backs;
}

// Whether somebody would come in on one of its things, or between its walls. Areas are open.
bool ActivityFloor::Covers(const Group& group) const {
  const Quaternion back = Quaternion::Around(Up, -group.heading);
  const auto covers = [&](Vector2 low, Vector2 high) {
    constexpr Vector2 Around{EarlierThings::PersonWide / 2, EarlierThings::PersonWide / 2};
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

// Somebody in a building gets the activity into the same room. False under the open sky: there are no rooms.
bool ActivityFloor::SearchRoom(Limits limits) {
  if (!FreeFloor::UnderRoof(start_.place)) return false;
  limits.room.emplace(start_.place);
  return Search(limits);
}

// Whether the maker has all of it before them, and can read its front from where they stand.
bool ActivityFloor::IsInView(const CreatorEdit::Spot& person) const {
  constexpr float Aside = 50, Readable = 75;  // degrees
  return std::ranges::all_of(spots_, [&](const Spot& spot) {
    const Vector3 way = Flat(spot) - person.place;
    const float towards = std::atan2(way.x, way.z) * ToDegrees;
    return spot.room == Vector2{} || (std::abs(WrapDegrees(towards - person.heading)) < Aside &&
                                      std::abs(WrapDegrees(towards - start_.heading)) < Readable);
  });
}

// The nearest place from which all of it fits, turned as little as possible; rather in the same room.
bool ActivityFloor::Search(const Limits& limits) {
  const float reach = limits.ahead ? 8 : 30;  // metres
  constexpr int Ways = 16, Turns = 24;
  const CreatorEdit::Spot person = start_;
  for (const bool inSight : {true, false}) {
    if (!inSight && limits.ahead) break;
    for (float away = 0; away <= reach; away += away < 6 ? 0.5f : 1.5f) {
      for (int way = 0; way < (away > 0 ? Ways : 1); ++way) {
        start_.place = person.place + Quaternion::Around(Up, 360.0f * static_cast<float>(way) / Ways) * Forward * away;
        const auto floor = FloorAt(start_.place);
        if (!floor || (inSight && !FreeFloor::OpenBetween(person.place, start_.place))) continue;
        if (limits.room && !limits.room->IsFree({start_.place})) continue;
        start_.place.y = *floor;
        for (int i = 0; i < Turns; ++i) {
          start_.heading = person.heading + 360.0f / Turns * static_cast<float>((i + 1) / 2) * (i % 2 ? -1.0f : 1.0f);
          if ((!limits.ahead || IsInView(person)) && Fits(limits)) return true;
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
  const auto isOn = [&](const Spot& line, Vector2 at) { return DistanceToLine(line.at, *line.reaches, at) < Beside; };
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
