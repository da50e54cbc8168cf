/*
 * Looks along the line from an eye to a sign, ending `before` metres short of it, and leaves out
 * people and whatever carries this component.
 */
#include "app/people/players/LetsNamesPast.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

bool LetsNamesPast::Between(Vector3 eye, Vector3 sign, float before) {
  const Vector3 way = sign - eye;
  return !Physics::Nearest(
      {eye, way}, way.Length() - before, {Physics::Filter::Usual, Physics::Filter::Pass},
      [](const Collider& one) { return !one.node().Above<PlayerNetworkSetup>() && !one.node().Get<LetsNamesPast>(); });
}
