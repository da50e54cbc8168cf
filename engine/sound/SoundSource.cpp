/*
 * Ties the sound sources of a scene to voices in one mixer. A source keeps just voice ids;
 * Sounds::Frame updates the active sources, and Update passes their present settings on through
 * Mixer::Change, which also tells when a voice has ended. With a device open, SDL's thread pulls
 * the sound out of the mixer; without one, Frame mixes into a buffer that nobody hears, so that
 * sounds still advance and end. Begin must have hooked up Frame for any of this to go on.
 */
#include "engine/sound/SoundSource.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "base/PerRun.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/sound/StageVoice.h"

namespace {

// Closes the device before the mixer goes.
struct Output {
  Mixer mixer;
  SDL_AudioDeviceID device = 0;
  std::vector<Ref<SoundSource>> sources;
  std::vector<Ref<SoundListener>> listeners;
  std::vector<float> silence;
  double owed = 0;  // samples that the frames have not mixed yet
  float volume = 1;
  ~Output() {
    if (device) SDL_CloseAudioDevice(device);
  }
};
PerRun<Output> output;

constexpr size_t MostVoices = 64;

}  // namespace

// ---- sources

Mixer::Voice SoundSource::NewVoice() const {
  // The caller still has to set the gain and either data or a feed; the mixer needs one of the
  // two.
  Mixer::Voice voice;
  voice.pitch = std::clamp(pitch, 0.0f, 10.0f);
  voice.loop = loop;
  // A fully spatial sound is made mono first, or its own left and right would fight with its
  // place.
  voice.spread = 1 - std::clamp(spatial, 0.0f, 1.0f);
  voice.heldByPause = !playWhilePaused;
  return voice;
}

// Constant loudness from left to right; somewhat less of what comes from behind, as the ear hears it.
std::array<float, 2> SoundSource::Gain(float own) const {
  // The own volume times distance and direction, per ear. With a spatial of 0.5, half of it stays
  // unplaced and equally loud on both sides.
  float level = mute ? 0 : std::max(own, 0.0f);
  SoundListener* listener = Sounds::Listener();
  const Node* ear = listener ? &listener->node() : nullptr;
  // A node with a StageVoice is heard from the stage's ear, when there is one, instead of the
  // listener.
  if (StageVoice::ear && node().Get<StageVoice>()) ear = StageVoice::ear.Get();
  if (spatial <= 0 || !ear) return {level, level};
  Vector3 way = node().position() - ear->position();
  float distance = way.Length(), near = std::max(minDistance, 0.01f), far = std::max(maxDistance, near);
  float heard = 1;
  if (rollOff == RollOff::Linear) {
    // From 1 to 11, a distance of 6 gives 0.5. Equal distances would divide by zero, so they make
    // a hard edge instead.
    heard = far > near ? 1 - std::clamp((distance - near) / (far - near), 0.0f, 1.0f) : distance <= near;
  } else {
    // With a near of 1, a distance of 4 gives 0.25; beyond far it gets no quieter.
    heard = near / std::clamp(distance, near, far);
  }
  Vector3 local = ear->rotation().Inverse() * way.Unit();
  // Fully to the right gives 0.85, so the far ear still hears a little. Closer than near, the
  // sound moves towards the middle, so it does not leap across when one walks through it.
  float side = std::clamp(local.x, -1.0f, 1.0f) * 0.85f * std::min(distance / near, 1.0f);
  // Straight behind, where z is -1, leaves 0.85 of the loudness.
  if (local.z < 0) heard *= 1 + 0.15f * local.z;
  float angle = (side + 1) * Pi / 4, space = std::min(spatial, 1.0f), plain = 1 - space;
  // Makes up for the cosine of 45 degrees, so a sound straight ahead keeps its level on both
  // sides. At a side of 0.85 the gains are about 0.17 and 1.40.
  constexpr float Middle = 1.41421356f;
  return {level * (plain + space * heard * std::cos(angle) * Middle),
          level * (plain + space * heard * std::sin(angle) * Middle)};
}

void SoundSource::OnEnable() {
  output->sources.push_back(this);
  if (playOnStart) Play();
}

void SoundSource::Play() {
  Playing& now = *now_;
  if (!ActiveAndEnabled()) return;
  // A paused voice goes on where it stood; otherwise Play starts afresh.
  if (now.paused && now.voice) {
    now.paused = false;
    output->mixer.Change(now.voice, [](Mixer::Voice& voice) { voice.paused = false; });
    return;
  }
  // The old voice fades out by itself while the new one starts. Its id is cleared here because the
  // return below may leave without a new one.
  if (now.voice) output->mixer.Remove(std::exchange(now.voice, 0));
  now.paused = false;
  // Update calls Play again once loading is over.
  now.waiting = !now.feed && clip && clip->state() == SoundClip::State::Loading;
  Mixer::Voice voice = NewVoice();
  voice.gain = Gain(volume);
  if (now.feed) {
    voice.feed = now.feed;
  } else if (clip && clip->data()) {
    voice.data = clip->data();
    // The time set while nothing sounded is used up by this start.
    voice.position = std::exchange(now.time, 0) * voice.data->rate;
  } else {
    return;
  }
  now.voice = output->mixer.Add(std::move(voice));
}

void SoundSource::Pause() {
  Playing& now = *now_;
  // Pausing during loading calls off the start.
  now.waiting = false;
  if (!now.voice) return;
  // Stays false if the voice had already ended, so that the next Play starts a new one.
  now.paused = output->mixer.Change(now.voice, [](Mixer::Voice& voice) { voice.paused = true; });
}

void SoundSource::Stop() {
  Playing& now = *now_;
  if (now.voice) output->mixer.Remove(now.voice);
  for (const Once& once : now.once) output->mixer.Remove(once.id);
  now.voice = 0;
  now.once.clear();
  now.paused = now.waiting = false;
  now.time = 0;
}

bool SoundSource::playing() const {
  const Playing& now = *now_;
  // A voice held by the global pause still counts as playing.
  return now.waiting || (now.voice && !now.paused && output->mixer.Time(now.voice) >= 0);
}

double SoundSource::time() const {
  const Playing& now = *now_;
  double time = now.voice ? output->mixer.Time(now.voice) : now.time;
  if (time < 0) return 0;
  double length = clip ? clip->Seconds() : 0;
  // A looping voice may run past its end while silent, so the time is wrapped here: 12 s in a clip
  // of 5 s is 2 s.
  return loop && length > 0 && !now.feed ? std::fmod(time, length) : time;
}

void SoundSource::SetTime(double seconds) {
  Playing& now = *now_;
  // A clip still loading has a length of 0, so the time becomes 0 as well.
  seconds = std::clamp(seconds, 0.0, clip ? clip->Seconds() : 0.0);
  bool sounding = now.voice && output->mixer.Change(now.voice, [&](Mixer::Voice& voice) {
    if (voice.data) voice.position = seconds * voice.data->rate;
  });
  if (!sounding) now.time = seconds;
}

void SoundSource::PlayOnce(const SoundClip& sound, float own) {
  if (!ActiveAndEnabled() || !sound.data()) return;
  Mixer::Voice voice = NewVoice();
  voice.data = sound.data();
  voice.loop = false;
  voice.gain = Gain(volume * own);
  // The own volume is kept so that Update can follow later changes of the source's volume. Pause
  // leaves these voices alone; Stop ends them.
  now_->once.push_back({output->mixer.Add(std::move(voice)), own});
}

void SoundSource::SetFeed(std::shared_ptr<SoundFeed> feed) {
  // The old voice must go first, since it still plays the former clip or feed. The new feed waits
  // for Play.
  Stop();
  now_->feed = std::move(feed);
}

void SoundSource::Update() {
  Playing& now = *now_;
  if (now.waiting && clip && clip->state() != SoundClip::State::Loading) Play();
  Mixer& mixer = output->mixer;
  auto follow = [&](float own) {
    // The gain is worked out when the function is made, before Change takes the mixer's lock, so
    // the sound thread waits less.
    return [this, gain = Gain(own)](Mixer::Voice& voice) {
      voice.gain = gain;
      voice.pitch = std::clamp(pitch, 0.0f, 10.0f);
      voice.spread = 1 - std::clamp(spatial, 0.0f, 1.0f);
      voice.heldByPause = !playWhilePaused;
    };
  };
  if (now.voice) {
    auto main = follow(volume);
    bool there = mixer.Change(now.voice, [&](Mixer::Voice& voice) {
      main(voice);
      voice.loop = loop;
    });
    if (!there) {
      now.voice = 0;
      now.paused = false;
    }
  }
  // Sounds that have ended are no longer found by the mixer and drop off the list.
  std::erase_if(now.once, [&](const Once& once) { return !mixer.Change(once.id, follow(volume * once.volume)); });
}

// ---- listeners

void SoundListener::OnEnable() { output->listeners.push_back(this); }
void SoundListener::OnDisable() {
  std::erase_if(output->listeners, [this](const auto& listener) { return listener == this; });
}

SoundListener* Sounds::Listener() {
  // The listener enabled last is the one that hears; when it goes, the one before takes over.
  auto& all = output->listeners;
  while (!all.empty() && !all.back()) all.pop_back();
  return all.empty() ? nullptr : all.back().Get();
}

// ---- the way out

void Sounds::Begin() { Loop::Now().beforeCanvases.Listen(Action<>(&Sounds::Frame)); }
Mixer& Sounds::mixer() { return output->mixer; }
float Sounds::Volume() { return output->volume; }
void Sounds::SetPaused(bool paused) { output->mixer.SetPaused(paused); }
void Sounds::SetVolume(float volume) {
  output->volume = std::clamp(volume, 0.0f, 1.0f);
  output->mixer.SetVolume(output->volume);
}

bool Sounds::Heard() { return output->device != 0; }

void Sounds::OpenDevice() {
  if (output->device) return;
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
    SDL_AudioSpec wanted{}, got;
    wanted.freq = Mixer::Rate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = 512;
    wanted.userdata = &output->mixer;
    wanted.callback = [](void* mixer, Uint8* into, int size) {
      // SDL counts in bytes: 4096 of them are 1024 floats, or 512 stereo frames.
      static_cast<Mixer*>(mixer)->Mix({reinterpret_cast<float*>(into), static_cast<size_t>(size) / sizeof(float)});
    };
    output->device = SDL_OpenAudioDevice(nullptr, 0, &wanted, &got, 0);
  }
  if (!output->device) {
    Log::Warning(std::string("[Sound] No sound device, so the program runs silently: ") + SDL_GetError());
    // The device stays 0, so Frame keeps mixing and a later call tries again.
    return;
  }
  output->mixer.SetLive(true);
  SDL_PauseAudioDevice(output->device, 0);
}

void Sounds::Frame() {
  Output& now = output;
  std::erase_if(now.sources, [](const auto& source) { return !source || !source->ActiveAndEnabled(); });
  for (size_t i = 0; i < now.sources.size(); ++i) now.sources[i]->Update();
  // The least important fall silent when there are too many.
  if (now.mixer.Count() > MostVoices) {
    // Looping sources are spared, since a loop that was stopped would not come back by itself.
    std::vector<SoundSource*> sounding;
    for (const auto& source : now.sources) {
      if (source->now_->voice && !source->loop) sounding.push_back(source.Get());
    }
    // The highest priority number is stopped first; equal ones keep the order of the list.
    std::stable_sort(sounding.begin(), sounding.end(), [](auto* a, auto* b) { return a->priority > b->priority; });
    for (size_t i = 0; i < std::min(sounding.size(), now.mixer.Count() - MostVoices); ++i) sounding[i]->Stop();
  }
  if (now.device) return;
  // At 60 frames a second this adds 800. At 144 it adds 333.33: 333 are mixed and the rest is
  // carried over.
  now.owed += Clock::RealDelta() * Mixer::Rate;
  size_t frames = static_cast<size_t>(std::min(now.owed, 1.0 * Mixer::Rate));
  // After a stall of over a second, one second is mixed and the remainder forgotten, so there is
  // no long catching up.
  now.owed = now.owed > Mixer::Rate ? 0 : now.owed - static_cast<double>(frames);
  now.silence.resize(frames * 2);
  if (frames) now.mixer.Mix(now.silence);
}
