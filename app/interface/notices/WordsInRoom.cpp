#include "app/interface/notices/WordsInRoom.h"

#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {

struct Seen {
  double nextLook = 0;
  std::vector<Rect> areas;
};
PerRun<Seen> seen;

}  // namespace

const std::vector<Rect>& WordsInRoom::Now() {
  constexpr double Every = 0.2;  // seconds
  if (const double now = Clock::RealTime(); now >= seen->nextLook) {
    seen->nextLook = now + Every;
    seen->areas.clear();
    (*Asked)(seen->areas);
  }
  return seen->areas;
}

bool WordsInRoom::LieUnder(const Rect& area) {
  return std::ranges::any_of(Now(), [&](const Rect& words) { return Overlap(words, area); });
}

}  // namespace Quelt::UI
