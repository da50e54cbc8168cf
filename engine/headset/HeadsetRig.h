#pragma once
#include "base/Only.h"
#include "engine/scene/Node.h"

class Camera;

// The room around the wearer, with the head and the hands in it: they follow the headset each frame. A hand that
// isn't tracked is hidden. Where the headset doesn't know the floor, the eyes are 1.6 metres above it.
class HeadsetOrigin final : public Component {
 public:
  static inline Only<HeadsetOrigin> Current;  // none while nobody wears a headset
  Ref<Node> offset;                           // between the origin on the floor and what is tracked
  Ref<Camera> head;
  Ref<Node> left, right;
  float lift = 0;  // metres by which the wearer sees the world from higher than they are

  static constexpr float EyeHeight = 1.6f;  // metres
  void OnCreate() override;

 private:
  void Follow();
};

namespace HeadsetRig {

// "XR Origin" with the wearer's body, "Camera Offset", "Main Camera", "Left Controller" and "Right Controller".
void Build(Node& rig);
void Begin();  // at the start of the program: makes it a template, "QUELT/VR/QueltXRRig"

}  // namespace HeadsetRig
