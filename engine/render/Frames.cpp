#include "base/PerRun.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/render/ReflectionProbe.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Screen.h"

namespace {

PerRun<Event<RenderTarget&>> overlays;
PerRun<std::vector<Own<Camera>>> turn;  // the cameras of a frame: listeners may add and remove some

void FitScreen() {
  Device::SetScreenSize(static_cast<int>(Screen::Size().x), static_cast<int>(Screen::Size().y));
  Device::SetScreenSamples(Quality::Now().samples);
}

template <class F>
void EachCamera(F call) {
  std::vector<Own<Camera>> all = std::move(*turn);
  for (Camera* camera : Camera::All()) all.emplace_back(camera);
  for (size_t i = 0; i < all.size(); ++i) {
    if (all[i]->ActiveAndEnabled()) call(*all[i]);
  }
  all.clear();
  turn = std::move(all);  // its room serves the next frame
}

}  // namespace

Event<RenderTarget&>& Frames::overlay() { return overlays; }

void Frames::HookUp() {
  Loop::Now().draw.Listen(Action<>(&Frames::Draw));
  Device::SetCatchUp([](RenderTarget& target) {
    if (target.options().cube) return ReflectionProbe::CatchUp();
    EachCamera([&](Camera& camera) {
      if (camera.target() == &target) camera.Render();
    });
  });
}

void Frames::Draw() {
  Device::DeliverReads();
  ReflectionProbe::Advance();
  Camera::beforeAll()();
  if (Device::Window()) return DrawScreen();
  EachCamera([](Camera& camera) {
    Camera::beforeEach()(camera);
    if (camera.target()) camera.target()->drawLater = true;
  });
}

void Frames::DrawScreen() {
  FitScreen();
  {
    TargetScope scope(Device::Screen());
    Device::Clear(Color{0, 0, 0, 1});  // where no camera draws
  }
  // Who paints the whole screen anew leaves nothing of what others drew there before.
  const Camera* first = nullptr;
  for (const Camera* camera : Camera::All()) {
    bool paints = camera->clear == Camera::Clear::Color || camera->clear == Camera::Clear::Sky;
    if (paints && !camera->target() && camera->viewport == Rect{0, 0, 1, 1}) first = camera;
  }
  EachCamera([&, hidden = first != nullptr](Camera& camera) mutable {
    if (&camera == first) hidden = false;
    if (!hidden || camera.target()) camera.Render();
  });
  TargetScope scope(Device::Screen());
  overlays.Get()(Device::Screen());
}

Pixels Frames::Picture() {
  DrawScreen();
  return Device::Read(Device::Screen());
}
