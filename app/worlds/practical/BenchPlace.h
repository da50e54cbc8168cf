#pragma once
#include "engine/scene/Node.h"

// A place on the bench where a thing can stand: a hole of a rack or of a machine.
class BenchPlace final : public Component {
 public:
  enum Fits : uint8_t { Tubes, Pipettes };
  Fits fits = Tubes;
  bool shut = false;  // nothing can be put there, as under a closed lid

  bool Free(const Node& thing) const;  // for this one
  // The nearest free one below a node, or none.
  static BenchPlace* Nearest(const Node& below, Fits fits, const Node& thing, float within = 1000);
};
