#pragma once
#include "engine/scene/Node.h"

// The first buttons of the rail at the left of a room's screen: reactions, and the card of tools. Whoever edits the
// space has no use for them. It doesn't live in the rail: that is hidden while it has no buttons.
class LeftMenuManager final : public Component {
 public:
  static LeftMenuManager& Build(Node& rail);
  static void AddTools();  // that every room has
  void OnClickAnimations();
  void OnFrame() override;

 private:
  Ref<Node> rail_;
};
