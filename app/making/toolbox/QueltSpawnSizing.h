#pragma once
#include <optional>

#include "app/files/downloads/QueltObjectKinds.h"
#include "engine/scene/Node.h"

// How large new things are: files don't say in what measure they were drawn.
class QueltSpawnSizing {
 public:
  static constexpr float Solid = 1, Flat = 1.6f;  // metres along the largest side
  static constexpr float Degenerate = 0.0005f;    // nothing that small can be seen
  static constexpr float KeepSize = -1;           // in the size in which it was made

  static float Target(const ToolBoxBTN* tile);  // metres; 0: nobody asks how large such a thing is
  static float Target(Quelt::UI::QueltObjectKinds::Kind kind);
  static float Fit(const Bounds& box, float target);          // the scale that makes it so large; 0: there is none
  static std::optional<Bounds> TryMeasure(const Node* root);  // in its own measure
};
