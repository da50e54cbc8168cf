#pragma once
#include "engine/scene/Component.h"

// A wide meadow under a bright sky with its sun: where a world begins, and what there is when nothing else stands in
// it.
class OpenGround final : public Component {
 public:
  void OnCreate() override { Build(); }
  void OnFrame() override;

 private:
  void Build();
};
