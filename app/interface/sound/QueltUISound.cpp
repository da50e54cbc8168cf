/*
 * Plays the cues of the interface through one kept source that is made on first use. Play asks
 * Synthesised for the clip, which is computed from a table entry the first time and then kept for
 * the run. The volume is that of the Ui bus, times that of the cue. The emitters pass through the
 * same two functions and then raise their own event.
 */
#include "app/interface/sound/QueltUISound.h"

#include <algorithm>
#include <cmath>

#include "app/interface/sound/QueltAudio.h"
#include "base/Numbers.h"
#include "base/PerRun.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

namespace {

// One slot for each cue, filled by Synthesised.
struct SoundState {
  Ref<SoundSource> source;
  std::array<Own<SoundClip>, 9> synthesised;
};
PerRun<SoundState> sounds;

SoundSource& Source() {
  if (!sounds->source) {
    sounds->source =
        Scenes::Kept().Add("QueltUISound").Add<SoundSource>([](SoundSource& source) { source.playWhilePaused = true; });
  }
  return *sounds->source;
}

struct ControlTone {
  const char* name;
  float from, to, seconds, decay;
};
struct Chord {
  const char* name;
  float first, second, later, seconds;  // the second note begins that much later
};
// In the order of QueltUICue: these are its first five cues, and the chords below are the other
// four. A larger decay makes a tone die away more slowly.
constexpr std::array<ControlTone, 5> tones{{{"ui_hover", 2100, 2100, 0.035f, 0.35f},
                                            {"ui_click", 1150, 1500, 0.055f, 0.9f},
                                            {"ui_toggle", 780, 980, 0.06f, 0.8f},
                                            {"ui_open", 620, 1080, 0.13f, 0.7f},
                                            {"ui_close", 1080, 620, 0.13f, 0.7f}}};
constexpr std::array<Chord, 4> chords{{{"ui_success", 880, 1318.5f, 0.08f, 0.32f},
                                       {"ui_warning", 740, 740, 0.12f, 0.28f},
                                       {"ui_error", 420, 280, 0.09f, 0.34f},
                                       {"ui_notify", 1046.5f, 1568, 0.07f, 0.4f}}};
constexpr float FadeIn = 176.4f;  // samples: 4 ms

size_t Samples(double seconds) { return static_cast<size_t>(Numbers::Round(seconds * QueltUISound::SampleRate)); }

std::vector<float> Make(const ControlTone& tone) {
  std::vector<float> samples(std::max<size_t>(Samples(tone.seconds), 16));
  double phase = 0;
  for (size_t i = 0; i < samples.size(); ++i) {
    auto at = static_cast<float>(i), share = at / static_cast<float>(samples.size());
    // The phase is summed up sample by sample, so the pitch can glide from one frequency to the
    // other without a jump in the wave.
    phase += 2 * Pi * Lerp(tone.from, tone.to, share) / QueltUISound::SampleRate;
    // The decay is measured against the length of the tone: with 0.9, the end is at about 0.4
    // percent. The lower bound of 0.02 prevents a division by zero.
    samples[i] = static_cast<float>(std::sin(phase)) * std::exp(-5 * share / std::max(tone.decay, 0.02f)) *
                 std::min(at / FadeIn, 1.0f);
  }
  return samples;
}

std::vector<float> Make(const Chord& chord) {
  std::vector<float> samples(std::max<size_t>(Samples(chord.seconds), 16));
  for (auto [frequency, begins] : {std::pair{chord.first, 0.0f}, {chord.second, chord.later}}) {
    double phase = 0;
    // A note that begins at 0.08 seconds starts at sample 3528 and is added to the first, which is
    // still sounding.
    size_t first = Samples(begins);
    for (size_t i = first; i < samples.size(); ++i) {
      auto seconds = static_cast<float>(i - first) / QueltUISound::SampleRate;
      phase += 2 * Pi * frequency / QueltUISound::SampleRate;
      // Halved, so that the two notes together stay within -1 and 1.
      samples[i] += static_cast<float>(std::sin(phase)) * std::exp(-9 * seconds) * std::min(seconds / 0.004f, 1.0f) / 2;
    }
  }
  return samples;
}

// A sound that is cut off would click: the last few milliseconds fade to silence.
void Soften(std::vector<float>& samples) {
  // At most 220 samples, about 5 ms, and never more than a quarter of a short sound. The very last
  // sample becomes zero.
  size_t count = std::min<size_t>(samples.size() / 4, 220);
  for (size_t i = 0; i < count; ++i)
    samples[samples.size() - 1 - i] *= static_cast<float>(i) / static_cast<float>(count);
}

}  // namespace

float QueltUISound::DefaultVolume(QueltUICue cue) {
  // In the order of QueltUICue.
  static constexpr std::array<float, 9> volumes{0.22f, 0.5f, 0.42f, 0.4f, 0.35f, 0.5f, 0.5f, 0.6f, 0.5f};
  auto index = static_cast<size_t>(cue);
  return index < volumes.size() ? volumes[index] : 0.5f;
}

const SoundClip& QueltUISound::Synthesised(QueltUICue cue) {
  // Numbers beyond the last cue, and negative ones, which become huge as size_t, end at Notify.
  // Warning is 6, so it takes chords[1].
  size_t index = std::min(static_cast<size_t>(cue), tones.size() + chords.size() - 1);
  Own<SoundClip>& clip = sounds->synthesised[index];
  if (!clip) {
    bool tone = index < tones.size();
    std::vector<float> samples = tone ? Make(tones[index]) : Make(chords[index - tones.size()]);
    Soften(samples);
    // The global Make has to be named with its colons, since the two functions above hide it here.
    clip = ::Make<SoundClip>(tone ? tones[index].name : chords[index - tones.size()].name,
                             SoundData{1, SampleRate, std::move(samples)});
  }
  return *clip;
}

void QueltUISound::Play(QueltUICue cue) {
  float volume = QueltAudio::Effective(QueltAudioBus::Ui);
  // When the bus is silent, neither the source nor the clip is made. A click at the default
  // volumes plays at 0.15 * 0.5 = 0.075.
  if (volume <= 0.001f) return;
  Source().PlayOnce(Synthesised(cue), std::clamp(volume * DefaultVolume(cue), 0.0f, 1.0f));
}

void QueltUISound::PlayClip(const SoundClip* clip, float volume) {
  float ui = QueltAudio::Effective(QueltAudioBus::Ui);
  if (clip && ui > 0.001f) Source().PlayOnce(*clip, std::clamp(ui * volume, 0.0f, 1.0f));
}

void QueltSoundEmitter::Play(QueltUICue cue) {
  QueltUISound::Play(cue);
  // Raised even if the bus was silent and nothing was heard.
  onPlayed();
}

void QueltSoundEmitter::PlayCustom() {
  QueltUISound::PlayClip(customClip.Get(), customVolume);
  onPlayed();
}

}  // namespace Quelt::UI
