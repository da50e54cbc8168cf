#pragma once
#include <algorithm>
#include <vector>

#include "engine/render/Renderer.h"

class Camera;

// What a camera looks at, and the things that may stand in the way: what of them does so thins out like glass. Their
// shadows stay.
struct ClearView {
  static constexpr uint32_t Use = Shader::Quick << 1;  // the shaders' variants for it, beside those of Shader::Use

  const Camera* camera = nullptr;  // none: nothing thins out
  Vector3 subject;
  float ground = 0;                       // what lies lower stays whole
  std::vector<const Renderer*> inTheWay;  // sorted

  bool Thins(const Renderer& renderer) const { return std::ranges::binary_search(inTheWay, &renderer); }
  static constexpr float Whole = 0.9f;  // of the way to the subject: from there on, everything is
  static ClearView& Now();
};
