#pragma once

namespace Quelt::Creator {

// Changes scores, skills and badges. Works on the device that decides, from the room's values alone: whoever decides
// next goes on from them.
class ScoreDesk {
 public:
  static void Boot();
};

}  // namespace Quelt::Creator
