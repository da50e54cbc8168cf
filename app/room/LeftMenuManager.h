#pragma once
#include "engine/scene/Node.h"

// What the rail at the left of a room's screen begins with: reactions, closer and further.
class LeftMenuManager final : public Component {
 public:
  static LeftMenuManager& Build(Node& rail);
  void OnClickZoomIn();
  void OnClickZoomOut();
  void OnClickAnimations();
};
