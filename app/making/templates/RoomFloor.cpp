/*
 * Maps the level floor around a pair of feet as a square grid and keeps track of what is put on
 * it. The constructor walks outward from the feet through Walk and records in patches_ where there
 * is floor and how high it is; that part never changes afterwards. Put then adds marks to the same
 * patches, which Places, IsFree, IsOpen and Reaches read. Put does not ask IsFree itself, so a
 * caller that wants no overlap has to ask first. Nothing takes a mark away again.
 */
#include "app/making/templates/RoomFloor.h"

#include <algorithm>

#include "app/people/moving/FreeFloor.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/looks/SceneLookPresets.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

namespace Quelt::Creator {

// Takes what FreeFloor finds and looks at what lies there, with a short cast from 0.1 m above that
// point to 0.1 m below it. Where the cast hits nothing, or something that is no surfaced element,
// the floor stands as found; only a surface whose look moves turns it into none.
std::optional<Vector3> RoomFloor::FloorAt(Vector3 feet) {
  constexpr float Near = 0.1f;  // metres
  constexpr Physics::Filter Things{.triggers = Physics::Filter::Pass};
  const std::optional<Vector3> floor = FreeFloor::At(feet);
  Physics::Hit ground;
  if (!floor || !Physics::Cast({*floor + Up * Near, -Up}, ground, 2 * Near, Things)) return floor;
  const auto* element = ground.collider->node().Above<RuntimeMadeObject>();
  const bool isWater =
      element && element->Props().surfaced && SceneLookPresets::Ground(element->Props().surface).Moves();
  return isWater ? std::nullopt : floor;
}

// Flood fill over the grid, with a stack of patches still to visit. A patch is marked as tried
// when it is pushed, so `mayStandOn` is asked at most once for each; the constructor relies on
// this, as it records floor from inside that call. Steps go to the four sides and never
// diagonally, so two patches that touch only at a corner do not connect.
template <class F>
std::vector<bool> RoomFloor::Walk(F mayStandOn) {
  constexpr int Start = At(0, 0);
  std::vector<bool> tried(static_cast<size_t>(Side) * Side), reached(tried.size());
  std::vector<int> open;
  const auto go = [&](int x, int z) {
    // The range is checked before the index is made: an x of 49 would otherwise land in the next
    // row of the grid.
    if (std::max(std::abs(x), std::abs(z)) > Half || tried[static_cast<size_t>(At(x, z))]) return;
    tried[static_cast<size_t>(At(x, z))] = true;
    open.push_back(At(x, z));
  };
  go(0, 0);
  while (!open.empty()) {
    const int patch = open.back(), x = patch % Side - Half, z = patch / Side - Half;
    open.pop_back();
    // The start counts as reached even where it may not be stood on, so somebody who stands on a
    // barred patch can still walk off it. The test is called first, since it may have work to do
    // there too.
    if (!mayStandOn(patch) && patch != Start) continue;
    reached[static_cast<size_t>(patch)] = true;
    for (const int way : {-1, 1}) {
      go(x + way, z);
      go(x, z + way);
    }
  }
  return reached;
}

// Finds the floor that can be reached on foot. From inside a building it usually ends at the doors.
RoomFloor::RoomFloor(Vector3 feet, Ends ends) : feet_(feet) {
  constexpr float OneFloor = 0.2f;  // up or down: no stairs
  // The roof only limits the walk if there is one over the feet at the start; from outdoors, or
  // with Nowhere, it may go on under roofs and out again.
  const bool isInside = ends == AtDoors && FreeFloor::UnderRoof(feet);
  Walk([&](int patch) {
    const auto floor = FloorAt(MiddleOf(patch));
    // Height is compared with the feet, not with the patch before, so a gentle slope ends too once
    // it has risen 0.2 m in all.
    const bool isFloor = floor && std::abs(floor->y - feet.y) < OneFloor && (!isInside || FreeFloor::UnderRoof(*floor));
    if (isFloor) patches_[static_cast<size_t>(patch)] = {.isFloor = true, .height = floor->y};
    return isFloor;
  });
}

// Undoes At: patch 4705 gives x = 1 and z = 0, which is 0.25 m to the side of the feet. The height
// is that of the feet; Places puts in the measured one.
Vector3 RoomFloor::MiddleOf(int patch) const {
  return feet_ + Vector3{static_cast<float>(patch % Side - Half), 0, static_cast<float>(patch / Side - Half)} * Patch;
}

// Rounds to the nearest middle: 0.3 m aside is 1.2 patches and so patch 1, while 12.2 m is 48.8,
// rounds to 49 and lies outside.
int RoomFloor::Under(Vector3 place) const {
  const int x = static_cast<int>(std::lround((place.x - feet_.x) / Patch)),
            z = static_cast<int>(std::lround((place.z - feet_.z) / Patch));
  return std::abs(x) > Half || std::abs(z) > Half ? -1 : At(x, z);
}

// Barred patches are still among these, as only floor that is missing or taken is left out.
std::vector<Vector3> RoomFloor::Places() const {
  std::vector<Vector3> places;
  for (int patch = 0; patch < Side * Side; ++patch) {
    const State& state = patches_[static_cast<size_t>(patch)];
    if (!state.isFloor || state.isTaken) continue;
    places.push_back(MiddleOf(patch));
    places.back().y = state.height;
  }
  return places;
}

template <class F>
bool RoomFloor::All(const Area& area, float around, F holds) const {
  const Quaternion turn = Quaternion::Around(Up, area.heading);
  const Vector3 right = turn * Right, ahead = turn * Forward;
  const Vector2 size = area.size + Vector2{around, around} * 2;
  const int across = static_cast<int>(std::ceil(size.x / Patch)), deep = static_cast<int>(std::ceil(size.y / Patch));
  for (int x = 0; x <= across; ++x) {
    for (int z = 0; z <= deep; ++z) {
      // The divisor is at least 1, so an area without width is tested along its middle line
      // instead of dividing by zero.
      const float aside = size.x * (static_cast<float>(x) / static_cast<float>(std::max(across, 1)) - 0.5f),
                  on = size.y * (static_cast<float>(z) / static_cast<float>(std::max(deep, 1)) - 0.5f);
      if (!holds(Under(area.middle + right * aside + ahead * on))) return false;
    }
  }
  return true;
}

// The area itself must be floor throughout, but the margin only has to be clear of things: it may
// run into a wall or off the grid.
bool RoomFloor::IsFree(const Area& area, float around) const {
  const auto isFloor = [this](int patch) { return patch >= 0 && patches_[static_cast<size_t>(patch)].isFloor; };
  const auto isLeft = [this](int patch) { return patch < 0 || !patches_[static_cast<size_t>(patch)].isTaken; };
  return All(area, 0, isFloor) && All(area, around, isLeft);
}

void RoomFloor::Put(const Area& area) {
  constexpr float Shoulder = 0.2f;  // of people who pass
  const auto mark = [this](bool State::* what) {
    // Answers true even outside the grid, since a false would end All and leave the rest unmarked.
    return [this, what](int patch) {
      if (patch >= 0) patches_[static_cast<size_t>(patch)].*what = true;
      return true;
    };
  };
  // Taken keeps other things away, barred keeps people away. Something walkable is only taken, so
  // Reaches still leads across it.
  All(area, 0, mark(&State::isTaken));
  if (!area.isWalkable) All(area, Shoulder, mark(&State::isBarred));
}

bool RoomFloor::IsOpen(Vector3 place) const {
  const int patch = Under(place);
  return patch >= 0 && patches_[static_cast<size_t>(patch)].isFloor && !patches_[static_cast<size_t>(patch)].isBarred;
}

// Walks anew from the feet on each call, so it sees all that has been put so far. With no places
// the answer is true.
bool RoomFloor::Reaches(std::span<const Vector3> places) const {
  const std::vector<bool> reached = Walk([&](int patch) {
    const State& state = patches_[static_cast<size_t>(patch)];
    return state.isFloor && !state.isBarred;
  });
  return std::ranges::all_of(places, [&](Vector3 place) {
    const int patch = Under(place);
    return patch >= 0 && reached[static_cast<size_t>(patch)];
  });
}

}  // namespace Quelt::Creator
