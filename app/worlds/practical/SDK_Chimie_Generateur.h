#pragma once
#include <string>

#include "engine/scene/Node.h"

// Always has one fresh thing ready: as soon as it is taken, the next one stands there.
class SDK_Chimie_Generateur final : public Component {
 public:
  std::string item;  // what it hands out, by the name that protocols use
  int limite = 100;
  Vector3 positionLocalItem;

  Node* linkItem() const { return linkItem_.Get(); }  // the one that is ready
  void OnStart() override { invokeItem(); }
  void OnFrame() override;

 private:
  void invokeItem();
  int handedOut_ = 0;
  Ref<Node> linkItem_;
};
