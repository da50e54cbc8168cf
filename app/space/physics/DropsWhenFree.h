#pragma once
#include "engine/scene/Node.h"

struct QueltElementProps;

// Lets a thing fall once somebody lets go of it, until it lies on something. Whoever has it then moves it, so it needs
// no body that falls, and people still go through it if they did before.
class DropsWhenFree final : public Component {
 public:
  static void Apply(Node& element, const QueltElementProps& props);
  void OnFrame() override;
  void OnDisable() override;

 private:
  std::optional<float> Ground() const;  // how high that is on which it would lie; none: it would fall out of the world
  bool wasHeld_ = false, falls_ = false;
  float speed_ = 0;  // metres a second
};
