#include "app/making/templates/RoomFloor.h"

#include <algorithm>

#include "app/people/moving/FreeFloor.h"

namespace Quelt::Creator {

template <class F>
void RoomFloor::ForEachNextTo(int patch, F take) {
  const int x = patch % Side - Half, z = patch / Side - Half;
  if (x > -Half) take(At(x - 1, z));
  if (x < Half) take(At(x + 1, z));
  if (z > -Half) take(At(x, z - 1));
  if (z < Half) take(At(x, z + 1));
}

// Goes on from patch to patch. Whoever stands inside stays inside: an open door leads to another place.
RoomFloor::RoomFloor(Vector3 feet) : feet_(feet) {
  constexpr float OneFloor = 0.2f;  // up or down: no stairs
  const bool isInside = FreeFloor::UnderRoof(feet);
  std::vector<bool> seen(patches_.size());
  std::vector<int> open{At(0, 0)};
  seen[static_cast<size_t>(open.front())] = true;
  while (!open.empty()) {
    const int patch = open.back();
    open.pop_back();
    const Vector3 place =
        feet + Vector3{static_cast<float>(patch % Side - Half), 0, static_cast<float>(patch / Side - Half)} * Patch;
    const auto floor = FreeFloor::At(place);
    const bool isFloor = floor && std::abs(floor->y - feet.y) < OneFloor && (!isInside || FreeFloor::UnderRoof(*floor));
    if (!isFloor && patch != At(0, 0)) continue;
    if (isFloor) patches_[static_cast<size_t>(patch)] = {.isFloor = true, .height = floor->y};
    ForEachNextTo(patch, [&](int next) {
      if (seen[static_cast<size_t>(next)]) return;
      seen[static_cast<size_t>(next)] = true;
      open.push_back(next);
    });
  }
}

int RoomFloor::Under(Vector3 place) const {
  const int x = static_cast<int>(std::lround((place.x - feet_.x) / Patch)),
            z = static_cast<int>(std::lround((place.z - feet_.z) / Patch));
  return std::abs(x) > Half || std::abs(z) > Half ? -1 : At(x, z);
}

std::vector<Vector3> RoomFloor::Places() const {
  std::vector<Vector3> places;
  for (int z = -Half; z <= Half; ++z) {
    for (int x = -Half; x <= Half; ++x) {
      const State& state = patches_[static_cast<size_t>(At(x, z))];
      if (!state.isFloor || state.isTaken) continue;
      const Vector3 flat = feet_ + Vector3{static_cast<float>(x), 0, static_cast<float>(z)} * Patch;
      places.push_back({flat.x, state.height, flat.z});
    }
  }
  return places;
}

template <class F>
bool RoomFloor::All(const Area& area, float around, F holds) const {
  const Quaternion turn = Quaternion::Around(Up, area.heading);
  const Vector2 size = area.size + Vector2{around, around} * 2;
  const int across = static_cast<int>(std::ceil(size.x / Patch)), deep = static_cast<int>(std::ceil(size.y / Patch));
  for (int x = 0; x <= across; ++x) {
    for (int z = 0; z <= deep; ++z) {
      const Vector3 from{size.x * (static_cast<float>(x) / static_cast<float>(std::max(across, 1)) - 0.5f), 0,
                         size.y * (static_cast<float>(z) / static_cast<float>(std::max(deep, 1)) - 0.5f)};
      if (!holds(Under(area.middle + turn * from))) return false;
    }
  }
  return true;
}

bool RoomFloor::IsFree(const Area& area, float around) const {
  const auto isFloor = [this](int patch) { return patch >= 0 && patches_[static_cast<size_t>(patch)].isFloor; };
  const auto isLeft = [this](int patch) { return patch < 0 || !patches_[static_cast<size_t>(patch)].isTaken; };
  return All(area, 0, isFloor) && All(area, around, isLeft);
}

void RoomFloor::Put(const Area& area) {
  constexpr float Shoulder = 0.2f;  // of people who pass
  const auto mark = [this](bool State::* what) {
    return [this, what](int patch) {
      if (patch >= 0) patches_[static_cast<size_t>(patch)].*what = true;
      return true;
    };
  };
  All(area, 0, mark(&State::isTaken));
  if (!area.isWalkable) All(area, Shoulder, mark(&State::isBarred));
}

bool RoomFloor::IsOpen(Vector3 place) const {
  const int patch = Under(place);
  return patch >= 0 && patches_[static_cast<size_t>(patch)].isFloor && !patches_[static_cast<size_t>(patch)].isBarred;
}

bool RoomFloor::Reaches(std::span<const Vector3> places) const {
  std::vector<bool> reached(patches_.size());
  std::vector<int> open{At(0, 0)};
  reached[static_cast<size_t>(open.front())] = true;
  while (!open.empty()) {
    const int patch = open.back();
    open.pop_back();
    ForEachNextTo(patch, [&](int next) {
      const State& state = patches_[static_cast<size_t>(next)];
      if (reached[static_cast<size_t>(next)] || !state.isFloor || state.isBarred) return;
      reached[static_cast<size_t>(next)] = true;
      open.push_back(next);
    });
  }
  return std::ranges::all_of(places, [&](Vector3 place) {
    const int patch = Under(place);
    return patch >= 0 && reached[static_cast<size_t>(patch)];
  });
}

}  // namespace Quelt::Creator
