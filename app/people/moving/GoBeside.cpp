/*
 * Moves the player to a free spot near someone, facing them, and announces it as a teleport.
 * PlaceBeside picks the spot; without one, the player lands on the person's own position. If the
 * player is missing or frozen, nothing moves and the answer is false.
 */
#include "app/people/moving/GoBeside.h"

#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltMaterialize.h"
#include "engine/physics/Physics.h"

namespace {

// On the ground on which they stand, and with nothing in between.
std::optional<Vector3> PlaceBeside(const Node& person) {
  constexpr float Middle = 1, Room = 0.35f, Step = 0.6f, Near = 1.8f;  // metres
  const Vector3 from = person.position() + Up * Middle;
  // Behind first, then the sides, then obliquely ahead, each at 1.8 m and then at 0.9 m.
  for (const float degrees : {160, -160, 90, -90, 40, -40}) {
    for (const float far : {Near, Near / 2}) {
      const Vector3 way = person.rotation() * Quaternion::Around(Up, degrees) * Forward;
      Physics::Hit hit;
      if (Physics::Cast({from, way}, hit, far + Room, {.triggers = Physics::Filter::Pass})) continue;
      const Vector3 to = from + way * far;
      // Reaches 1.6 m down, so ground more than 0.6 m below the person's position is refused.
      if (Physics::Cast({to, -Up}, hit, Middle + Step, {.triggers = Physics::Filter::Pass})) return hit.point;
    }
  }
  return {};
}

}  // namespace

bool GoBeside(const Node& person) {
  const PlayerMovement* me = PlayerMovement::Instance();
  PlayerNetworkSetup* mine = PlayerNetworkSetup::Instance.Get();
  if (!me || !mine || mine->isFrozen) return false;
  const Vector3 from = me->node().position(), to = PlaceBeside(person).value_or(person.position());
  const Vector3 way = person.position() - to;
  const bool apart = way.LengthSquared() > 0.01f;
  // Within 10 cm there is no useful direction to face, so the player's own yaw stays.
  PlayerMovement::Stand(to, apart ? std::atan2(way.x, way.z) / ToRadians : me->node().rotation().ToEuler().y);
  QueltMaterialize::AnnounceTeleport(mine, from, to);
  return true;
}
