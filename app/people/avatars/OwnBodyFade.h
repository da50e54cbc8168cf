#pragma once
#include "engine/render/Renderer.h"

// One's own body fades away where it would stand right before the view, and turns thin like glass while it hides what
// one came for.
class OwnBodyFade final : public Component {
 public:
  static void At(Node& player, float distance);  // how far the view is from it
  static void Undo(Node& player);                // at once
  static void SeeThrough(Node& player);          // say so in each frame in which it hides something
  static bool Thin(const Node& player);          // one sees through it, or it isn't seen
  static bool Fades(const Node& player);         // it isn't seen, or hardly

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
  double thinUntil_ = 0;
  bool away_ = false;
};
