#pragma once
#include <array>
#include <vector>

#include "engine/render/Renderer.h"

namespace Quelt::Creator {

// A row of glowing dots on the ground, along the way from the player's feet to a place. Waves of light run along it.
// Each has a pale rim: one sees them on dark floors and on light ones.
class GuideTrail {
 public:
  static constexpr float Apart = 0.6f, FromFeet = 0.8f;  // metres
  static constexpr size_t Most = 80;
  ~GuideTrail();
  void Lead(Vector3 feet, Vector3 to);  // finds the way, now and then
  void Draw(Color colour, float fade);
  Vector3 NextBend() const;
  const std::vector<Vector3>& way() const { return way_; }

 private:
  // The dots of one wave, each this many dots from the next, are one mesh: they shine alike.
  static constexpr size_t Waves = 10;
  void Lay(Color colour);
  std::vector<Vector3> way_;
  Vector3 foundFrom_, foundTo_;
  double foundAt_ = -1;
  int foundIn_ = 0;  // the walking mesh of then
  bool stale_ = true;
  Ref<Node> node_;
  struct Part {
    Ref<Renderer> dots;
    Own<Material> paint;
  };
  std::array<Part, Waves> parts_;
};

}  // namespace Quelt::Creator
