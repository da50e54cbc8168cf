#pragma once
#include "engine/scene/Node.h"

// On a canvas in the world: as long as it is enabled, nothing that stands before it hides it.
class OverWorld final : public Component {
 public:
  static void Set(Node& canvas, bool over) { canvas.Need<OverWorld>().SetEnabled(over); }
};
