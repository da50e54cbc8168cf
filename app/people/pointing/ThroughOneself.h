#pragma once
#include "base/Math.h"
#include "engine/scene/Component.h"

class Camera;

// While one's own body stands before signs, people or what one came for, the view steps aside to where it hides least;
// if that doesn't help, the body fades away before what is near. Only who stands still has it so: on the way, one sees
// oneself whole.
class ThroughOneself final : public Component {
 public:
  // Say so in each frame in which one's own body hides that thing, which one is about to use: so much of it, up to 1.
  // `half`: of its width, in metres.
  static void Meets(Vector3 place, float half, float hidden);
  void OnLateFrame() override;

 private:
  bool StepAside(const Camera& eye);
  double nextLook_ = 0, steppedAt_ = 0;
};
