#include "app/people/players/MyFeet.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/physics/Mover.h"

std::optional<Vector3> MyFeet() {
  if (const HeadsetOrigin* rig = HeadsetOrigin::Current.Get(); rig && rig->head) {
    const Vector3 head = rig->head->node().position();
    return Vector3{head.x, rig->node().position().y, head.z};
  }
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me) return std::nullopt;
  const Mover* body = me->node().Get<Mover>();
  if (!body || !body->ActiveAndEnabled()) return me->node().position();
  const Bounds bounds = body->bounds();
  return Vector3{bounds.center().x, bounds.min.y, bounds.center().z};
}
