#pragma once
#include "engine/interface/canvas/Box.h"

// Says what a machine on the bench is called, beside the pointer that rests on it. Stands on the node of the bench.
class BenchNames final : public Component {
 public:
  static constexpr int Order = 60;  // after it is known what lies under the pointer
  void OnCreate() override;
  void OnLateFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void Rest(Node* thing);
  void Say(const Node& thing);
  Ref<Box> area_;  // of the thing, on the screen
  Ref<Node> thing_;
  double since_ = 0;
  bool says_ = false;
};
