/*
 * Sets a lab object down by casting one ray through the middle of its bounds and moving its
 * underside to the highest surface that counts. Without an element, or with no such surface in
 * reach, nothing moves.
 */
#include "app/lab/studio/LabSnap.h"

#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabParts.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Layers.h"

namespace Quelt::Interactables {

void LabSnap::ToSurface(LabObject& lab) {
  constexpr float Above = 0.05f, Reach = 5;  // metres
  RuntimeMadeObject* element = lab.Made();
  if (!element) return;
  Node& thing = lab.node();
  const Quaternion tilted = thing.rotation(), upright = LabParts::Upright(thing);
  // The bounds depend on the rotation, so it is set upright just for measuring and then put back;
  // the real turn comes with the move below.
  thing.SetRotation(upright);  // measured as it will stand
  const Bounds area = LabParts::BoundsOf(thing);
  thing.SetRotation(tilted);
  const Ray down{{area.center().x, area.max.y + Above, area.center().z}, -Up};
  const uint32_t interface = 1u << Layers::Number("UI");
  const Physics::Filter solid{Physics::Filter::Usual & ~interface, Physics::Filter::Pass};
  std::optional<float> floor;
  for (const Physics::Hit& hit : Physics::CastAll(down, Reach, solid)) {
    const Node& met = hit.collider->node();
    if (met.IsBelow(thing) || met.Above<PlayerNetworkSetup>() || hit.point.y > area.max.y) continue;
    // The highest hit wins, whatever order the hits come in. The object's own parts, players and
    // points above its top were skipped.
    floor = std::max(floor.value_or(hit.point.y), hit.point.y);
  }
  if (!floor) return;
  // The origin need not be at the underside. With the origin at 1.2, the underside at 1.0 and a
  // floor at 0.8, the new height is 1.0.
  const Vector3 at = thing.position();
  (*Creator::CreatorEdit::move)(Ref<RuntimeMadeObject>(*element), {at.x, *floor + at.y - area.min.y, at.z}, upright)
      .Forget();
}

}  // namespace Quelt::Interactables
