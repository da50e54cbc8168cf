#include "base/Hash.h"
#include "base/PerRun.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/render/ReflectionProbe.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Screen.h"

namespace {

PerRun<Event<RenderTarget&>> overlays;
PerRun<Event<uint64_t&>> signatures_;
PerRun<std::vector<Own<Camera>>> turn;  // the cameras of a frame: listeners may add and remove some
PerRun<std::optional<bool>> drawsScreen;

// What the screen shows, to tell whether the next frame would show the same.
struct Shown {
  uint64_t signature = 0;
  uint64_t ownChanges = 0;  // those that came from drawing the screen itself
  int different = 0;        // frames in a row that were asked and showed something new
};
PerRun<Shown> shown;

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
Event<uint64_t&>& Frames::signatures() { return signatures_; }

bool Frames::DrawsScreen() { return drawsScreen->value_or(Device::Window() && Application::Now().seen); }
void Frames::SetDrawsScreen(bool draws) { drawsScreen = std::optional(draws); }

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
  if (DrawsScreen()) {
    if (SameAsBefore()) return;
    const uint64_t before = Device::Changes();
    DrawScreen();
    shown->ownChanges += Device::Changes() - before;
    return;
  }
  EachCamera([](Camera& camera) {
    Camera::beforeEach()(camera);
    if (camera.target()) camera.target()->drawLater = true;
  });
}

// Asking costs half a frame. Where pictures change all the time, it asks only now and then, in two frames in a row.
bool Frames::SameAsBefore() {
  constexpr int64_t Pause = 30;
  Shown& last = shown;
  if (last.different > 2 && Clock::Frame() % Pause > 1) return false;
  FitScreen();
  uint64_t now = Hash::Mix(0, Device::Screen().handle());
  EachCamera([&](Camera& camera) { now = Hash::Mix(now, camera.Signature()); });
  signatures_.Get()(now);
  now = Hash::Mix(now, Device::Changes() - last.ownChanges);
  bool same = std::exchange(last.signature, now) == now;
  last.different = same ? 0 : last.different + 1;
  return same;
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
