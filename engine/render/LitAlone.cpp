/*
 * Swaps the scene's soft light and grids for others and takes the given layers from the lights
 * that are on, except its own. The destructor puts all of it back through plain pointers, so those
 * lights have to live until then.
 */
#include "engine/render/LitAlone.h"

#include "engine/render/Light.h"

LitAlone::LitAlone(uint32_t layers, const Harmonics& soft, const Light* own)
    : ambient_(std::exchange(Environment::Now().ambient, soft)), grids_(std::exchange(Environment::Now().grids, {})) {
  for (Light* light : Light::All()) {
    if (light == own || !(light->layers & layers)) continue;
    others_.push_back({light, light->layers});
    light->layers &= ~layers;
  }
}

LitAlone::~LitAlone() {
  for (const Lamp& one : others_) one.light->layers = one.layers;
  Environment::Now().ambient = ambient_;
  Environment::Now().grids = std::move(grids_);
}
