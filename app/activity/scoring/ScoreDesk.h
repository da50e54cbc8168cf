#pragma once
#include "base/Event.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// Changes scores, skills and badges. Works on the device that decides, from the room's values alone: whoever decides
// next goes on from them.
class ScoreDesk {
 public:
  // The number of the room's start, and that of the start to which a person's points belong: see NewSession.
  static constexpr const char *StartKey = "anew", *ScoresStartKey = "scn";
  // Whose line was down as the session ended still has its values, and loses with them what scripts give now.
  static bool HasBegun(const RoomPlayer* player);
  static inline PerRun<Event<>> SessionEnded;  // on the device that has told the service so
  static void Boot();
};

}  // namespace Quelt::Creator
