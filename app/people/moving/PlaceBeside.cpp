/*
 * Looks for a free spot around a person, behind them first, then at their sides, then ahead: a
 * level ray must meet nothing, and a ray down must find ground.
 */
#include "app/people/moving/PlaceBeside.h"

#include "engine/physics/Physics.h"

std::optional<Vector3> PlaceBeside(const Node& person) {
  constexpr float Middle = 1, Room = 0.35f, Step = 0.6f, Near = 1.8f;  // metres
  const Vector3 from = person.position() + Up * Middle;
  for (const float degrees : {160, -160, 90, -90, 40, -40}) {
    for (const float far : {Near, Near / 2}) {
      const Vector3 way = person.rotation() * Quaternion::Around(Up, degrees) * Forward;
      Physics::Hit hit;
      // For 1.8 m the way must be free for 2.15 m, which leaves room for a body at its end.
      if (Physics::Cast({from, way}, hit, far + Room, {.triggers = Physics::Filter::Pass})) continue;
      const Vector3 to = from + way * far;
      // From 1 m above the feet it looks 1.6 m down, so ground may lie up to 0.6 m lower.
      if (Physics::Cast({to, -Up}, hit, Middle + Step, {.triggers = Physics::Filter::Pass})) return hit.point;
    }
  }
  return {};
}
