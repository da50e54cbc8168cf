#pragma once
#include <optional>

#include "engine/render/Glass.h"

// One's own body fades away where it would stand right before the view, and behind windows, below which its legs would
// stick out. While it hides what counts, one sees through all of it: see ThroughOneself.
class OwnBodyFade final : public Component {
 public:
  static void At(Node& player, Camera& view, float distance);  // how far the view is from it
  static void Undo(Node& player);                              // at once
  static void Carry(Node& player, Node& thing);                // it fades with them
  static void SeeThrough(Node& player);                        // say so again and again while it hides something
  static bool Thin(const Node& player);                        // one sees through it, or it isn't seen
  static bool Fades(const Node& player);                       // it isn't seen, or hardly

  void OnLateFrame() override;

 private:
  bool IsAway() const;
  void Dress();

  Live<std::optional<Glass>> glass_;
  Ref<Camera> view_;
  Ref<Node> carried_;
  float seen_ = 1;  // of it
  double thinUntil_ = 0;
  bool isNear_ = false;
};
