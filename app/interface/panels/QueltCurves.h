#pragma once
#include "engine/device/Texture.h"
#include "engine/interface/graphics/Graphic.h"

namespace Quelt::Creator {

// Draws the links between the nodes of a graph: soft curves, or ways around below. Clicks pass through to the nodes.
class QueltCurves final : public Graphic {
 public:
  struct Curve {
    Vector2 from, to;
    Color colour{1, 1, 1, 1};
    float width = 3;
    bool arrow = false;   // at its end
    bool around = false;  // below both ends, for a link that leads back
    float drop = 0;       // how far below its beginning that runs; 0 for the usual way
  };
  QueltCurves() { pointerTarget = false; }

  void SetAll(std::vector<Curve> all);
  const std::vector<Curve>& all() const { return curves_; }
  static Vector2 Middle(const Curve& curve);  // where its label goes
  static float Lane(const Curve& curve);      // the height of its way around

 protected:
  void Paint(Brush& brush) override;
  const Texture* Picture() const override { return &Texture::White(); }

 private:
  std::vector<Curve> curves_;
};

}  // namespace Quelt::Creator
