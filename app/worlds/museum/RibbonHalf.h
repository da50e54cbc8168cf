#pragma once
#include "engine/render/Mesh.h"
#include "engine/scene/Node.h"

// Half of a ribbon that was cut: a strip of linked points. One end stays at its post, the rest falls to the floor.
class RibbonHalf final : public Component {
 public:
  static constexpr int Points = 16;
  Vector3 post, cut;  // its ends in the world, as it still hangs
  float width = 0.13f, floor = 0;

  Vector3 End() const { return places_.back(); }  // the loose one
  void Look(const Node& whole);                   // as the ribbon did
  void OnEnable() override;                       // it is cut now
  void OnFrame() override;

 private:
  void Fall(float seconds);
  void Draw();
  std::array<Vector3, Points> places_, before_;
  Own<Mesh> mesh_;
  float left_ = 0;  // time that no step has covered yet
};
