#pragma once
#include "base/Event.h"
#include "base/PerRun.h"

// Who came into the room and who left it, as scripts hear of it: each person once, though their line drops. Told where
// the room's scripts run, with the person's number, by whoever keeps them in step.
struct RoomPlayerEvents {
  static inline PerRun<Event<int32_t>> Arrived, Left;
};
