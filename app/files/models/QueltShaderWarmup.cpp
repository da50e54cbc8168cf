/*
 * Renders the surroundings of the main camera into a small target, one direction a frame, with a
 * camera made for this and destroyed at the end. Listeners of `Begins` may hand it materials
 * through `TryOn`; a component on the camera then draws these with the first picture, on one mesh
 * and one skinned body that exist already.
 */
#include "app/files/models/QueltShaderWarmup.h"

#include "base/Log.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/Light.h"
#include "engine/render/Quality.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

// Drawn by one camera, and once: a thing of the room and a body, each in all the paints.
class PaintsToTry final : public Component {
 public:
  std::vector<Own<Material>> paints;
  void OnEnable() override { DrawList::collecting().Listen(this, &PaintsToTry::Draw); }
  void OnDisable() override { DrawList::collecting().Stop(this, &PaintsToTry::Draw); }

 private:
  template <class Kind>
  static void DrawOne(DrawList& list) {
    // The first renderer of this kind that has a mesh is enough; without one nothing is drawn.
    for (Renderer* one : Renderer::All()) {
      if (!one->mesh() || !dynamic_cast<Kind*>(one)) continue;
      one->List(list);
      return;
    }
  }
  void Draw(DrawList& list) {
    // The event comes for other cameras' lists too, and those must not get the paints.
    if (list.sight().camera != node().Get<Camera>()) return;
    // Takes the list away while drawing, so the next picture finds it empty.
    for (const Own<Material>& paint : std::exchange(paints, {})) {
      list.Paint(paint.Get());
      DrawOne<MeshRenderer>(list);
      DrawOne<SkinnedRenderer>(list);
    }
    // Ends the painting, or what is listed later would wear the last paint.
    list.Paint(nullptr);
  }
};

}  // namespace

void QueltShaderWarmup::TryOn(Camera& eye, const Own<Material>& paint) {
  if (paint) eye.node().Need<PaintsToTry>().paints.push_back(paint);
}

Task<> QueltShaderWarmup::Sweep(float mostSeconds) {
  constexpr Vector3 Directions[] = {{0, 0, 1}, {0, 0, -1}, {-1, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
  Camera* room = Camera::Main();
  if (!room || !Frames::DrawsScreen()) co_return;
  const double until = Clock::RealTime() + mostSeconds;
  Ref<Camera> eye(Scenes::Active().Add("QueltShaderWarmup").Add<Camera>([&](Camera& made) {
    made.CopyFrom(*room);
    // Switched off because it is rendered by hand below.
    made.SetEnabled(false);
    // With 90 degrees and a square picture, the six directions together cover everything around
    // the camera.
    made.fieldOfView = 90;
    made.aspect = 1;
    made.SetTarget(Make<RenderTarget>(Size, Size, TargetOptions{.samples = Quality::Now().samples}));
  }));
  eye->node().SetPosition(room->node().position());
  (*Begins)(*eye);
  // Surfaces need other programs once a lamp is on: if there is one, every second picture is ready for that.
  Ref<Light> lamp;
  if (Light::AnyLamp()) lamp = eye->node().Add<Light>([](Light& made) { made.intensity = 0.001f; });
  for (Vector3 direction : Directions) {
    // The time is looked at between pictures, so one that has begun is finished even if it takes
    // longer.
    if (!eye || Clock::RealTime() > until) break;
    if (lamp) lamp->SetEnabled(!lamp->enabled());
    // Straight up or down, `Up` would lie along the view and leave the turn open, so `Forward`
    // takes its place.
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
