/*
 * Says when bars make room for work: at once while an enabled tool is listed, or after a drag has
 * lasted a moment.
 */
#include "app/interface/notices/RoomForWork.h"

#include <vector>

#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
constexpr double ShortDrag = 0.25;  // seconds, for which nothing comes and goes

PerRun<std::vector<const RoomForWork*>> tools;
PerRun<double> dragsSince{-1.0};
}  // namespace

bool RoomForWork::HasTool() { return !tools->empty(); }

bool RoomForWork::IsWanted() {
  const double now = Clock::RealTime();
  double& since = dragsSince;
  // The drag counts from the first call that sees it: seen at 10.0, it is wanted from 10.25.
  if (!(*Drags)())
    since = -1;
  else if (since < 0)
    since = now;
  return HasTool() || (since >= 0 && now - since >= ShortDrag);
}

void RoomForWork::OnEnable() { tools->push_back(this); }
void RoomForWork::OnDisable() { std::erase(tools.Get(), this); }

}  // namespace Quelt::UI
