#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::Creator {

// Words that hang in the room have to be read on the screen. Covered so far that some are lost, they become a subtitle.
class SpeechInView {
 public:
  static constexpr float MostHidden = 1.0f / 8;
  static constexpr float Near = 10;  // metres: words from further away concern others
  // The share of a plate in the room, or of the name on it if that is more, that lies under cards and bars or beyond
  // the screen's edge. What belongs to the conversation doesn't count: the subtitle itself stands there.
  static float Hidden(const Box& plate, const Box& name);
};

}  // namespace Quelt::Creator
