#include "engine/sound/SoundClip.h"

#include "base/Workers.h"

struct SoundClip::Loader {
  struct Result {
    SoundData data;
    std::string problem;
  };
  static Task<> Run(Own<SoundClip> clip, std::vector<uint8_t> file) {
    Result result = co_await Workers::Run([file = std::move(file)] {
      Result decoded;
      decoded.problem = SoundData::Decode(file, decoded.data);
      return decoded;
    });
    if (result.problem.empty()) {
      clip->data_ = std::make_shared<const SoundData>(std::move(result.data));
      clip->state_ = State::Loaded;
    } else {
      Log::Warning("[Sound] " + clip->name + " can't be played: " + result.problem);
      clip->state_ = State::Failed;
    }
  }
};

SoundClip::SoundClip(std::string name, SoundData data)
    : name(std::move(name)), data_(std::make_shared<const SoundData>(std::move(data))), state_(State::Loaded) {}

Own<SoundClip> SoundClip::Load(std::string name, std::vector<uint8_t> file) {
  Own<SoundClip> clip(new SoundClip(std::move(name)));
  Loader::Run(clip, std::move(file)).Forget();
  return clip;
}
