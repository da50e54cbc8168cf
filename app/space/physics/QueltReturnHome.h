#pragma once
#include "engine/scene/Node.h"

struct QueltElementProps;

// Puts a thing back where its makers have placed it, a while after a player has let go of it. Whoever has it then does
// so: the player who held it may have left meanwhile.
class QueltReturnHome final : public Component {
 public:
  static void Apply(Node& element, const QueltElementProps& props);
  void OnFrame() override;
  void OnDisable() override;

 private:
  float after_ = -1;  // seconds; below 0: never
  bool wasHeld_ = false;
  double letGoAt_ = -1;
};
