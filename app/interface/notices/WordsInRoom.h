#pragma once
#include <vector>

#include "base/Event.h"
#include "base/Math.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// Where on the screen one can read something that stands in the room: a board, a sheet, a sign. Names, the task,
// the map of phones and notices that come and go keep off it. What can be read is `Readable`.
class WordsInRoom {
 public:
  static const std::vector<Rect>& Now();   // in pixels; looked up a few times a second
  static bool LieUnder(const Rect& area);  // in pixels, too
  // Whether one would miss a part of them for a card. A small sign may lie below it: there are many.
  static bool AreCutBy(const Rect& area);
  static inline PerRun<Event<std::vector<Rect>&>> Asked;
  // The handles of what somebody changes: notices and the names of things keep off these, too.
  static const std::vector<Rect>& Handles();
  static inline PerRun<Event<std::vector<Rect>&>> HandlesAsked;
};

}  // namespace Quelt::UI
