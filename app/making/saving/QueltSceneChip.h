#pragma once
#include "base/PerRun.h"
#include "engine/scene/Component.h"

// Says in the bar of tools whether the space is saved, and how much isn't. Ctrl+S saves while it is there.
// While people play, the pencil has a dot if something isn't.
class QueltSceneChip final : public Component {
 public:
  static inline PerRun<bool> EverEdited;  // it was seen in this run
  static void AddToBar();
  static void Boot();  // who leaves with unsaved changes is asked
  void OnFrame() override;

 private:
  void MarkPencil();
  double nextLook_ = 0;
};
