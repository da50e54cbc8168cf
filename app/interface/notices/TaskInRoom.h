#pragma once
#include <vector>

#include "base/Event.h"
#include "base/Math.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// Where one sees what the current task is about. Its own card stands beside that, or folds.
class TaskInRoom {
 public:
  static const std::vector<Rect>& Now();  // in pixels; looked up a few times a second
  static bool IsHiddenBy(const Rect& area);
  static inline PerRun<Event<std::vector<Rect>&>> Asked;
};

}  // namespace Quelt::UI
