#pragma once
#include "engine/scene/Node.h"

// The buttons that zoom the page and fit it into the view.
struct ZoomPanel {
  static void Build(Node& workspace);
};
