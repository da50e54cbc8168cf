/*
 * Holds the volume of each bus for the run, reads them from the settings on first use and writes
 * them back when they change. VolumeOf calls Load, so readers need no set-up. A change goes
 * through Raise, which sets the master volume and then the event, on which each enabled
 * QueltAudioSourceBus works out its source's volume again.
 */
#include "app/interface/sound/QueltAudio.h"

#include <algorithm>
#include <cmath>

#include "base/PerRun.h"
#include "base/data/Settings.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

namespace {

// In the order of QueltAudioBus, as are the names below: the value of the enum is the index into
// both.
constexpr std::array<float, 5> Defaults{1, QueltAudio::MusicDefault, 1, QueltAudio::UiDefault, 1};
constexpr std::array<std::string_view, 5> Names{"Master", "Music", "Sfx", "Ui", "Voice"};

struct State {
  std::array<float, 5> volumes = Defaults;
  bool loaded = false;
  Event<> changed;
};
PerRun<State> state;

std::string KeyOf(size_t bus) { return std::string(QueltAudio::PrefPrefix) + std::string(Names[bus]); }
std::string GenerationKey() { return std::string(QueltAudio::PrefPrefix) + "Generation"; }

bool Near(float a, float b) {
  // The tolerance grows with the values, about 5e-7 at 0.5. The tiny lower bound lets two zeros
  // count as equal.
  return std::abs(a - b) <
         std::max(1e-6f * std::max(std::abs(a), std::abs(b)), std::numeric_limits<float>::denorm_min() * 8);
}

float& VolumeOf(QueltAudioBus bus) {
  QueltAudio::Load();
  return state->volumes[static_cast<size_t>(bus) % 5];
}

}  // namespace

void QueltAudio::Load() {
  if (std::exchange(state->loaded, true)) return;
  auto& volumes = state->volumes;
  for (size_t bus = 0; bus < volumes.size(); ++bus) volumes[bus] = Settings::Float(KeyOf(bus), volumes[bus]);
  auto sfx = static_cast<size_t>(QueltAudioBus::Sfx), ui = static_cast<size_t>(QueltAudioBus::Ui);
  // Without a stored generation this is 1, so a first start comes here as well. Store then writes
  // the new generation, and the next start skips it.
  if (Settings::Int(GenerationKey(), 1) <= 1) {  // earlier versions had other scales and a switch for silence
    volumes[sfx] = 1;
    volumes[ui] = UiDefault;
    Settings::Remove(std::string(PrefPrefix) + "Muted");
    Store();
  }
  volumes[sfx] = 1;  // nobody can set it, so a stored one must not silence the world
  Sounds::SetVolume(volumes[0]);
}

float QueltAudio::GetVolume(QueltAudioBus bus) { return VolumeOf(bus); }

void QueltAudio::SetVolume(QueltAudioBus bus, float value) {
  float& volume = VolumeOf(bus);
  value = std::clamp(value, 0.0f, 1.0f);
  // A slider that reports the same value again causes neither a write nor an event.
  if (Near(value, volume)) return;
  volume = value;
  Settings::SetFloat(KeyOf(static_cast<size_t>(bus)), value);
  Settings::Save();
  Raise();
}

float QueltAudio::Effective(QueltAudioBus bus) {
  float master = VolumeOf(QueltAudioBus::Master);
  // Music at 0.35 under a master of 0.5 gives 0.175. The master itself must not be multiplied by
  // itself.
  return bus == QueltAudioBus::Master ? master : VolumeOf(bus) * master;
}

void QueltAudio::ResetToDefaults() {
  Load();
  state->volumes = Defaults;
  Store();
  Raise();
}

void QueltAudio::Store() {
  for (size_t bus = 0; bus < Names.size(); ++bus) Settings::SetFloat(KeyOf(bus), state->volumes[bus]);
  Settings::SetInt(GenerationKey(), Generation);
  Settings::Save();
}

Event<>& QueltAudio::Changed() { return state->changed; }

void QueltAudio::Raise() {
  Sounds::SetVolume(state->volumes[0]);
  state->changed();
}

void QueltAudio::Bootstrap() {
  Load();
  Scenes::Kept().Add("QueltSettingsKeeper").Need<Keeper>();
}

void QueltAudio::Keeper::OnCreate() {
  Application::Now().left.Listen(this, &Keeper::Save);
  Application::Now().ending.Listen(this, &Keeper::Save);
}
void QueltAudio::Keeper::OnDestroy() { Save(); }
void QueltAudio::Keeper::Save() { Settings::Save(); }

// ---- a source on a bus

void QueltAudioSourceBus::Apply() {
  // Looked up late, so the source may also be added after this component.
  if (!source) source = node().Get<SoundSource>();
  if (source) source->volume = authoredVolume * duck * QueltAudio::Effective(bus);
}

void QueltAudioSourceBus::SetAuthoredVolume(float value) {
  authoredVolume = std::clamp(value, 0.0f, 1.0f);
  captured_ = true;
  Apply();
}

void QueltAudioSourceBus::OnEnable() {
  if (!source) source = node().Get<SoundSource>();
  // Taken only once. Apply overwrites the source's volume with the product, so taking it again on
  // the next enabling would count the bus twice: 1 would become 0.35, then 0.1225.
  if (takeAuthoredVolumeFromSource && !captured_ && source) {
    authoredVolume = source->volume;
    captured_ = true;
  }
  QueltAudio::Changed().Listen(this, &QueltAudioSourceBus::Apply);
  Apply();
}

// While disabled it misses changes; the Apply in OnEnable catches up.
void QueltAudioSourceBus::OnDisable() { QueltAudio::Changed().Stop(this, &QueltAudioSourceBus::Apply); }

}  // namespace Quelt::UI
