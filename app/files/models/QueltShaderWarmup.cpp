#include "app/files/models/QueltShaderWarmup.h"

#include "base/Log.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

Task<> QueltShaderWarmup::Sweep(float mostSeconds) {
  constexpr Vector3 Directions[] = {{0, 0, 1}, {0, 0, -1}, {-1, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
  Camera* room = Camera::Main();
  if (!room || !Frames::DrawsScreen()) co_return;
  const double until = Clock::RealTime() + mostSeconds;
  Ref<Camera> eye(Scenes::Active().Add("QueltShaderWarmup").Add<Camera>([&](Camera& made) {
    made.CopyFrom(*room);
    made.SetEnabled(false);
    made.fieldOfView = 90;
    made.aspect = 1;
    made.SetTarget(Make<RenderTarget>(Size, Size, TargetOptions{.samples = Quality::Now().samples}));
  }));
  eye->node().SetPosition(room->node().position());
  (*Begins)(*eye);
  for (Vector3 direction : Directions) {
    if (!eye || Clock::RealTime() > until) break;
    eye->node().SetRotation(Quaternion::Looking(direction, std::abs(direction.y) > 0.5f ? Forward : Up));
    try {
      eye->Render();
    } catch (const std::exception& wrong) {
      Log::Warning(std::string("[ShaderWarmup] A drawing failed: ") + wrong.what());
      break;
    }
    co_await NextFrame();
  }
  if (eye) Destroy(eye->node());
}
