#pragma once
#include "engine/render/Camera.h"

namespace Quelt::Creator {

// Turns its node so that whoever looks can read it.
class CreatorBillboard final : public Component {
 public:
  void OnLateFrame() override {
    Camera* camera = Camera::Main();
    if (!camera) return;
    const Vector3 away = node().position() - camera->node().position();
    if (Dot(away, away) > 0.0001f) node().SetRotation(Quaternion::Looking(away));
  }
};

}  // namespace Quelt::Creator
