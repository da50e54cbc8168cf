#pragma once
#include <functional>
#include <string>

#include "base/Object.h"
#include "engine/sound/SoundData.h"

// A sound that sources play: made from samples, or from a file that is decoded while frames go on.
class SoundClip final : public Object {
 public:
  enum class State { Loading, Loaded, Failed };

  SoundClip(std::string name, SoundData data);
  // Makes a clip from a file's bytes. A file that can't be played becomes Failed, with one line in the log.
  static Own<SoundClip> Load(std::string name, std::vector<uint8_t> file);
  // Makes a clip from samples that are computed while frames go on.
  static Own<SoundClip> Made(std::string name, std::function<std::shared_ptr<const SoundData>()> make);

  const std::string name;
  State state() const { return state_; }
  const std::shared_ptr<const SoundData>& data() const { return data_; }
  double Seconds() const { return data_ ? data_->Seconds() : 0; }

 private:
  struct Loader;
  explicit SoundClip(std::string name) : name(std::move(name)) {}
  std::shared_ptr<const SoundData> data_;
  State state_ = State::Loading;
};
