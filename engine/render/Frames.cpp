#include "base/PerRun.h"
#include "base/data/Hash.h"
#include "engine/device/ScreenPart.h"
#include "engine/render/Camera.h"
#include "engine/render/PictureRecord.h"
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

// The record of what the screen shows, to tell whether the next frame would look the same.
struct Shown {
  std::vector<PictureRecord> cameras, next;
  uint64_t others = 0;      // a digest of what else there is
  uint64_t ownChanges = 0;  // of the device, that came from drawing the screen itself
  bool known = false;       // the screen shows what is noted here
  PixelRect part;           // that looks different now
  int different = 0;        // frames in a row that were asked and showed something new in most of the picture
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
    std::optional<ScreenPart> limit;
    const RenderTarget& screen = Device::Screen();
    if (shown->part != PixelRect{0, 0, screen.width(), screen.height()}) limit.emplace(shown->part);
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
  constexpr int64_t Pause = 30;  // seconds
  Shown& last = shown;
  FitScreen();
  const RenderTarget& screen = Device::Screen();
  const PixelRect all{0, 0, screen.width(), screen.height()};
  last.part = all;
  if (last.different > 2 && Clock::Frame() % Pause > 1) {
    last.known = false;
    return false;
  }
  size_t count = 0;
  uint64_t others = Hash::Mix(0, screen.handle());
  EachCamera([&](Camera& camera) {
    others = Hash::Mix(others, &camera);
    camera.Signature();
    if (last.next.size() == count) last.next.emplace_back();
    std::swap(last.next[count++], PictureRecord::Noted());
  });
  signatures_.Get()(others);
  others = Hash::Mix(others, Device::Changes() - last.ownChanges);
  const bool same = std::exchange(last.others, others) == others;
  if (std::exchange(last.known, true) && same) {
    last.part = {};
    size_t at = 0;
    EachCamera([&](const Camera& camera) {
      const PixelRect own = last.cameras[at].ChangesTo(last.next[at]);
      ++at;
      // A camera's picture may be shown anywhere in the room.
      last.part = Around(last.part, camera.target() && !Empty(own) ? all : own);
    });
  }
  std::swap(last.cameras, last.next);
  const bool most = int64_t{2} * last.part.width * last.part.height > int64_t{1} * all.width * all.height;
  last.different = most ? last.different + 1 : 0;
  return Empty(last.part);
}

void Frames::DrawScreen() {
  FitScreen();
  {
    TargetScope scope(Device::Screen());
    Device::Clear(Color{0, 0, 0, 1});  // where no camera draws
  }
  // A camera that paints the whole screen anew covers all that others drew there before.
  const Camera* first = nullptr;
  for (const Camera* camera : Camera::All()) {
    bool paints = camera->clear == Camera::Clear::Color || camera->clear == Camera::Clear::Sky;
    if (paints && !camera->target() && camera->viewport == Rect{0, 0, 1, 1}) first = camera;
  }
  EachCamera([&, hidden = first != nullptr](Camera& camera) mutable {
    if (&camera == first) hidden = false;
    if (camera.target() ? !ScreenPart::Now() : !hidden) camera.Render();
  });
  TargetScope scope(Device::Screen());
  overlays.Get()(Device::Screen());
}

Pixels Frames::Picture() {
  DrawScreen();
  shown->known = false;
  return Device::Read(Device::Screen());
}
