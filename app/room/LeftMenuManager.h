#pragma once
#include "engine/scene/Node.h"

// The rail at the left of a room's screen: reactions, closer and further.
class LeftMenuManager final : public Component {
 public:
  static LeftMenuManager& Build(Node& screen);
  void OnClickZoomIn();
  void OnClickZoomOut();
  void OnClickAnimations();
};
