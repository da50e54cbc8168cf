/*
 * Loads sounds by link, shares them through a map of tasks and plays them at a place in the scene.
 * Load joins a running or finished task, or starts Fetch, and afterwards lets Trim shrink what is
 * unused. PlayAt runs Play on its own, which loads, waits for decoding and removes its node after
 * the sound.
 */
#include "app/files/pictures/CreatorSounds.h"

#include "app/backend/client/ApiConnection.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::Creator {

namespace {

struct Kept {
  Task<Own<SoundClip>> clip;
  uint64_t asked = 0;  // the higher, the later
};
PerRun<std::map<std::string, Kept>> clips;
PerRun<uint64_t> asked{0};

// Lets go of what nobody uses and nobody asked for the longest.
void Trim() {
  std::vector<std::pair<uint64_t, std::map<std::string, Kept>::iterator>> unused;
  for (auto kept = clips->begin(); kept != clips->end(); ++kept) {
    if (!kept->second.clip.Done() || kept->second.clip.Failed()) continue;
    const Own<SoundClip> clip = kept->second.clip.Result();
    if (clip && clip->data() && clip->owners() == 2)
      unused.emplace_back(kept->second.asked, kept);  // here, and the task
  }
  // Newest first, so the running total below spares what was asked for last. Unused clips of 40,
  // 30 and 10 MB give totals of 40, 70 and 80: against 64, the last two go.
  std::ranges::sort(unused, std::greater(), [](const auto& entry) { return entry.first; });
  size_t bytes = 0;
  for (const auto& [when, kept] : unused) {
    bytes += kept->second.clip.Result()->data()->samples.size() * sizeof(float);
    if (bytes > CreatorSounds::MostUnused) clips->erase(kept);
  }
}

Task<Own<SoundClip>> Fetch(std::string link) {
  ApiConnection* api = ApiConnection::Instance.Get();
  if (!api) co_return nullptr;
  Reading<ApiConnection::Sound> sound = co_await api->getAudioFromLink(std::move(link));
  co_return sound ? sound->clip : nullptr;
}

constexpr double Patience = 10;                 // seconds for decoding
constexpr float Nearest = 1.5f, Farthest = 25;  // metres

Task<> Play(std::string link, Vector3 place, float volume) {
  const Own<SoundClip> clip = co_await CreatorSounds::Load(std::move(link));
  if (!clip) co_return;
  // Loading yields a clip that may still be decoding; after ten seconds without a result the sound
  // is dropped.
  for (const double end = Clock::RealTime() + Patience; clip->state() == SoundClip::State::Loading;) {
    if (Clock::RealTime() > end) co_return;
    co_await NextFrame();
  }
  Node& node = Scenes::Active().Add("CreatorSound");
  node.SetPosition(place);
  // Something else may destroy the node while it sounds, so the end checks this reference first.
  const Ref<Node> sounding(node);
  node.Add<SoundSource>([&](SoundSource& source) {
        source.clip = clip;
        source.volume = std::clamp(volume, 0.0f, 1.0f);
        source.spatial = 1;
        source.minDistance = Nearest;
        source.maxDistance = Farthest;
        source.rollOff = SoundSource::RollOff::Linear;
      })
      .Play();
  const auto length = static_cast<float>(clip->Seconds());
  // A clip of 2 seconds keeps its node for 2.2; one that reports 0.05 or less keeps it for 30.2.
  co_await Seconds((length > 0.05f ? length : 30) + 0.2f);
  if (sounding) Destroy(*sounding);
}

}  // namespace

void CreatorSounds::PlayAt(const std::string& link, Vector3 place, float volume) {
  if (!link.empty()) Play(link, place, volume).Forget();
}

Task<Own<SoundClip>> CreatorSounds::Load(std::string link) {
  if (link.empty()) co_return nullptr;
  Kept& kept = (*clips)[link];
  kept.asked = ++*asked;
  // A failed or empty result is fetched anew, while a task still running is joined.
  if (!kept.clip || kept.clip.Failed() || (kept.clip.Done() && !kept.clip.Result())) kept.clip = Fetch(std::move(link));
  // Waits on a copy of the task, because Keep or Trim may replace or erase the entry meanwhile.
  Own<SoundClip> clip = co_await Task(kept.clip);
  Trim();
  co_return clip;
}

void CreatorSounds::Keep(const std::string& link, Own<SoundClip> clip) {
  TaskSource<Own<SoundClip>> here;
  here.Complete(std::move(clip));
  (*clips)[link] = {here.task(), ++*asked};
}

}  // namespace Quelt::Creator
