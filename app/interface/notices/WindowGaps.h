#pragma once
#include <vector>

#include "engine/scene/Node.h"

namespace Quelt::UI {

// Finds where a notice may lie on an open window: it covers neither words nor what can be pressed there. All areas are
// in pixels, from the lower left corner of the screen.
class WindowGaps {
 public:
  explicit WindowGaps(const Node& window);
  // The nearest one at the same height, else beside the title, else anywhere, also beside the window. Where all is
  // full, it is where the notice covers least.
  Rect Find(const Rect& wanted) const;
  bool IsFree(const Rect& area) const;
  const std::vector<Rect>& taken() const { return taken_; }

 private:
  Rect FindAnywhere(const Rect& wanted, float left, float right) const;
  void Add(const Node& node, const Rect& part);
  std::vector<Rect> taken_;
};

}  // namespace Quelt::UI
