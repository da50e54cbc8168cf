#pragma once
#include <optional>

#include "engine/render/Glass.h"

// One's own body fades away where it would stand right before the view, and becomes half transparent while it hides
// what counts: see ThroughOneself.
class OwnBodyFade final : public Component {
 public:
  static void At(Node& player, const Camera& view, float distance);  // how far the view is from it
  static void Undo(Node& player);                                    // at once
  static void SeeThrough(Node& player);                              // say so again and again while it hides something
  static bool Thin(const Node& player);                              // one sees through it, or it isn't seen
  static bool Fades(const Node& player);                             // it isn't seen, or hardly

 private:
  void Dress(const Camera& view);

  Live<std::optional<Glass>> glass_;
  float seen_ = 1;
  double thinUntil_ = 0;
  bool away_ = false;
};
