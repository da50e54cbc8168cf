#pragma once
#include "engine/scene/Node.h"

// Keeps a label turned to whoever looks, while it is enabled. On a thing that the whole room knows it turns the first
// child, for the thing itself stands alike for everybody.
class NameRotationFixer final : public Component {
 public:
  Node& turned() const;
  void OnLateFrame() override;
};
