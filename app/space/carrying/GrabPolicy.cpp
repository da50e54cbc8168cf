/*
 * Decides whether a thing may be taken; the order of the checks settles which reason is given.
 */
#include "app/space/carrying/GrabPolicy.h"

namespace Quelt::XR {

GrabPolicy::Verdict GrabPolicy::Decide(const Thing& thing, float distance, bool inSight) {
  if (!thing.grabbable) return Verdict::NotGrabbable;
  if (thing.heldByOther) return Verdict::HeldByOther;
  if (thing.locked) return Verdict::Locked;
  // Within this radius, neither sight nor distanceGrabbable matters.
  if (distance <= thing.grabRadius) return Verdict::Allowed;
  if (!thing.distanceGrabbable) return Verdict::NoDistanceGrab;
  if (distance > thing.reach) return Verdict::TooFar;
  return inSight ? Verdict::Allowed : Verdict::OutOfSight;
}

}  // namespace Quelt::XR
