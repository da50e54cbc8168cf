#pragma once
#include "engine/scene/Node.h"

// Who plays a headset in a window sees there which keys are its sticks and buttons. H hides the list.
class KeysOfHands final : public Component {
 public:
  static void Show();
  void OnFrame() override;

 private:
  Ref<Node> list_;
};
