#pragma once
#include "engine/scene/Node.h"

class Label;

// A person's name above their head, turned to whoever looks.
class NameBoard final : public Component {
 public:
  static Label& Build(Node& board);
  void OnLateFrame() override;
};
