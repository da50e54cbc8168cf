/*
 * Searches a way between two eye positions with A* over floor cells, which are found by ray casts
 * as the search reaches them. Work runs it in slices and keeps the heap, the spots and their index
 * between calls. Begin puts down the first spot, Step tells which neighbours can be stepped on,
 * and Push queues them. It ends in Walk, which thins the spots to a path, or in Fly, which tries
 * the air; both set Done.
 */
#include "app/making/library/preview/LegFinder.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "base/AlongGround.h"
#include "engine/physics/Physics.h"

namespace {

// The standard heap functions bring the greatest element to the front, so the reversed comparison
// puts the lowest estimate there.
constexpr auto Later = [](const std::pair<float, int>& a, const std::pair<float, int>& b) { return a.first > b.first; };

Physics::Filter On(uint32_t layers) { return {.layers = layers, .triggers = Physics::Filter::Pass}; }

bool Meets(Vector3 from, Vector3 to, uint32_t layers) {
  Physics::Hit hit;
  const Vector3 way = to - from;
  return way.LengthSquared() > 0 && Physics::Cast({from, way.Unit()}, hit, way.Length(), On(layers));
}

}  // namespace

void LegFinder::Work(double milliseconds) {
  if (Done) return;
  if (!started_) Begin();
  const auto until = std::chrono::steady_clock::now() + std::chrono::duration<double, std::milli>(milliseconds);
  while (!Done && !heap_.empty()) {
    // Checked before a spot is popped, so the heap stays whole for the next call. The time can be
    // exceeded by the work on one spot.
    if (std::chrono::steady_clock::now() > until) return;
    std::ranges::pop_heap(heap_, Later);
    const int at = heap_.back().second;
    heap_.pop_back();
    Spot& spot = spots_[static_cast<size_t>(at)];
    // A spot that became cheaper was pushed again, with its older entry left in the heap. The
    // first one popped closes it; the others are skipped here.
    if (std::exchange(spot.closed, true)) continue;
    // Copied, because Push can grow spots_ and leave the reference dangling.
    const Vector3 floor = spot.floor;
    const float cost = spot.cost;
    if (FlatDistance(floor, goal_) <= Cell * 1.5f && std::abs(floor.y - goal_.y) <= 0.7f) return Walk(at);
    if (++expanded_ > Most) break;
    for (float x : {-Cell, 0.0f, Cell}) {
      for (float z : {-Cell, 0.0f, Cell}) {
        Vector3 next;
        if ((x != 0 || z != 0) && Step(floor, floor + Vector3{x, 0, z}, next))
          Push(next, at, cost + Distance(floor, next));
      }
    }
  }
  // Reached when the heap is empty or too many spots were looked at. Begin may have flown already,
  // and then Done is set.
  if (!Done) Fly(false);
}

void LegFinder::Begin() {
  started_ = true;
  Vector3 start;
  // The flight around the middle is allowed only if neither end has a floor. With one end on the
  // ground, just the straight flight is tried.
  const bool stands = Ground(from_, start), arrives = Ground(to_, goal_);
  if (stands && arrives)
    Push(start, -1, 0);
  else
    Fly(!stands && !arrives);
}

bool LegFinder::Ground(Vector3 under, Vector3& floor) const {
  Physics::Hit hit;
  if (!Physics::Cast({under, -Up}, hit, 2.3f, On(layers_))) return false;
  floor = hit.point;
  return true;
}

// Not up a wall, not down a ledge, and not with the head through a shelf.
bool LegFinder::Step(Vector3 from, Vector3 towards, Vector3& floor) const {
  Physics::Hit hit;
  // The ray reaches from 0.75 m above the old floor to 0.75 m below it. A normal with y under 0.6
  // means a slope steeper than about 53 degrees.
  if (!Physics::Cast({towards + Up * 0.75f, -Up}, hit, 1.5f, On(layers_)) || hit.normal.y < 0.6f) return false;
  floor = hit.point;
  Collider* touched[1];
  return std::abs(floor.y - from.y) <= 0.55f &&
         !Physics::TouchCapsule(floor + Up * 0.75f, floor + Up * 1.6f, 0.17f, touched, On(layers_)) &&
         !Meets(from + Up * 0.8f, floor + Up * 0.8f, layers_) && !Meets(from + Up * 1.6f, floor + Up * 1.6f, layers_);
}

void LegFinder::Push(Vector3 floor, int parent, float cost) {
  auto cell = [](float metres, float size) { return static_cast<int64_t>(std::nearbyint(metres / size)); };
  // Packs three cell numbers into one key: x from bit 40, z from bit 20, and the height in half
  // metres below, which keeps storeys apart. The offsets keep them from going negative: x = -1 m
  // is cell -4 and is stored as 4092.
  const int64_t key =
      (cell(floor.x, Cell) + 4096) << 40 | (cell(floor.z, Cell) + 4096) << 20 | (cell(floor.y, 0.5f) + 400000);
  const auto [known, fresh] = index_.try_emplace(key, static_cast<int>(spots_.size()));
  if (fresh) {
    spots_.push_back({floor, parent, cost});
  } else {
    Spot& spot = spots_[static_cast<size_t>(known->second)];
    if (spot.closed || spot.cost <= cost) return;
    spot = {floor, parent, cost};
  }
  // The factor 1.05 on the remaining distance draws the search towards the goal, for a way that
  // may be slightly longer than the shortest.
  heap_.emplace_back(cost + 1.05f * Distance(floor, goal_), known->second);
  std::ranges::push_heap(heap_, Later);
}

bool LegFinder::Straight(const std::vector<Vector3>& floors, size_t from, size_t to) const {
  const Vector3 start = floors[from], way = floors[to] - start;
  for (size_t i = from; i <= to; ++i) {
    if (std::abs(floors[i].y - start.y) > 0.12f) return false;
  }
  Physics::Hit hit;
  return std::ranges::none_of(std::array{0.8f, 1.15f, 1.5f}, [&](float height) {
    return Physics::SweepBall(start + Up * height, 0.2f, way, hit, way.Length(), On(layers_));
  });
}

void LegFinder::Walk(int last) {
  std::vector<Vector3> floors{goal_};
  for (int at = last; at >= 0; at = spots_[static_cast<size_t>(at)].parent)
    floors.push_back(spots_[static_cast<size_t>(at)].floor);
  std::ranges::reverse(floors);
  Path = {from_};
  for (size_t at = 0; at + 1 < floors.size();) {
    // Tries the farthest of the next 40 floors first and comes back until one lies in a straight
    // line. The very next floor is taken without that test, so the loop moves on in each round.
    size_t next = std::min(floors.size() - 1, at + 40);
    while (next > at + 1 && !Straight(floors, at, next)) --next;
    at = next;
    if (at + 1 < floors.size()) Path.push_back(floors[at] + Up * EyeHeight);
  }
  Path.push_back(to_);
  Done = Walks = true;
}

void LegFinder::Fly(bool around) {
  Done = true;
  Physics::Hit hit;
  const Vector3 way = to_ - from_;
  if (!Physics::SweepBall(from_, 0.3f, way, hit, way.Length(), On(layers_))) {
    Path = {from_, (from_ + to_) * 0.5f, to_};
    return;
  }
  if (!around) return;
  // Around the middle of the place, at the height of both.
  constexpr int Pieces = 24;
  const Vector3 first = from_ - centre_, last = to_ - centre_;
  const float begin = std::atan2(first.x, first.z) * ToDegrees;
  // Wrapped, a turn from 170 to -170 degrees is 20 and not -340.
  const float turn = WrapDegrees(std::atan2(last.x, last.z) * ToDegrees - begin);
  std::vector<Vector3> arc;
  for (int i = 0; i <= Pieces; ++i) {
    const float share = static_cast<float>(i) / Pieces, angle = (begin + turn * share) * ToRadians;
    const float out = Lerp(std::hypot(first.x, first.z), std::hypot(last.x, last.z), share);
    arc.push_back({centre_.x + std::sin(angle) * out, Lerp(from_.y, to_.y, share), centre_.z + std::cos(angle) * out});
    // One blocked piece gives up the whole arc, and Path stays empty.
    if (i > 0 && Meets(arc[static_cast<size_t>(i) - 1], arc.back(), layers_)) return;
  }
  // Sine and cosine only come near the two ends, so the exact positions are put back.
  arc.front() = from_;
  arc.back() = to_;
  Path = std::move(arc);
}
