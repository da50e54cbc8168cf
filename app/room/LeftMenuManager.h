#pragma once
#include "engine/scene/Node.h"

// What the rail at the left of a room's screen begins with: reactions, closer and further. Whoever edits the space has
// no use for them.
class LeftMenuManager final : public Component {
 public:
  static LeftMenuManager& Build(Node& rail);
  void OnClickZoomIn();
  void OnClickZoomOut();
  void OnClickAnimations();
  void OnFrame() override;

 private:
  bool editing_ = false;
};
