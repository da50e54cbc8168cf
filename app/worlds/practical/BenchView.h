#pragma once
#include "engine/scene/Node.h"

// How the learner sees the bench: standing right before it, through their own eyes. "Back" takes them out of that view,
// and a prompt at the bench lets them go on where they were. In a headset people just stand there.
class BenchView final : public Component {
 public:
  static Vector3 Learner();  // their feet; they look ahead
  void Begin();
  void End();
  bool IsClose() const { return static_cast<bool>(back_); }

  void OnStart() override;
  void OnFrame() override;
  void OnDisable() override { End(); }

 private:
  bool IsUsed(const Node& thing) const;
  void ShowBoard() const;
  Ref<Node> back_;
  float usual_ = 0;  // metres from the person to the camera, before they came close
};
