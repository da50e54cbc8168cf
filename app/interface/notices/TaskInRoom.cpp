#include "app/interface/notices/TaskInRoom.h"

#include <algorithm>

#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
struct TaskSeen {
  double nextLook = 0;
  std::vector<Rect> areas;
};
PerRun<TaskSeen> taskSeen;
}  // namespace

const std::vector<Rect>& TaskInRoom::Now() {
  constexpr double Every = 0.2;  // seconds
  if (const double now = Clock::RealTime(); now >= taskSeen->nextLook) {
    taskSeen->nextLook = now + Every;
    taskSeen->areas.clear();
    (*Asked)(taskSeen->areas);
  }
  return taskSeen->areas;
}

// One still knows a thing of which only an edge is hidden.
bool TaskInRoom::IsHiddenBy(const Rect& area) {
  constexpr float Missed = 0.12f;  // of it
  return std::ranges::any_of(Now(), [&](const Rect& one) {
    const Rect common = Common(one, area);
    return common.width * common.height > Missed * one.width * one.height;
  });
}

}  // namespace Quelt::UI
