/*
 * Takes a voice from the microphone to a stored file, and from a link back to a clip. Recording
 * has one shared slot, `running`: StartRecording() fills it, Level() and RecordedSeconds() look at
 * it, and StopRecording() empties it and trims the result. For playing, Load() fetches a clip, and
 * InTime() puts a limit on the wait, with `late` remembering the links that exceeded it. Length()
 * gives a duration even where no clip came.
 */
#include "app/activity/voices/QueltVoices.h"

#include <cmath>
#include <set>

#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/CreatorSounds.h"
#include "app/people/voice/QueltMicrophone.h"
#include "base/Workers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "engine/sound/Microphone.h"

namespace Quelt::Creator {

namespace {

constexpr float Silence = 0.01f;                     // a recording whose loudest moment is below
constexpr float Speech = 0.08f;                      // of the loudest moment: from here on somebody speaks
// 22050 / 6 is 3675 samples, a sixth of a second, so that soft beginnings and endings aren't cut
// off.
constexpr size_t Lead = QueltVoices::Frequency / 6;  // samples that are kept before and after
constexpr size_t Heard = 1024;                       // samples behind the level

struct Running {
  Own<Recording> recording;
  double started = 0;
};
PerRun<Running> running;
PerRun<std::set<std::string>> late;  // links of voices that didn't come in time, and may still be on their way

float Peak(std::span<const float> samples) {
  float peak = 0;
  for (const float sample : samples) peak = std::max(peak, std::abs(sample));
  return peak;
}

}  // namespace

bool QueltVoices::CanRecord() { return !Microphones::Names().empty(); }

bool QueltVoices::StartRecording() {
  if (Recording() || !CanRecord()) return false;
  using UI::QueltMicrophone;
  const std::string device = QueltMicrophone::SelectedIsAvailable() ? QueltMicrophone::Selected() : "";
  *running = {Microphones::Record(device, MaxSeconds, Frequency), Clock::RealTime()};
  // Asks the slot again, so a device that gave no recording counts as a failure.
  return Recording();
}

bool QueltVoices::Recording() { return static_cast<bool>(running->recording); }

float QueltVoices::RecordedSeconds() {
  return Recording() ? static_cast<float>(Clock::RealTime() - running->started) : 0;
}

float QueltVoices::Level() {
  // Until 1024 samples are there, about 46 ms, there isn't enough to look back on.
  if (!Recording() || running->recording->Position() < Heard) return 0;
  // Raised so that ordinary speech moves the meter: a peak of 0.4 already shows as full.
  return std::min(Peak(running->recording->Last(Heard)) * 2.5f, 1.0f);
}

std::vector<float> QueltVoices::StopRecording() {
  if (!Recording()) return {};
  // Taking the recording out of the slot makes Recording() false at once. The position is read
  // before Stop(), as it tells how much was filled: after two seconds about 44100 samples are
  // kept, and the rest is cut off.
  const Own<::Recording> recording = std::exchange(*running, {}).recording;
  const size_t position = recording->Position();
  recording->Stop();
  std::vector<float> samples = recording->Samples();
  if (position > 0) samples.resize(std::min(position, samples.size()));  // 0: it is full
  return Trim(samples);
}

std::vector<float> QueltVoices::Trim(std::span<const float> samples) {
  const float peak = Peak(samples);
  // Empty input has a peak of 0 and ends here, too. Past this line the loudest sample reaches the
  // limit itself, so both searches below find something. A peak of 0.5 gives a limit of 0.04.
  if (peak < Silence) return {};
  auto spoken = [limit = peak * Speech](float sample) { return std::abs(sample) >= limit; };
  const auto first = std::ranges::find_if(samples, spoken);
  const auto last = std::find_if(samples.rbegin(), samples.rend(), spoken).base();  // behind it
  const auto before = static_cast<size_t>(first - samples.begin()), after = static_cast<size_t>(samples.end() - last);
  // The margin is cut to what is there, so neither end leaves the samples.
  return {first - static_cast<ptrdiff_t>(std::min(before, Lead)), last + static_cast<ptrdiff_t>(std::min(after, Lead))};
}

Own<SoundClip> QueltVoices::Clip(std::vector<float> samples, int rate) {
  return Make<SoundClip>("voice", SoundData{1, rate, std::move(samples)});
}

Task<QueltWav::Sound> QueltVoices::Decode(std::string file) {
  return Workers::Run([file = std::move(file)] { return QueltWav::Read(file); });
}

Task<QueltLibraryFiles::Stored> QueltVoices::Store(std::string name, std::string bytes, std::string mime, float seconds,
                                                   QueltVoiceTrack track) {
  // Stored in whole milliseconds: 1.5 seconds become 1500.
  Json meta{{"durationMs", static_cast<int64_t>(std::nearbyint(seconds * 1000.0))}, {"tags", Json::array({"voice"})}};
  // Without frames the key is left out altogether.
  if (track.Count() > 0) meta["lipsync"] = {{"v", 1}, {"hz", QueltVoiceTrack::Hz}, {"frames", track.Write()}};
  return QueltLibraryFiles::Store({.name = name,
                                   .bytes = std::move(bytes),
                                   .type = "AUDIO",
                                   .mime = std::move(mime),
                                   .folder = "quelt/voices",
                                   .meta = meta.dump(),
                                   .title = name});
}

void QueltVoices::Keep(const std::string& link, Own<SoundClip> clip, std::string_view bytes) {
  if (link.empty()) return;
  if (clip) CreatorSounds::Keep(link, std::move(clip));
  if (CacheSystem* files = CacheSystem::Instance.Get(); files && !bytes.empty()) files->Keep(link, bytes);
}

std::string QueltVoices::LinkOf(const IVoiced& said, const std::string& language) {
  const auto link = said.sound.find(language);
  return link == said.sound.end() ? std::string() : link->second;
}

void QueltVoices::Prepare(const IVoiced& said, const std::string& language) {
  if (std::string link = LinkOf(said, language); !link.empty()) Load(std::move(link)).Forget();
}

Task<Own<SoundClip>> QueltVoices::Load(std::string link) {
  if (link.empty()) co_return nullptr;
  Own<SoundClip> clip = co_await CreatorSounds::Load(link);
  if (!clip) Log::Warning("[QueltVoices] Could not load a voice: " + link);
  co_return clip;
}

Task<Own<SoundClip>> QueltVoices::InTime(std::string link) {
  constexpr double Patience = 5;  // seconds
  const Task<Own<SoundClip>> voice = Load(link);
  // The load is polled once a frame instead of awaited, so this can give up on it while the load
  // itself goes on.
  for (const double until = Clock::RealTime() + Patience; !voice.Done();) {
    // A link that was late before isn't waited for again: unless its clip is ready at once, the
    // answer is none.
    if (late->contains(link) || Clock::RealTime() > until) {
      late->insert(link);
      co_return nullptr;
    }
    co_await NextFrame();
  }
  // It has come, so the link gets the full patience again next time.
  late->erase(link);
  co_return co_await voice;
}

float QueltVoices::Length(const SoundClip* clip, const IVoiced* said, const std::string& language, float otherwise) {
  // A clip of 0.05 seconds or less isn't believed; then the written length counts if it is above
  // 0, and after that `otherwise`.
  if (clip && clip->Seconds() > 0.05) return static_cast<float>(clip->Seconds());
  if (!said) return otherwise;
  const auto written = said->seconds.find(language);
  return written != said->seconds.end() && written->second > 0 ? written->second : otherwise;
}

}  // namespace Quelt::Creator
