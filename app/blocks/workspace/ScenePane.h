#pragma once
#include "base/Only.h"
#include "engine/interface/canvas/Box.h"

class Camera;

// Shows the room at the upper right of the editor, so that one sees what the blocks do. A click leads into it. The
// room's own cameras draw there, in the size that they are seen.
class ScenePane final : public Component {
 public:
  static inline Only<ScenePane> Instance;
  static ScenePane& Build(Node& editor);
  static Vector2 SizeIn(const Box& editor);  // nothing where the window is too narrow

  void OnEnable() override;
  void OnDisable() override;

 private:
  void Aim(Camera& camera);
  std::vector<Ref<Camera>> aimed_;
};
