#pragma once
#include "base/data/Record.h"

namespace Quelt::Creator {

// How people may look at a thing closely. Words that are none of those named here count as the first one.
struct InspectBlock {
  static constexpr const char *Free = "free", *Around = "around", *Front = "front";
  static constexpr const char *Prompt = "prompt", *Press = "press", *Fit = "fit", *Real = "real";
  std::string turn = Free;    // to all sides, around at one height, or only before its front
  bool zoom = true;           // closer, and aside
  std::string open = Prompt;  // or by a click on the thing
  std::string hand = Fit;     // in a headset: as large as fits a hand, or as it is
  FIELDS(turn, zoom, open, hand)
};

}  // namespace Quelt::Creator
