#pragma once
#include <vector>

#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"
#include "engine/scene/Node.h"

// Copies what is written on a thing, or shown on a screen of it. These are canvases, which no copied shape has.
struct CanvasCopies {
  // Canvases that lie on a thing, but stand in the scene by themselves. Features add theirs.
  using Tell = Action<const Node&, std::vector<Node*>&>;
  static inline PerRun<Event<const Node&, std::vector<Node*>&>> LyingOn;

  // Into a node that has a `DrawnCopy` of the thing, which was shifted so. They stay as they are now.
  static void Add(const Node& thing, Node& into, Vector3 shifted);
  static bool Draws(Component& part);  // of a canvas
};
