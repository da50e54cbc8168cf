#pragma once
#include "engine/scene/Node.h"

// Whoever switches the laser on sees the whole beam, from its lamp to the target, from above the bench. "Back", or
// switching it off, takes them out of that view. Others keep theirs.
class LaserView final : public Component {
 public:
  void Begin();
  void End();
  bool IsClose() const { return static_cast<bool>(back_); }
  void OnFrame() override;
  void OnDisable() override { End(); }

 private:
  Ref<Node> back_;
  Vector3 feet_;  // of the person here, when it began
};
