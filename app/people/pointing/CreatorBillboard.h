#pragma once
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

// Turns its node so that whoever looks can read it.
class CreatorBillboard final : public Component {
 public:
  float fullFrom = 0;       // metres: nearer than that it shrinks, so that it never grows on the screen
  bool outOfFilms = false;  // a canvas that only players need
  void OnLateFrame() override {
    if (outOfFilms) node().Get<Canvas>()->SetEnabled(!Quiet::Now());
    Camera* camera = Camera::Main();
    if (!camera) return;
    const Vector3 away = node().position() - camera->node().position();
    const float distance = away.Length();
    if (distance < 0.01f) return;
    // On a screen, what is turned to the eye would lean near the edges.
    node().SetRotation(DeviceManager::IsHeadset() ? Quaternion::Looking(away) : camera->node().rotation());
    if (fullFrom > 0) node().SetLocalScale(One * std::min(distance / fullFrom, 1.0f));
  }
};

}  // namespace Quelt::Creator
