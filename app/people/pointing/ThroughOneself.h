#pragma once
#include "base/Math.h"
#include "engine/scene/Component.h"

class Camera;
class CameraOrbit;

// While one's own body stands before words, the face of somebody, or a thing that can be used, the view goes over the
// other shoulder, or further aside. If the body would hide something from there, too, and much of it, one sees through
// it. Only who stands still has it so: on the way, one sees oneself whole.
class ThroughOneself final : public Component {
 public:
  void OnLateFrame() override;

 private:
  bool MoveView(const Camera& eye, CameraOrbit& view);
  void StandAsUsual();

  double nextLook_ = 0;
  Ref<CameraOrbit> wide_;  // it stands further aside
  Vector3 wideFrom_;       // as long as one is there
};
