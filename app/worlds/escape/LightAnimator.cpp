/*
 * Lets a flame and its light grow together after a delay, or has both at full strength at once
 * without one. Starting and resetting first stop the running tweens, which would otherwise go on
 * changing size and brightness.
 */
#include "app/worlds/escape/LightAnimator.h"

#include "engine/animation/Tween.h"

void LightAnimator::OnCreate() {
  myLight_ = node().Add<Light>([](Light& light) {
    light.color = {1, 0.78f, 0.45f, 1};
    light.intensity = 0;
    light.range = 3.5f;
  });
}

void LightAnimator::StartLightAnimation(float delay) {
  Tween::StopAll(node());
  node().SetActive(true);
  if (delay <= 0) {
    myLight_->intensity = EndingIntensity;
    node().SetLocalScale(One);
    return;
  }
  // Size zero hides the flame until the delay is over.
  node().SetLocalScale({});
  Tween::ScaleTo(node(), 1, GrowSeconds).SetDelay(delay);
  Tween::Change(node(), 0, EndingIntensity, GrowSeconds, [this](float bright) {
    myLight_->intensity = bright;
  }).SetDelay(delay);
}

void LightAnimator::ResetLight() {
  Tween::StopAll(node());
  if (myLight_) myLight_->intensity = 0;
  node().SetActive(false);
}
