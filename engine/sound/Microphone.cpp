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

struct Device {
  SDL_AudioDeviceID id = 0;
  std::mutex mutex;
  std::vector<Recording*> readers;
  ~Device() {
    if (id) SDL_CloseAudioDevice(id);
  }
};
PerRun<std::map<std::string, std::unique_ptr<Device>>> devices;

}  // namespace

Recording::Recording(double seconds, int rate, bool loop)
    : samples_(static_cast<size_t>(std::max(seconds * rate, 1.0))), rate_(rate), loop_(loop) {}

Recording::~Recording() { Stop(); }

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

std::vector<float> Recording::Last(size_t count) const {
  std::lock_guard lock(mutex_);
  count = std::min(count, samples_.size());
  std::vector<float> last(count);
  for (size_t i = 0; i < count; ++i) last[i] = samples_[(position_ + samples_.size() - count + i) % samples_.size()];
  return last;
}

void Recording::Stop() {
  for (auto& [name, device] : *devices) {
    std::lock_guard lock(device->mutex);
    std::erase(device->readers, this);
  }
  std::lock_guard lock(mutex_);
  running_ = false;
}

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
  if (!samples.empty()) before_ = samples.back();
}

std::vector<std::string> Microphones::Names() {
  std::vector<std::string> names;
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
    for (int i = 0; i < SDL_GetNumAudioDevices(1); ++i) {
      if (const char* name = SDL_GetAudioDeviceName(i, 1)) names.push_back(name);
    }
  }
  for (const auto& [name, device] : *devices) {
    if (!name.empty() && std::find(names.begin(), names.end(), name) == names.end()) names.push_back(name);
  }
  return names;
}

Own<Recording> Microphones::Record(const std::string& name, double seconds, int rate, bool loop) {
  std::unique_ptr<Device>& device = (*devices)[name];
  if (!device) {
    device = std::make_unique<Device>();
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    SDL_AudioSpec wanted{}, got;
    wanted.freq = Rate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 1;
    wanted.samples = 512;
    wanted.userdata = device.get();
    wanted.callback = [](void* self, Uint8* bytes, int size) {
      Device& heard = *static_cast<Device*>(self);
      std::lock_guard lock(heard.mutex);
      std::span<const float> samples(reinterpret_cast<const float*>(bytes), static_cast<size_t>(size) / sizeof(float));
      for (Recording* reader : heard.readers) reader->Write(samples, Rate);
    };
    device->id = SDL_OpenAudioDevice(name.empty() ? nullptr : name.c_str(), 1, &wanted, &got, 0);
    if (!device->id) {
      Log::Warning("[Sound] The microphone \"" + name + "\" can't be opened: " + SDL_GetError());
      devices->erase(name);
      return nullptr;
    }
    SDL_PauseAudioDevice(device->id, 0);
  }
  auto recording = Make<Recording>(seconds, rate, loop);
  std::lock_guard lock(device->mutex);
  device->readers.push_back(recording.Get());
  return recording;
}

void Microphones::Play(const std::string& name, std::span<const float> samples, int rate) {
  std::unique_ptr<Device>& device = (*devices)[name];
  if (!device) device = std::make_unique<Device>();
  std::lock_guard lock(device->mutex);
  for (Recording* reader : device->readers) reader->Write(samples, rate);
}
