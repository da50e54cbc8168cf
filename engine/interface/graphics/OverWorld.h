#pragma once
#include "engine/scene/Node.h"

// On a canvas in the world: as long as it is enabled, nothing that stands before it hides it.
class OverWorld final : public Component {
 public:
  float within = 0;  // metres: what stands further before it hides it all the same; 0: nothing does
  static void Set(Node& canvas, bool over) { canvas.Need<OverWorld>().SetEnabled(over); }
};
