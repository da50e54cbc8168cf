/*
 * Shares one capture device per microphone name among its listeners and turns what they hear into
 * recordings. SDL's thread enters through the callback in Listen, takes the device's mutex and
 * calls each listener; a Recording is such a listener, which resamples the blocks into its own
 * buffer under a second mutex. Locks go in that order, device first, then recording. The map of
 * devices has no lock of its own, so opening, playing, pulling out and letting go of listeners
 * belong on one thread.
 */
#include "engine/sound/Microphone.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>

#include "base/Math.h"
#include "base/PerRun.h"

namespace {

constexpr int Rate = 48000;

struct OpenDevice {
  SDL_AudioDeviceID id = 0;  // none for one that a test plays
  std::mutex mutex;
  std::vector<const Listening*> listeners;
  // SDL waits here for a running callback, which needs the mutex, so nobody may destroy a device
  // while holding that mutex.
  ~OpenDevice() {
    if (id) SDL_CloseAudioDevice(id);
  }
  bool Lost() const { return id && SDL_GetAudioDeviceStatus(id) == SDL_AUDIO_STOPPED; }
};
// The pointers keep a device at one address, which SDL holds as the callback's user data.
PerRun<std::map<std::string, std::unique_ptr<OpenDevice>, std::less<>>> devices;

// The name alone is not enough: after a microphone was pulled out and opened again, the entry is a
// new device that does not know the old listeners.
OpenDevice* DeviceOf(const Listening* listening, const std::string& name) {
  auto found = devices->find(name);
  if (found == devices->end()) return nullptr;
  std::lock_guard lock(found->second->mutex);
  return std::ranges::find(found->second->listeners, listening) == found->second->listeners.end() ? nullptr
                                                                                                  : found->second.get();
}

}  // namespace

// ---- hearing

Listening::~Listening() {
  OpenDevice* device = DeviceOf(this, name_);
  if (!device) return;
  {
    // Waits for a block that is being heard, so heard_ is not called once this listener is off the
    // list.
    std::lock_guard lock(device->mutex);
    std::erase(device->listeners, this);
    if (!device->id || !device->listeners.empty()) return;
  }
  // Outside the block above, because the lock must be released before its mutex is destroyed and
  // the device closes.
  devices->erase(name_);
}

bool Listening::Lost() const {
  OpenDevice* device = DeviceOf(this, name_);
  return !device || device->Lost();
}

// ---- taking down

Recording::Recording(double seconds, int rate, bool loop)
    : samples_(static_cast<size_t>(std::max(seconds * rate, 1.0))), rate_(rate), loop_(loop) {}

size_t Recording::Position() const {
  std::lock_guard lock(mutex_);
  return position_;
}

bool Recording::Running() const {
  std::lock_guard lock(mutex_);
  return running_;
}

std::vector<float> Recording::Samples() const {
  std::lock_guard lock(mutex_);
  return samples_;
}

// Oldest first. With 5 samples, position 1 and a count of 3 it reads places 3, 4 and 0. The count
// is cut to the length first, so the index can't go below zero.
std::vector<float> Recording::Last(size_t count) const {
  std::lock_guard lock(mutex_);
  count = std::min(count, samples_.size());
  std::vector<float> last(count);
  for (size_t i = 0; i < count; ++i) last[i] = samples_[(position_ + samples_.size() - count + i) % samples_.size()];
  return last;
}

void Recording::Stop() {
  // Must come before the lock: letting go of the listener takes the device's mutex, and the
  // device's thread may hold that one while it waits for ours in Write.
  listening_ = nullptr;
  std::lock_guard lock(mutex_);
  running_ = false;
}

// Resamples by straight lines between neighbours; share_ is the reading place in this block. From
// 48000 to 16000 the step is 3: a block of 512 gives 171 samples, and share_ ends at 513, so the
// next block starts at 1.
void Recording::Write(std::span<const float> samples, int rate) {
  std::lock_guard lock(mutex_);
  double step = static_cast<double>(rate) / rate_;
  for (; running_ && share_ < static_cast<double>(samples.size()); share_ += step) {
    auto at = static_cast<size_t>(share_);
    float from = at == 0 ? before_ : samples[at - 1];
    samples_[position_] = Lerp(from, samples[at], static_cast<float>(share_ - static_cast<double>(at)));
    if (++position_ < samples_.size()) continue;
    position_ = 0;
    running_ = loop_;
  }
  share_ -= static_cast<double>(samples.size());
  // The next block's first sample is blended with this one, so there is no jump where blocks meet.
  if (!samples.empty()) before_ = samples.back();
}

// ---- the devices

std::vector<std::string> Microphones::Names() {
  std::vector<std::string> names;
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
    for (int i = 0; i < SDL_GetNumAudioDevices(1); ++i) {
      if (const char* name = SDL_GetAudioDeviceName(i, 1)) names.push_back(name);
    }
  }
  // SDL does not know the names that Play made up, so they are added here. The empty name stands
  // for the system's choice and is left out.
  for (const auto& [name, device] : *devices) {
    if (!name.empty() && std::find(names.begin(), names.end(), name) == names.end()) names.push_back(name);
  }
  return names;
}

Own<Listening> Microphones::Listen(const std::string& name, Listening::Heard heard) {
  // A lost device is replaced by a new one; its former listeners are not carried over and go on
  // answering that they are lost.
  if (auto old = devices->find(name); old != devices->end() && old->second->Lost()) devices->erase(old);
  std::unique_ptr<OpenDevice>& device = (*devices)[name];
  if (!device) {
    device = std::make_unique<OpenDevice>();
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    SDL_AudioSpec wanted{}, got;
    wanted.freq = Rate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 1;
    wanted.samples = 512;
    wanted.userdata = device.get();
    wanted.callback = [](void* self, Uint8* bytes, int size) {
      OpenDevice& own = *static_cast<OpenDevice*>(self);
      std::lock_guard lock(own.mutex);
      std::span<const float> samples(reinterpret_cast<const float*>(bytes), static_cast<size_t>(size) / sizeof(float));
      // The rate can be taken as given, since SDL converts when no changes to the wanted format
      // are allowed. A listener must not add or drop listeners of this microphone from here, as
      // that takes the same mutex again.
      for (const Listening* listening : own.listeners) listening->heard_(samples, Rate);
    };
    device->id = SDL_OpenAudioDevice(name.empty() ? nullptr : name.c_str(), 1, &wanted, &got, 0);
    if (!device->id) {
      Log::Warning("[Sound] The microphone \"" + name + "\" can't be opened: " + SDL_GetError());
      // An empty entry must not stay behind, because the other functions use what they find
      // without a check.
      devices->erase(name);
      return nullptr;
    }
    SDL_PauseAudioDevice(device->id, 0);
  }
  auto listening = Make<Listening>(name, std::move(heard));
  std::lock_guard lock(device->mutex);
  device->listeners.push_back(listening.Get());
  return listening;
}

Own<Recording> Microphones::Record(const std::string& name, double seconds, int rate, bool loop) {
  auto recording = Make<Recording>(seconds, rate, loop);
  // The recording owns the listener and drops it in Stop, also when destroyed, so the plain
  // pointer does not outlive it.
  recording->listening_ =
      Listen(name, [into = recording.Get()](std::span<const float> samples, int from) { into->Write(samples, from); });
  return recording->listening_ ? recording : nullptr;
}

void Microphones::Play(const std::string& name, std::span<const float> samples, int rate) {
  std::unique_ptr<OpenDevice>& device = (*devices)[name];
  if (!device) device = std::make_unique<OpenDevice>();
  std::lock_guard lock(device->mutex);
  // Listeners are called on the caller's thread, with the caller's rate.
  for (const Listening* listening : device->listeners) listening->heard_(samples, rate);
}

void Microphones::PullOut(const std::string& name) { devices->erase(name); }
