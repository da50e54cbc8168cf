/*
 * Makes clips whose samples are worked out by a worker while the clip itself is handed back at
 * once, still Loading. Both ways, decoding a file and calling a maker, go through Loader, which
 * later fills in the data and sets the state.
 */
#include "engine/sound/SoundClip.h"

#include "base/Workers.h"

struct SoundClip::Loader {
  struct Result {
    std::shared_ptr<const SoundData> data;
    std::string problem;
  };
  // The coroutine takes its own hold on the clip, so the clip outlives the work even if the caller
  // drops it.
  static Task<> Run(Own<SoundClip> clip, std::function<Result()> make) {
    Result result = co_await Workers::Run(std::move(make));
    if (result.problem.empty()) {
      clip->data_ = std::move(result.data);
      clip->state_ = State::Loaded;
    } else {
      Log::Warning("[Sound] " + clip->name + " can't be played: " + result.problem);
      clip->state_ = State::Failed;
    }
  }
  static Own<SoundClip> Begin(std::string name, std::function<Result()> make) {
    Own<SoundClip> clip(new SoundClip(std::move(name)));
    Run(clip, std::move(make)).Forget();
    return clip;
  }
};

SoundClip::SoundClip(std::string name, SoundData data)
    : name(std::move(name)), data_(std::make_shared<const SoundData>(std::move(data))), state_(State::Loaded) {}

Own<SoundClip> SoundClip::Load(std::string name, std::vector<uint8_t> file) {
  // The bytes move into the job, because Decode sees them just through a span.
  return Loader::Begin(std::move(name), [file = std::move(file)] {
    auto data = std::make_shared<SoundData>();
    std::string problem = SoundData::Decode(file, *data);
    return Loader::Result{data, problem};
  });
}

Own<SoundClip> SoundClip::Made(std::string name, std::function<std::shared_ptr<const SoundData>()> make) {
  return Loader::Begin(std::move(name), [make = std::move(make)] { return Loader::Result{make(), ""}; });
}
