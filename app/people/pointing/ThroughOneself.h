#pragma once
#include "base/Math.h"
#include "engine/scene/Component.h"

class Camera;

// While one's own body stands before words, the face of somebody, or a thing that can be used, the view goes
// higher, further aside, or over the other shoulder. If the body would hide something from there, too, and much of it,
// one sees through it. Only who stands still has it so: on the way, one sees oneself whole.
class ThroughOneself final : public Component {
 public:
  void OnLateFrame() override;

 private:
  double nextLook_ = 0;
};
