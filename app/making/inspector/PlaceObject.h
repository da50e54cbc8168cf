#pragma once
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

// Puts a thing somewhere for a tool, as one step to undo. It waits a moment for somebody who has the thing in hand;
// where they keep it, a toast says so and nothing moves.
Task<bool> PlaceObject(Ref<RuntimeMadeObject> object, Vector3 position, Quaternion rotation);

}  // namespace Quelt::Creator
