/*
 * Draws a jittering line and a light between two random points around its node. Flash chooses the
 * points and sets the timer; OnFrame counts it down, lays the line out anew in each frame and ends
 * it at zero. While no flash runs, OnFrame starts short ones by chance; Strike starts a long one
 * at once, in place of any that is running.
 */
#include "app/worlds/escape/LightningController.h"

#include "base/Random.h"
#include "engine/render/Light.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/Clock.h"

void LightningController::OnCreate() {
  lightningLight_ = node().Add<Light>([](Light& light) {
    light.color = {0.8f, 0.75f, 1, 1};
    light.intensity = 0;
    light.range = 5;
  });
  lineRenderer_ = node().Add<LineRenderer>([](LineRenderer& line) {
    line.SetMaterial(Material::Of("Sprites/Default"));
    LineRenderer::Look look;
    look.startWidth = look.endWidth = 0.012f;
    look.startColor = look.endColor = {0.93f, 0.88f, 1, 1};
    line.SetLook(look);
    line.SetPoints(std::vector<Vector3>(Points));
    line.SetEnabled(false);
  });
}

void LightningController::Strike() { Flash(1); }

void LightningController::OnFrame() {
  if (lightningTimer_ <= 0) {
    // So often on average, whatever the frame rate.
    if (Random::Shared().Unit() < Clock::Delta() / pause) Flash(lightningDuration);
    return;
  }
  lightningTimer_ -= Clock::Delta();
  if (lightningTimer_ <= 0) return End();
  LayOut();
}

void LightningController::Flash(float seconds) {
  constexpr float Weakest = 3, Brightest = 8;
  const auto end = [this] {
    const Vector3 out = Quaternion::Around(Up, Random::Shared().Between(0, 360)) * Forward;
    // With the default radius, each end lies 0.136 to 0.34 m from the middle.
    return node().position() + out * (radius * Random::Shared().Between(0.4f, 1));  // both as high as the middle
  };
  lightningTimer_ = seconds;
  startPoint_ = end();
  endPoint_ = end();
  lightningLight_->intensity = Random::Shared().Between(Weakest, Brightest);
  lineRenderer_->SetEnabled(true);
  LayOut();
}

// The ends stay, all between them jitters.
void LightningController::LayOut() {
  const float jitter = radius / 10;
  for (size_t i = 0; i < Points; ++i) {
    // Dividing by Points - 1 makes the share run from 0 to exactly 1, so the line reaches both
    // ends.
    Vector3 point = Lerp(startPoint_, endPoint_, static_cast<float>(i) / static_cast<float>(Points - 1));
    if (i > 0 && i < Points - 1)
      point += {Random::Shared().Between(-jitter, jitter), Random::Shared().Between(-jitter, jitter), 0};
    lineRenderer_->SetPoint(i, point);
  }
}

void LightningController::End() {
  lightningTimer_ = 0;
  // OnDisable comes here too, possibly without a light or line at hand.
  if (lightningLight_) lightningLight_->intensity = 0;
  if (lineRenderer_) lineRenderer_->SetEnabled(false);
}
