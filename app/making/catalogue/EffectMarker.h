#pragma once
#include "engine/scene/Node.h"

// Where an effect begins, for those who make the space: a ball with a ring. Fire and rain alone could neither be
// clicked nor taken hold of.
class EffectMarker final : public Component {
 public:
  void OnFrame() override;

 private:
  Ref<Node> marker_;
};
