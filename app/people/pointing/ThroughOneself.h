#pragma once
#include "base/Math.h"
#include "engine/scene/Component.h"

// While one's own body stands before what one reads or came for, or before who speaks, the view steps aside; if that
// doesn't help, the body fades away before what is near. Only who stands still has it so: on the way, one sees oneself
// whole.
class ThroughOneself final : public Component {
 public:
  static constexpr float Mostly = 0.6f;
  // Say so in each frame in which one's own body hides so much of what is there, up to 1. `half`: of its width, in
  // metres. `mayStay`: so much may stay hidden where the view can't step further aside.
  static void Meets(Vector3 place, float half, float hidden, float mayStay = Mostly);
  void OnLateFrame() override;

 private:
  double nextLook_ = 0;
};
