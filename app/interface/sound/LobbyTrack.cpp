/*
 * Composes the lobby's music as stereo samples by summing sine voices in one buffer. Compose walks
 * a table of chords and one of chimes and hands each note to Pad or Bell, which work out its
 * samples and mix them in through Tape::Add. Find wraps the result in a clip.
 */
#include "app/interface/sound/LobbyTrack.h"

#include <array>
#include <cmath>

#include "base/Math.h"

namespace Quelt::UI {

namespace {

constexpr int Rate = 16000;                  // there is nothing above 3 kHz in it
// Eight bars of 8 seconds make 64 seconds, or 1,024,000 frames. Compose gives each bar one chord,
// so a ninth would land on top of the first unless Length grew, too.
constexpr double Bar = 8, Length = 8 * Bar;  // seconds

double Pitch(int note) { return 440 * std::pow(2, (note - 69) / 12.0); }  // 69: the a above middle c

// Everything is written round the loop's end, so that it has no seam.
struct Tape {
  // Left and right alternate, so a frame takes two floats. It must stay above frames, which is
  // initialised from it.
  SoundData data{2, Rate, std::vector<float>(static_cast<size_t>(Length* Rate) * 2)};
  size_t frames = data.Frames();
  void Add(size_t frame, float left, float right) {
    // Past the end it goes on at the start: frame 1,024,010 becomes frame 10, whose left sample
    // has index 20.
    size_t at = (frame < frames ? frame : frame % frames) * 2;
    data.samples[at] += left;
    data.samples[at + 1] += right;
  }
};

// A tone as a point that goes round a circle: a few products a sample instead of a sine.
struct Tone {
  float sine, cosine, turnSine, turnCosine;
  Tone(double frequency, double phase)
      : sine(static_cast<float>(std::sin(phase))),
        cosine(static_cast<float>(std::cos(phase))),
        turnSine(static_cast<float>(std::sin(2 * Pi * frequency / Rate))),
        turnCosine(static_cast<float>(std::cos(2 * Pi * frequency / Rate))) {}
  void Step() {
    // The new cosine still needs the old sine, so the new one waits here.
    float next = sine * turnCosine + cosine * turnSine;
    cosine = cosine * turnCosine - sine * turnSine;
    sine = next;
  }
};

// A voice that swells and fades, of three strings that are slightly out of tune with one another.
void Pad(Tape& tape, double begins, double seconds, int note, float level, float place) {
  auto count = static_cast<size_t>(seconds * Rate), first = static_cast<size_t>(begins * Rate);
  for (int string = -1; string <= 1; ++string) {
    // The outer strings are 0.21 percent flat and sharp, about 0.9 Hz at 440 Hz, which gives a
    // slow beating.
    Tone tone(Pitch(note) * (1 + 0.0021 * string), string + 2 + note * 2.3);
    float side = Clamp01(place + 0.25f * static_cast<float>(string));
    float left = std::cos(side * Pi / 2) * level, right = std::sin(side * Pi / 2) * level, swell = 0;
    for (size_t i = 0; i < count; ++i) {
      // The envelope is renewed every 32 samples, or 2 ms, to save work. It rises over the first
      // 35 percent and falls over the last 45.
      if (i % 32 == 0) {
        float share = static_cast<float>(i) / static_cast<float>(count);
        swell = SmoothStep(0, 0.35f, share) * (1 - SmoothStep(0.55f, 1, share));
      }
      tone.Step();
      // The sines of twice and three times the angle follow from sine and cosine, so the overtones
      // need no Tone of their own.
      float second = 2 * tone.sine * tone.cosine, third = tone.sine * (3 - 4 * tone.sine * tone.sine);
      float sound = (tone.sine + swell * (0.28f * second + 0.1f * third)) * swell;
      tape.Add(first + i, sound * left, sound * right);
    }
  }
}

void Bell(Tape& tape, double begins, int note, float level, float place) {
  auto count = static_cast<size_t>(5 * Rate), first = static_cast<size_t>(begins * Rate);
  float step = static_cast<float>(Pitch(note) / Rate) * 2 * Pi;
  for (size_t i = 0; i < count; ++i) {
    auto t = static_cast<float>(i);
    float seconds = t / Rate, begin = std::min(seconds / 0.012f, 1.0f);
    float sound =
        std::sin(step * t) * std::exp(-1.5f * seconds) + 0.22f * std::sin(step * 2.01f * t) * std::exp(-3.2f * seconds);
    // The last of the five seconds fades to nothing, so that the bell does not end in a click.
    float value = sound * begin * level * (1 - SmoothStep(4, 5, seconds));
    tape.Add(first + i, value * (1 - place), value * place);
    // 6000 frames, or 375 ms, later, with the sides exchanged.
    tape.Add(first + i + Rate * 3 / 8, value * place * 0.35f, value * (1 - place) * 0.35f);  // the room answers
  }
}

}  // namespace

SoundData LobbyTrack::Compose() {
  // D major and its neighbours, each chord held for two bars less a breath.
  static constexpr std::array<std::array<int, 5>, 8> chords{{{38, 57, 62, 66, 69},
                                                             {38, 57, 62, 64, 69},
                                                             {43, 59, 62, 66, 71},
                                                             {43, 57, 62, 67, 71},
                                                             {47, 59, 62, 66, 69},
                                                             {45, 57, 61, 64, 71},
                                                             {43, 55, 62, 66, 69},
                                                             {45, 57, 62, 64, 69}}};
  struct Chime {
    float beat;
    int note;
  };
  static constexpr std::array<Chime, 14> chimes{{{1.5f, 81},
                                                 {4, 78},
                                                 {13, 85},
                                                 {15.5f, 81},
                                                 {22, 83},
                                                 {23, 86},
                                                 {30.5f, 78},
                                                 {33.5f, 81},
                                                 {38, 90},
                                                 {45.5f, 83},
                                                 {47, 80},
                                                 {52, 86},
                                                 {55, 81},
                                                 {60.5f, 78}}};
  Tape tape;
  for (size_t bar = 0; bar < chords.size(); ++bar) {
    for (size_t voice = 0; voice < 5; ++voice) {
      float level = voice == 0 ? 0.085f : 0.036f;
      // A voice sounds for 12.4 seconds and so overlaps the next chord. The last chord begins at
      // 56 seconds and rings until about 69.3, which Tape puts into the first 5.3 seconds of the
      // loop.
      Pad(tape, static_cast<double>(bar) * Bar + 0.23 * static_cast<double>(voice), Bar * 1.55, chords[bar][voice],
          level, 0.2f + 0.15f * static_cast<float>(voice));
    }
  }
  for (size_t i = 0; i < chimes.size(); ++i) Bell(tape, chimes[i].beat, chimes[i].note, 0.05f, i % 2 ? 0.3f : 0.7f);
  return tape.data;
}

Own<SoundClip> LobbyTrack::Find(std::string_view path) {
  return SoundClip::Made(std::string(path), [] {
    // Initialised once, even if several threads come here together; later calls share the same
    // samples. The path names the clip but does not choose the music.
    static const auto once = std::make_shared<const SoundData>(Compose());
    return once;
  });
}

}  // namespace Quelt::UI
