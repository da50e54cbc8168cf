#pragma once
#include <optional>

#include "engine/render/Glass.h"

// One's own body fades away where it would stand right before the view, and behind windows, below which its legs would
// stick out. While it hides what counts, it grows thinner from its feet to its head, or is thin all over: see
// ThroughOneself.
class OwnBodyFade final : public Component {
 public:
  static void At(Node& player, Camera& view, float distance);  // how far the view is from it
  static void Undo(Node& player);                              // at once
  enum class Part { Upper, All };
  static void SeeThrough(Node& player, Part part);  // say so again and again while it hides something
  static bool Thin(const Node& player);             // one sees through it, or it isn't seen
  static bool Fades(const Node& player);            // it isn't seen, or hardly

  void OnLateFrame() override;

 private:
  bool IsAway() const;
  void Dress();

  Live<std::optional<Glass>> glass_;
  Ref<Camera> view_;
  float seen_ = 1, top_ = 1;  // of all of it; of its head, as a share of that
  float legs_ = 0;            // how thin they are, compared with the head
  double thinUntil_ = 0, allThinUntil_ = 0;
  bool isNear_ = false;
};
