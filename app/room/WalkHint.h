#pragma once
#include "base/Math.h"
#include "engine/scene/Component.h"

// Tells who has never walked on this device how that is done, and how one looks around, until they have done both.
class WalkHint final : public Component {
 public:
  void OnFrame() override;
  void OnDisable() override;

 private:
  void Show();
  void Hide();
  std::optional<Vector3> from_;  // where the person stood when they came
  float turned_ = 0;             // and how their view was turned
  double since_ = 0;
  bool shown_ = false;
};
