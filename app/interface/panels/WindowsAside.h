#pragma once
#include <vector>

#include "base/Object.h"

namespace Quelt::Creator {

class CreatorModalGuard;

// Puts away the windows that are open, as long as it lives: a film has the screen for itself. Afterwards they are there
// again with all that was typed, unless they were closed meanwhile.
class WindowsAside final {
 public:
  WindowsAside();
  ~WindowsAside();
  WindowsAside(const WindowsAside&) = delete;
  WindowsAside& operator=(const WindowsAside&) = delete;

 private:
  std::vector<Ref<CreatorModalGuard>> away_;
};

}  // namespace Quelt::Creator
