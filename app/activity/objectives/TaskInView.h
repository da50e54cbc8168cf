#pragma once

namespace Quelt::Creator {

// Tells the screen where one sees what the current task is about: the thing it leads to, the signs of its zone, and
// the characters whom it names. Under fingers its card is large, and would stand before them.
class TaskInView {
 public:
  static void Boot();
};

}  // namespace Quelt::Creator
