#pragma once
#include "app/entry/home/TPSLoader.h"

// Stands in the place of the cards while there are none: says why, and what can be done.
class ListMessage final : public Component {
 public:
  enum State : uint8_t { Silent, Empty, NothingFound, NoScenes, Offline, Failed };
  Ref<TPSLoader> list;
  Ref<Node> message, again, instead;  // `instead`: what to look at while there are no spaces
  Ref<Label> title, body;
  Ref<Image> icon;

  void OnEnable() override;
  void OnLateFrame() override;

 private:
  State Now() const;
  void Say();
  State said_ = Silent;
};
