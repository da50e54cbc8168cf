#pragma once
#include "engine/scene/Node.h"

class CarriedPiece;

// The scissors beside the ribbon. A snip takes a second; whatever ribbon is near then is cut.
class Scissor final : public Component {
 public:
  float cutReach = 1.2f;  // metres from the ribbon

  void Snip();
  void OnCreate() override;

 private:
  Routine Close();
  void Blades(float open);
  Ref<CarriedPiece> piece_;
  Ref<RunningRoutine> snip_;
};
