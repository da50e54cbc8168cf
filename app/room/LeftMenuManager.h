#pragma once
#include "engine/scene/Node.h"

// What the rail at the left of a room's screen begins with: reactions, and the card of tools. Whoever edits the space
// has no use for them.
class LeftMenuManager final : public Component {
 public:
  static LeftMenuManager& Build(Node& rail);
  static void AddTools();  // that every room has
  void OnClickAnimations();
  void OnFrame() override;
};
