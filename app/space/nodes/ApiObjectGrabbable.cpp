/*
 * Lets an element be carried if its own flag or a Free rule allows it, it has a body, and no Fixed
 * rule forbids it.
 */
#include "app/space/nodes/ApiObjectGrabbable.h"

#include "engine/physics/Body.h"

bool ApiObjectGrabbable::MayCarry() const {
  return (isGrabbable || (*Free)(node())) && node().Get<Body>() && !(*Fixed)(node());
}
