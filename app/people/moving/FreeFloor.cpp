/*
 * Tests places with rays and a capsule, for which people are no obstacles. At checks a single
 * place, Near tries it on ever wider rings, and IsShutIn walks a grid with OpenBetween and
 * Passage. Sight lines run at chest height against Walls, whereas the floor and what stands on it
 * are tested against Things, furniture included.
 */
#include "app/people/moving/FreeFloor.h"

#include <array>
#include <set>

#include "app/people/moving/Passage.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

namespace {

constexpr float Wide = 0.28f, Tall = 1.5f, Knee = 0.4f, Chest = 1.1f;  // metres
constexpr float HighestStep = 0.7f, Deepest = 1.2f, Apart = 0.5f;      // metres
constexpr Physics::Filter Walls{.layers = Physics::Filter::Usual, .triggers = Physics::Filter::Pass},
    Things{.triggers = Physics::Filter::Pass};  // also what one looks over: tables, chairs, plants

bool IsPerson(const Collider& one) { return one.node().Above<PlayerNetworkSetup>(); }

std::optional<Physics::Hit> Meets(Vector3 from, Vector3 way, float length, const Physics::Filter& filter = Walls) {
  std::array<Physics::Hit, 32> hits;
  const size_t count = Physics::CastAll({from, way}, hits, length, filter);
  std::optional<Physics::Hit> nearest;
  // Hits are compared by distance rather than taken in order, and people are skipped, so someone
  // in front doesn't hide the wall behind.
  for (const Physics::Hit& hit : std::span(hits).first(count)) {
    if ((!nearest || hit.distance < nearest->distance) && !IsPerson(*hit.collider)) nearest = hit;
  }
  return nearest;
}

}  // namespace

std::optional<Vector3> FreeFloor::At(Vector3 feet) {
  // From 0.7 m above the feet down to 1.2 m below them. A normal.y under 0.7 is a slope steeper
  // than about 45 degrees.
  const auto floor = Meets(feet + Up * HighestStep, -Up, HighestStep + Deepest, Things);
  if (!floor || floor->normal.y < 0.7f) return std::nullopt;
  std::array<Collider*, 16> touched;
  // The lower point is 0.68 m above the floor, which keeps the floor itself out of the test.
  const size_t count =
      Physics::TouchCapsule(floor->point + Up * (Knee + Wide), floor->point + Up * Tall, Wide, touched, Things);
  for (Collider* one : std::span(touched).first(count)) {
    if (!IsPerson(*one)) return std::nullopt;
  }
  return floor->point;
}

bool FreeFloor::OpenBetween(Vector3 feet, Vector3 other) {
  const Vector3 way = other - feet;
  return way.Length() < 0.01f || !Meets(feet + Up * Chest, way.Unit(), way.Length());
}

bool FreeFloor::UnderRoof(Vector3 feet) {
  constexpr float Highest = 12;
  return Meets(feet + Up * Tall, Up, Highest).has_value();
}

std::optional<Vector3> FreeFloor::Near(Vector3 feet, const Allowed& allowed, float reach) {
  constexpr int Ways = 16;
  std::optional<Vector3> behindWall;
  for (float away = 0; away <= reach; away += Apart) {
    for (int i = 0; i < (away > 0 ? Ways : 1); ++i) {
      const Vector3 way = Quaternion::Around(Up, 360.0f * static_cast<float>(i) / Ways) * Forward;
      const Vector3 place = feet + way * away;
      if (allowed && !allowed(place)) continue;
      const auto floor = At(place);
      // Asked again, as the floor found may be higher or lower than the place tried.
      if (!floor || (allowed && !allowed(*floor))) continue;
      if (away == 0 || !Meets(feet + Up * Chest, way, away)) return floor;
      // The first one is kept, from the innermost ring, but returned only when no ring has an open
      // place.
      if (!behindWall) behindWall = floor;
    }
  }
  return behindWall;
}

bool FreeFloor::IsShutIn(Vector3 feet, Vector3 other) {
  constexpr int Far = 16;       // steps: nobody is shut in who gets that far
  constexpr float Step = 0.5f;  // metres
  constexpr float InReach = 1;
  const auto mayGo = [](Vector3 from, Vector3 to) { return OpenBetween(from, to) && Passage::MayGo(from, to); };
  if (mayGo(feet, other)) return false;
  bool isBarred = false;
  std::set<std::pair<int, int>> seen{{0, 0}};
  std::vector<std::pair<int, int>> open{{0, 0}};
  while (!open.empty()) {
    const auto [x, z] = open.back();
    open.pop_back();
    const Vector3 here = feet + Vector3{static_cast<float>(x), 0, static_cast<float>(z)} * Step;
    // More than 16 steps of 0.5 m along either axis, so over 8 m, counts as out. This also bounds
    // the search.
    if (std::max(std::abs(x), std::abs(z)) > Far || (Distance(here, other) < InReach && mayGo(here, other)))
      return false;
    for (const auto& [right, ahead] : {std::pair(1, 0), {-1, 0}, {0, 1}, {0, -1}}) {
      const Vector3 next = here + Vector3{static_cast<float>(right), 0, static_cast<float>(ahead)} * Step;
      isBarred |= !Passage::MayGo(here, next);
      if (mayGo(here, next) && seen.insert({x + right, z + ahead}).second) open.emplace_back(x + right, z + ahead);
    }
  }
  // No cell is left to try. Walls alone don't count as shutting in: Passage must have refused a
  // step somewhere.
  return isBarred;
}
