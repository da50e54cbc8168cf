#pragma once
#include "base/AnyOf.h"
#include "base/Event.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// What play leaves in a room and with its people ends when they begin anew. `KeptValues` says which values these are.
struct PlayValues {
  // The scene keeps what its lab holds for the next group: values that last with the scene stay in a new session.
  static inline PerRun<AnyOf<>> SceneKeeps;
  // One person begins anew while the room goes on. First the deciding device hears it, and removes what the room keeps
  // for them alone. Then their own does: it gives back what the others would miss, and forgets what it has stored.
  static inline PerRun<Event<const RoomPlayer&>> RoomForgets;
  static inline PerRun<Event<>> PersonForgets;
};

}  // namespace Quelt::Creator
