#pragma once
#include "app/worlds/CarriedPiece.h"
#include "app/worlds/ObjectReseter.h"

struct EscapeState;

// The golden sun belongs into the hollow beside the stone door, which opens then. It can be taken once its snakes have
// gone.
class ObjectPositionManager final : public Component {
 public:
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Follow(const EscapeState& game, bool atOnce);
  Ref<CarriedPiece> objectNeeded_;
  Ref<ObjectReseter> objectToRotate_;
  Vector3 hollow_;
  bool placed_ = false, said_ = false;
};
