#pragma once
#include "engine/render/Renderer.h"

// One's own body fades where it would stand before the view.
class OwnBodyFade final : public Component {
 public:
  static void Set(Node& player, float seen);  // 1: whole

 private:
  struct Faded {
    Ref<Renderer> renderer;
    std::vector<Own<Material>> before, now;
  };
  void Fade(float seen);
  void Restore();

  std::vector<Faded> faded_;
};
