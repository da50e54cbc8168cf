#pragma once
#include "engine/render/Light.h"

// A lamp's flame and its light: it grows until it burns as bright as it can.
class LightAnimator final : public Component {
 public:
  static constexpr float EndingIntensity = 1.5f, GrowSeconds = 0.8f;
  void StartLightAnimation(float delay);  // without one it burns already
  void ResetLight();
  void OnCreate() override;

 private:
  Ref<Light> myLight_;
};
