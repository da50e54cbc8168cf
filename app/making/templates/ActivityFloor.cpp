#include "app/making/templates/ActivityFloor.h"

#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/FreeFloor.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

namespace {

constexpr float Patch = 0.25f, Step = 0.4f;  // metres
constexpr float BetweenAreas = 6, AreaWide = 2, PersonWide = 0.6f;
// Of what is put there, from where its maker came in, and from where others may: nobody has found anything there yet.
constexpr float FromDoor = 2, FromOthers = 1.4f;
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

}  // namespace

ActivityFloor::ActivityFloor(CreatorEdit::Spot person, std::span<const Spot> spots) : spots_(spots), start_(person) {
  for (const RuntimeMadeObject* area : QueltRecords::All("zone")) areas_.push_back(area->node().position());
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
           finds(&ActivityFloor::ScatterInRoom, doors) || finds(&ActivityFloor::SearchRoom, doors) ||
           (!isInside && finds(&ActivityFloor::Search, doors));
  };
  // If there is no other way, people come in among it. In a room, each group of things then keeps clear of them.
  const auto isHere = [&] {
    return isClearOf(all) || isClearOf(mine) || finds(&ActivityFloor::FitsHere, {}) ||
           finds(&ActivityFloor::ScatterInRoom, {}) || finds(&ActivityFloor::SearchRoom, {});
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
  for (const float share : {1.0f, Half}) {
    share_ = share;
    for (int i = 0; i < 12; ++i) {  // one side, then the other, always further
      aside_ = BetweenAreas * static_cast<float>((i + 1) / 2) * (i % 2 ? -1.0f : 1.0f);
      if (Fits()) return true;
      if (std::ranges::none_of(spots_, &Spot::keepsApart)) break;
    }
  }
  return false;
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

std::optional<float> ActivityFloor::FloorAt(Vector3 place) const {
  const Key cell{static_cast<int>(std::floor(place.x / Patch)), static_cast<int>(std::floor(place.z / Patch))};
  const auto [known, fresh] = floor_.try_emplace(cell);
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
  for (const Spot& spot : spots_) {
    if (spot.room == Vector2{}) continue;
    const Vector3 place = Flat(spot);
    if (!stands(place)) return false;
    if (!doors_.empty() && Distance({doors_[0].x, place.y, doors_[0].z}, place) < FromDoor) return false;
    if (spot.by == Vector2{} && IsBesideOtherDoor(place)) return false;
    // Nothing stands in an earlier area.
    const float around = spot.keepsApart ? BetweenAreas : AreaWide * 0.7f + std::max(spot.room.x, spot.room.y) / 2;
    if (std::ranges::any_of(areas_, [&](Vector3 area) { return Distance({area.x, place.y, area.z}, place) < around; }))
      return false;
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

// Whether somebody who comes in elsewhere than its maker has gone there without a step.
bool ActivityFloor::IsBesideOtherDoor(Vector3 place) const {
  return std::ranges::any_of(doors_ | std::views::drop(1),
                             [&](Vector3 door) { return std::hypot(door.x - place.x, door.z - place.z) < FromOthers; });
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
  constexpr float Reach = 30;
  constexpr int Ways = 16, Turns = 24;
  const CreatorEdit::Spot person = start_;
  for (const bool inSight : {true, false}) {
    for (float away = 0; away <= Reach; away += away < 6 ? 0.5f : 1.5f) {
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

// Spreads the groups over the floor of a room, the largest first, so that people can still walk to all of them. If
// there is too little room, the things of a group move closer to each other.
bool ActivityFloor::ScatterInRoom() {
  if (!FreeFloor::UnderRoof(start_.place)) return false;
  RoomFloor room(start_.place);
  start_.heading = std::round(start_.heading / 90) * 90;  // along the walls there is most room
  const SpawnManager* entrance = SpawnManager::Instance.Get();
  if (entrance && entrances_.empty()) room.Put({entrance->spawnPosition.position, {PersonWide, PersonWide}, 0, true});
  if (!doors_.empty()) room.Put({doors_[0], {FromDoor, FromDoor}, 0, true});
  for (const Vector3 area : areas_) room.Put({area, {AreaWide, AreaWide}, 0, true});
  for (const float share : {Half, 0.35f}) {
    share_ = share;
    if (Scatter(room)) return true;
  }
  return false;
}

bool ActivityFloor::Scatter(RoomFloor room) {
  Groups groups = Planned();
  std::vector<Group*> order;
  for (Group& group : groups.all) order.push_back(&group);
  std::ranges::stable_sort(order, std::greater(), [](const Group* group) {
    float floor = 0;
    for (const Spot* spot : group->spots) floor += spot->room.x * spot->room.y;
    return floor;
  });
  std::vector<Vector3> fronts;  // and where people come in: nobody is shut in
  for (const CreatorEdit::Spot& entrance : entrances_) {
    if (room.Reaches({&entrance.place, 1})) fronts.push_back(entrance.place);
  }
  for (Group* group : order) {
    if (!PutInRoom(*group, room, fronts)) return false;
  }
  groups_ = std::move(groups);
  return true;
}

// Near to where it was planned, turned as little as possible, and rather neither right before its maker's camera nor
// in line with an earlier sign.
bool ActivityFloor::PutInRoom(Group& group, RoomFloor& room, std::vector<Vector3>& fronts) const {
  constexpr float Between = 0.4f, Before = 0.6f, TurnCosts = 1.5f, BeforeEye = 3.2f, EyeCosts = 6,
                  SignCosts = 4;  // metres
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
  std::vector<Way> ways;
  for (const Vector3 place : room.Places()) {
    const float away = std::hypot(place.x - group.place.x, place.z - group.place.z);
    for (const float turn : {0.0f, 90.0f, -90.0f, 180.0f}) {
      const bool hides = camera && std::ranges::any_of(group.spots, [&](const Spot* spot) {
                           return hidesRoom(spot, place, start_.heading + turn);
                         });
      const bool isBehind = std::ranges::any_of(
          group.spots, [&](const Spot* spot) { return isBehindSign(spot, place, start_.heading + turn); });
      ways.push_back(
          {place, turn, away + TurnCosts * std::abs(turn) / 90 + (hides ? EyeCosts : 0) + (isBehind ? SignCosts : 0)});
    }
  }
  std::ranges::stable_sort(ways, {}, &Way::cost);
  for (const Way& way : ways) {
    if (IsBesideOtherDoor(way.place)) continue;
    const float heading = start_.heading + way.turn;
    std::vector<RoomFloor::Area> areas;
    std::vector<Vector3> before;  // where people stand to see or use what is there
    const bool isFree = std::ranges::all_of(group.spots, [&](const Spot* spot) {
      if (spot->room == Vector2{}) return true;
      const Vector3 middle = middleOf(*spot, way.place, heading);
      if (spot->by == Vector2{} && IsBesideOtherDoor(middle)) return false;
      const float deep = (spot->turn == 0 ? spot->room.y : spot->room.x) / 2;
      const Vector3 front = Quaternion::Around(Up, heading + 180 + spot->turn) * Forward * (deep + Before);
      areas.push_back({middle, spot->room, heading, spot->keepsApart});
      if (!isOne || before.empty()) before.push_back(spot->keepsApart ? middle : middle + front);
      return room.IsFree(areas.back(), Between);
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
