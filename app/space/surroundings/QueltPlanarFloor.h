#pragma once
#include "base/PerRun.h"
#include "engine/render/Camera.h"

// A floor that mirrors the room. It is switched off: no camera's picture has a mirror, and every frame says so.
class QueltPlanarFloor final : public Component {
 public:
  static inline PerRun<Ref<Camera>> Rendered;   // the camera that the mirror was last drawn for
  static constexpr float Scale() { return 0; }  // of the mirror's picture, against the screen's

  void Draw() { Rendered = Ref<Camera>(); }

  void OnEnable() override { Camera::beforeAll().Listen(this, &QueltPlanarFloor::Draw); }
  void OnDisable() override {
    Camera::beforeAll().Stop(this);
    Draw();
  }
};
