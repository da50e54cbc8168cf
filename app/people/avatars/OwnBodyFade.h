#pragma once
#include "engine/render/Renderer.h"

// One's own body fades away where it would stand before the view, and never stays half seen.
class OwnBodyFade final : public Component {
 public:
  static void At(Node& player, float distance);  // how far the view is from it
  static void Undo(Node& player);                // at once
  static bool Fades(const Node& player);         // it isn't seen, or not wholly

 private:
  struct Faded {
    Ref<Renderer> renderer;
    std::vector<Own<Material>> before, now;
    std::optional<Renderer::Hide> hidden;  // what can't fade, such as the glass of goggles, is gone at once
  };
  void Fade(float seen);
  void Restore();

  Live<std::vector<Faded>> faded_;
  std::vector<Own<Material>> copies_;  // all that fade
  float seen_ = 1;
  bool away_ = false;
};
