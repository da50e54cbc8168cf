#pragma once
#include "engine/scene/Node.h"

class Label;

// A person's name above their head, turned to whoever looks, and as easy to read from near as from afar.
class NameBoard final : public Component {
 public:
  static Label& Build(Node& board);
  void OnLateFrame() override;

 private:
  float size_ = 1;
};
