#pragma once
#include "app/blocks/workspace/canvas/Workspace.h"

// Says on a page without blocks how one begins.
class EmptyPage final : public Component {
 public:
  static EmptyPage& Build(Workspace& workspace);

 private:
  void Look();
  Ref<Node> words_;
  bool wasEmpty_ = true;
};
