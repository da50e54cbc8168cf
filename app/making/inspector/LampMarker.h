#pragma once
#include "engine/scene/Node.h"

class Renderer;

// A ball where a lamp shines, for those who make the space: a light alone could neither be found nor taken hold of.
class LampMarker final : public Component {
 public:
  static constexpr float Size = 0.22f, TakenUp = 0.4f;  // metres; how much of its colour is the light's
  void OnFrame() override;

 private:
  Ref<Node> ball_;
};
