#pragma once
#include "engine/scene/Node.h"

class Light;
class LineRenderer;

// Lightning between two points around its node: now and then a short flash, and a long one when it strikes.
class LightningController final : public Component {
 public:
  static constexpr size_t Points = 10;
  float radius = 0.34f;            // metres
  float lightningDuration = 0.2f;  // seconds
  float pause = 0.8f;              // seconds between two flashes, on average
  void Strike();
  void OnCreate() override;
  void OnFrame() override;
  void OnDisable() override { End(); }

 private:
  void Flash(float seconds);
  void LayOut();
  void End();
  Ref<Light> lightningLight_;
  Ref<LineRenderer> lineRenderer_;
  float lightningTimer_ = 0;  // seconds left of the flash; 0: none
  Vector3 startPoint_, endPoint_;
};
