#pragma once
#include "engine/scene/Node.h"

// Marks the flat part of a thing on which people draw; they see it along its z. A document on that side of the thing
// hangs on this part, and while it does, nobody can draw there.
class DrawingFace final : public Component {
 public:
  Live<Ref<Node>> cover;  // what hangs on it now
  bool IsCovered() const { return *cover && (*cover)->shown(); }
};
