#pragma once
#include "engine/render/Environment.h"

class Light;

// For a picture of its own, beside the scene: while this lives, nothing of the scene lights what lies on these layers.
// Soft light comes from all around, and lamps that belong to the picture stay.
class LitAlone {
 public:
  LitAlone(uint32_t layers, const Harmonics& soft, const Light* own = nullptr);
  LitAlone(const LitAlone&) = delete;
  ~LitAlone();

 private:
  struct Lamp {
    Light* light;
    uint32_t layers;
  };
  const Harmonics ambient_;
  std::vector<LightGrid> grids_;
  std::vector<Lamp> others_;
};
