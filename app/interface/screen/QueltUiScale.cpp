/*
 * Applies the interface size people chose by dividing the reference size of screen canvases by a
 * factor: a smaller reference makes everything larger. For each canvas the shared state keeps the
 * undivided reference and the last one applied, so that repeated calls don't add up. Adopt does
 * the work for one canvas; the watcher, scene loads and Set call it for many. Code that wants
 * another base size must go through SetBaseReference, or a value equal to the applied one would be
 * mistaken for it.
 */
#include "app/interface/screen/QueltUiScale.h"

#include <algorithm>
#include <unordered_map>

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "base/PerRun.h"
#include "base/data/Settings.h"
#include "engine/device/Device.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Messages.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

struct Entry {
  Ref<Canvas> canvas;
  Vector2 original, applied;  // as it was made, and as it was last set here
};
struct ScaleState {
  std::unordered_map<uint32_t, Entry> known;  // by the canvas's node
  int saved = -2;                             // not read yet
  std::vector<Canvas*> roots;
  Event<> changed;
};
PerRun<ScaleState> scaleState;

// The distance allowed is 0.00001 units, so in effect this asks whether the value is the very one
// that was set.
bool Same(Vector2 a, Vector2 b) { return Dot(a - b, a - b) < 1e-10f; }

}  // namespace

// In a small window letters would come out smaller than one can read.
QueltUiScale::Size QueltUiScale::ForHeight(float pixels) {
  // A window of 1280x720 gets Larger: 1920x1080 divided by 1.5 is 1280x720, so a unit is one pixel
  // again.
  return pixels <= 800 ? Size::Larger : pixels <= 960 ? Size::Large : Size::Normal;
}

QueltUiScale::Size QueltUiScale::Default() {
  if (DeviceManager::IsMobile()) return Size::Large;
  return Device::Window() ? ForHeight(Screen::Size().y) : Size::Normal;
}

QueltUiScale::Size QueltUiScale::Current() {
  // -2 means not read and -1 that nothing is saved. In the second case Default is asked at each
  // call, so the size follows the window until somebody chooses.
  if (scaleState->saved == -2) scaleState->saved = Settings::Int(PrefKey, -1);
  bool valid = scaleState->saved >= 0 && scaleState->saved < static_cast<int>(Factors.size());
  return valid ? static_cast<Size>(scaleState->saved) : Default();
}

// The panel of a headset hangs where smaller letters can't be read: whoever wears one has no choice.
float QueltUiScale::Factor() { return FactorOf(DeviceManager::IsHeadset() ? Size::Larger : Current()); }
float QueltUiScale::PhoneBars() { return DeviceManager::IsMobile() ? 1.5f : 1; }
float QueltUiScale::PhoneMap() { return DeviceManager::IsMobile() ? 1.25f : 1; }
Event<>& QueltUiScale::Changed() { return scaleState->changed; }

void QueltUiScale::Set(Size size) {
  scaleState->saved = static_cast<int>(size);
  Settings::SetInt(PrefKey, scaleState->saved);
  Settings::Save();
  // The new size must be stored before this, since Adopt reads it through Factor. Listeners come
  // last and find the canvases already changed.
  AdoptAll();
  scaleState->changed();
}

void QueltUiScale::Adopt(Canvas* canvas) {
  if (!canvas || !canvas->isRoot() || canvas->kind() == Canvas::Kind::World) return;
  Canvas::Scaler scaler = canvas->scaler();
  if (scaler.scaling != Canvas::Scaling::Match && scaler.scaling != Canvas::Scaling::Expand) return;
  if (std::find(Untouched.begin(), Untouched.end(), canvas->node().name) != Untouched.end()) return;
  Entry& entry = scaleState->known[canvas->node().id()];
  // Somebody else may have given it another size since: that is its own now.
  if (!entry.canvas || !Same(scaler.reference, entry.applied)) entry.original = scaler.reference;
  entry.canvas = Ref<Canvas>(canvas);
  // Computed from the original, never from the current reference. From 1920x1080, Larger gives
  // 1280x720, and a later change to Large gives 1477x831, not 1280x720 divided once more.
  entry.applied = entry.original / Factor();
  // Leaves the canvas untouched if nothing changes, since the watcher comes by here again and
  // again.
  if (Same(scaler.reference, entry.applied)) return;
  scaler.reference = entry.applied;
  canvas->SetScaler(scaler);
}

void QueltUiScale::AdoptAll() {
  for (auto& [id, entry] : scaleState->known) {
    // The entry exists already, so Adopt adds none while the map is being walked. This loop also
    // reaches known canvases that Canvas::All doesn't list.
    if (entry.canvas) Adopt(entry.canvas.Get());
  }
  for (Canvas* canvas : QueltCanvases::Roots(scaleState->roots)) Adopt(canvas);
  // Only after both loops: erasing entries during the first could invalidate its iterator.
  Forget();
}

void QueltUiScale::AdoptScene(Scene& scene) {
  for (Canvas* canvas : scene.top().AllBelow<Canvas>()) Adopt(canvas);
}

void QueltUiScale::Forget() {
  std::erase_if(scaleState->known, [](const auto& known) { return !known.second.canvas; });
}

Vector2 QueltUiScale::BaseReference(const Canvas* canvas) {
  if (!canvas) return {};
  Vector2 now = canvas->scaler().reference;
  auto found = scaleState->known.find(canvas->node().id());
  // If the reference is no longer the one applied here, somebody else has set it, and it counts as
  // the base itself.
  return found != scaleState->known.end() && Same(found->second.applied, now) ? found->second.original : now;
}

void QueltUiScale::SetBaseReference(Canvas& canvas, Vector2 reference) {
  // Differences below one unit are ignored. This also ends the circle if setting the scaler leads
  // to OnResized, which calls this again with the same size.
  if ((BaseReference(&canvas) - reference).Length() < 1) return;
  // It may just be what was applied so far. Nothing is removed here: a change of size may come from `AdoptAll`.
  if (auto found = scaleState->known.find(canvas.node().id()); found != scaleState->known.end())
    found->second.applied = {};
  Canvas::Scaler scaler = canvas.scaler();
  scaler.reference = reference;
  canvas.SetScaler(scaler);
  Adopt(&canvas);
}

void QueltUiScale::Install() {
  Scenes::Kept().Add("QueltUiScale").Need<QueltUiScaleWatcher>();
  for (Scene* scene : Scenes::All()) AdoptScene(*scene);
  AdoptAll();
}

void QueltUiScaleWatcher::OnEnable() {
  Scenes::loaded().Listen(this, &QueltUiScaleWatcher::Hear);
  Loop::Now().beforeCanvases.Listen(this, &QueltUiScaleWatcher::Look);
}

void QueltUiScaleWatcher::OnDisable() {
  Scenes::loaded().Stop(this);
  Loop::Now().beforeCanvases.Stop(this);
}

void QueltUiScaleWatcher::Hear(Scene& scene, SceneMode) {
  QueltUiScale::AdoptScene(scene);
  QueltUiScale::AdoptAll();
}

void QueltUiScaleWatcher::Look() {
  int count = QueltCanvases::Count();
  // A changed count is handled at once, otherwise a look every half second of real time is enough.
  // If one canvas replaces another, the count stays equal and the new one may wait that long,
  // unless its builder calls Adopt.
  if (count == lastCount_ && Clock::RealTime() < next_) return;
  QueltUiScale::AdoptAll();
  lastCount_ = count;
  next_ = Clock::RealTime() + Every;
}

void QueltWakeOnShow::OnEnable() {
  // Showings within the settle time after the last message are skipped. The start value of -999
  // lets the first one through.
  if (!target || method.empty() || Clock::RealTime() - last_ < settle) return;
  // Set before the target is woken, so that if this shows the node again, the message isn't sent
  // in a circle.
  last_ = Clock::RealTime();
  target->node().SetActive(true);
  SendMessage(*target, method);
}

}  // namespace Quelt::UI
