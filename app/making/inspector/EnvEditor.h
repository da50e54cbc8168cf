#pragma once
#include "app/making/editing/EditSession.h"
#include "app/people/moving/CameraOrbit.h"

namespace Quelt::Creator {

// Lets a creator look at the selected thing from all sides: the camera circles it instead of the person, through walls
// and from as far as they like. It goes back as soon as the thing is let go.
class EnvEditor final : public Component {
 public:
  static constexpr float Farthest = 150;  // metres
  static void AddChip();
  static bool IsOn();
  static void Toggle();

  void OnFrame() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  void Begin(Quelt::Editing::IEditTarget& thing);
  Ref<Quelt::Editing::IEditTarget> thing_;
  Ref<CameraOrbit> camera_;
  Ref<Node> target_;  // the camera's own, and how it looked at that
  float height_ = 0, distance_ = 0, farthest_ = 0, overHead_ = 0, lowest_ = 0;
  uint32_t walls_ = 0;
  bool onPanel_ = false;  // the right button was pressed there
  bool flew_ = false;     // before, and from where
  Quelt::Editing::EditPose view_;
};

}  // namespace Quelt::Creator
