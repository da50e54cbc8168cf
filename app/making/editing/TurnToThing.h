#pragma once
#include "app/making/editing/QueltEditTarget.h"
#include "base/Only.h"

// Whoever edits a space sees what has just been chosen: where its panel hides it, or where it isn't in view, the camera
// turns to it.
class TurnToThing final : public Component {
 public:
  static void Soon(RuntimeMadeObject& thing);  // once its panel is open
  void OnFrame() override;

 private:
  static inline Only<TurnToThing> instance_;
  Ref<RuntimeMadeObject> thing_;
  double at_ = 0;
};
