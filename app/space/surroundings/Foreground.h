#pragma once
#include "engine/render/Material.h"
#include "engine/scene/Component.h"

// The camera behind a player passes plants and hanging lamps. What of them is right before it fades, so that nobody
// looks at the inside of a leaf.
class Foreground final : public Component {
 public:
  void OnCreate() override;
  void OnLateFrame() override;

 private:
  std::vector<Own<Material>> materials_;
  float seenFrom_ = 0;  // metres from the camera
};
