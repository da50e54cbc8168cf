/*
 * Finds the ground point from the bounds of the person's Mover, or takes the node's own position
 * in a headset and while the Mover is missing or inactive.
 */
#include "app/people/players/MyFeet.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/physics/Mover.h"

std::optional<Vector3> MyFeet() {
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me) return std::nullopt;
  if (HeadsetOrigin::Current) return me->node().position();  // below the head, but never beyond a wall
  const Mover* body = me->node().Get<Mover>();
  if (!body || !body->ActiveAndEnabled()) return me->node().position();
  const Bounds bounds = body->bounds();
  return Vector3{bounds.center().x, bounds.min.y, bounds.center().z};
}
