#include "app/making/templates/ActivityFloor.h"

#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/FreeFloor.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

namespace {

constexpr float Patch = 0.25f, Step = 0.4f;  // metres
constexpr float BetweenAreas = 6, FromDoor = 2;
constexpr float OneFloor = 0.2f;  // up or down: no chair and no low table

}  // namespace

ActivityFloor::ActivityFloor(CreatorEdit::Spot person, std::span<const Spot> spots) : spots_(spots), start_(person) {
  for (const RuntimeMadeObject* area : QueltRecords::All("zone")) areas_.push_back(area->node().position());
  std::optional<Vector3> door;
  if (const SpawnManager* entrance = SpawnManager::Instance.Get()) door = entrance->spawnPosition.position;
  for (const auto find : {&ActivityFloor::FitsHere, &ActivityFloor::Search}) {
    for (const auto& kept : {door, {}}) {  // if there is no other way, people come in among it
      start_ = person;
      aside_ = 0;
      door_ = kept;
      if ((this->*find)()) return;
    }
  }
  start_ = person;
  Squeeze();
}

bool ActivityFloor::FitsHere() {
  for (const float share : {1.0f, 0.5f}) {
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

Vector3 ActivityFloor::Flat(const Spot& spot) const {
  Vector2 seen = spot.at * share_ + spot.by;
  const bool besideArea =
      std::ranges::any_of(spots_, [&](const Spot& other) { return other.keepsApart && other.at == spot.at; });
  if (besideArea) seen.x += aside_;
  return start_.place + Quaternion::Around(Up, start_.heading) * Vector3{seen.x, 0, seen.y};
}

Vector3 ActivityFloor::PlaceOf(const Spot& spot) const {
  Vector3 place = Flat(spot);
  const auto moved = moved_.find({static_cast<int>(spot.at.x * 100), static_cast<int>(spot.at.y * 100)});
  if (moved != moved_.end()) place = place + moved->second;
  place.y = FloorAt(place).value_or(start_.place.y);
  return place;
}

std::optional<float> ActivityFloor::FloorAt(Vector3 place) const {
  const Key cell{static_cast<int>(std::floor(place.x / Patch)), static_cast<int>(std::floor(place.z / Patch))};
  const auto [known, fresh] = floor_.try_emplace(cell);
  if (fresh) {
    const auto floor = FreeFloor::At({place.x, start_.place.y, place.z});
    if (floor) known->second = floor->y;
  }
  return known->second;
}

// ---- whether all of it has room

bool ActivityFloor::Fits() const {
  const Quaternion turn = Quaternion::Around(Up, start_.heading);
  const auto stands = [&](Vector3 place) {
    const auto floor = FloorAt(place);
    return floor && std::abs(*floor - start_.place.y) < OneFloor;
  };
  for (const Spot& spot : spots_) {
    if (spot.room == Vector2{}) continue;
    const Vector3 place = Flat(spot);
    if (!stands(place)) return false;
    if (door_ && Distance({door_->x, place.y, door_->z}, place) < FromDoor) return false;
    if (spot.keepsApart && std::ranges::any_of(areas_, [&](Vector3 area) {
          return Distance({area.x, place.y, area.z}, place) < BetweenAreas;
        }))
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
  return std::ranges::all_of(spots_, [&](const Spot& spot) {
    return spot.room == Vector2{} || FreeFloor::OpenBetween(start_.place, Flat(spot));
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
        start_.place.y = *floor;
        for (int i = 0; i < Turns; ++i) {
          start_.heading = person.heading + 360.0f / Turns * static_cast<float>((i + 1) / 2) * (i % 2 ? -1.0f : 1.0f);
          if (Fits()) return true;
        }
      }
    }
  }
  return false;
}

void ActivityFloor::Squeeze() {
  for (const Spot& spot : spots_) {
    const Vector3 place = Flat({.at = spot.at});
    const auto free =
        FreeFloor::Near(place, [&](Vector3 found) { return std::abs(found.y - start_.place.y) < OneFloor; });
    moved_.try_emplace({static_cast<int>(spot.at.x * 100), static_cast<int>(spot.at.y * 100)},
                       free ? *free - place : Vector3{});
  }
}

}  // namespace Quelt::Creator
