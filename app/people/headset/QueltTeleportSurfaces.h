#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/physics/Physics.h"

class QueltXRRig;

namespace Quelt::XR {

// What people may stand on.
class SurfacePolicy {
 public:
  enum class Owner : int32_t { Scene, PlacedObject, Person, Rig, Interface, Trigger };
  static bool IsSurface(Owner owner, bool allowsTeleporting);
  static bool IsWalkable(Vector3 normal, float steepest);  // degrees
};

}  // namespace Quelt::XR

// Where a headset's teleport may lead. Nothing is gathered: what the ray meets is asked about there and then, so a new
// floor counts at once.
class QueltTeleportSurfaces {
 public:
  static constexpr float MaxSlope = 35;  // degrees
  // Features that place things answer true for those nobody may teleport onto.
  static inline PerRun<AnyOf<const Node&>> Refused;
  // Onto this point, for who stands there now: the floor must bear them, their body must fit, the way must be open.
  static bool MayLand(const QueltXRRig& rig, const Physics::Hit& hit);
};
