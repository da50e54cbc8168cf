#pragma once
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

// The shape of the liquid in a glass: a layer between two surfaces, of which the upper one may be tilted.
struct LiquidCut {
  Vector3 top, topNormal, bottom;  // in the world
  Color body, surface, cloud{1, 1, 1, 1};
  float cloudy = 0, cloudGrown = 1;  // 0 to 1: how thick the cloud is, and how far it has spread

  void Show(MeshRenderer& layer) const;
  // Layers of a higher order are drawn later: what is in a glass before the glass itself.
  static MeshRenderer& AddLayer(Node& parent, const char* name, int order, const char* shader = "Quelt/LabLiquid");
};

// How the surface of a liquid swings when its glass is moved or turned.
class LiquidSwing {
 public:
  Vector2 tilt;                    // along x and z of the world
  bool Follow(const Node& glass);  // once a frame; false: it has come to rest
  Vector3 Normal() const { return Vector3{tilt.x, 1, tilt.y}.Unit(); }

 private:
  Vector3 place_;
  Quaternion turn_;
  Vector2 speed_;
  bool known_ = false;
};

}  // namespace Quelt::Interactables
