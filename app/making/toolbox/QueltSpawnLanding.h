#pragma once
#include "app/making/editing/QueltEditTarget.h"

// Stands on a new thing until it can be measured: only then is it known how large it has to be, and how high, to stand
// on the floor. Whoever moves it meanwhile has the last word on its place. What has nothing to show goes again.
class QueltSpawnLanding final : public Component {
 public:
  static constexpr double ContentSeconds = 45, ShownSeconds = 1;  // until it is here; from then until it is seen
  float target = 0;                // metres along its largest side, or QueltSpawnSizing::KeepSize; 0: as it came
  std::optional<Vector3> onFloor;  // below its middle
  bool settles = false;            // on what is near, where things do so
  void OnCreate() override;
  void OnFrame() override;

 private:
  using EditPose = Quelt::Editing::EditPose;
  void Settle(EditPose& pose, const Bounds& box) const;
  Vector3 Standing(const Bounds& box, float scale, Quaternion turned) const;
  void TakeAway();
  std::optional<EditPose> arrived_;
  std::optional<double> built_;
  double until_ = 0;
};
