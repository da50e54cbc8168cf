#pragma once
#include <optional>

#include "engine/render/Light.h"

// Where a lamp stands and how it shines, for those who make the space: a sun with its rays, a cone, a lamp with spokes.
// A light alone could neither be found nor taken hold of.
class LampMarker final : public Component {
 public:
  static constexpr float Opacity = 0.85f, TakenUp = 0.4f;  // how much of its colour is the light's
  void OnFrame() override;

 private:
  void Build(Light& light);
  Ref<Node> marker_;
  Live<int> kind_{-1};
  std::optional<Color> tint_;
  float angle_ = 0;
};
