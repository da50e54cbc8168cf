#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/device/Texture.h"
#include "engine/film/FilmReader.h"
#include "engine/scene/Node.h"
#include "engine/sound/SoundSource.h"

// Shows a film on a texture, in step with its sound.
class FilmPlayer final : public Component {
 public:
  enum class Sound { None, Direct, Source };

  std::string address;      // a file or an http address
  std::string certificate;  // the only one to trust there; empty: those of the system
  Own<Texture> target;      // made in the film's size where there is none
  int longest = 1920;       // pixels along a side that are worth showing
  Sound sound = Sound::Direct;
  Ref<SoundSource> source;  // for Sound::Source
  float volume = 1;
  float speed = 1;  // a little more or less gets it to where others are; its sound goes with it
  bool mute = false, loop = false, playOnStart = false;
  bool skipLate = true;       // pictures whose time has passed are left out
  bool tellPictures = false;  // whether `pictureReady` is raised

  Event<> prepared;
  Event<std::string> failed;    // what is wrong
  Event<> seeked;               // the texture shows the new place
  Event<int64_t> pictureReady;  // its number
  Event<> finished;             // reached the end, also when it begins again

  // Opens it without playing. `Play` does so by itself, and begins again after the end.
  void Prepare();
  void Play();
  void Pause();
  void Stop();  // the texture keeps its last picture
  void SetTime(double seconds);

  bool IsPrepared() const { return now_->prepared; }
  bool playing() const { return now_->playing; }
  bool seeking() const { return now_->seeking; }  // on its way to another place
  double time() const { return now_->time; }
  double length() const { return about().seconds; }
  int width() const { return about().width; }
  int height() const { return about().height; }
  int64_t picture() const { return now_->picture.number; }

  // Waits for its reader in each frame: where time is not the world's, as in tests.
  static inline PerRun<bool> patient{false};

  void OnEnable() override;
  void OnDisable() override { Stop(); }
  void OnFrame() override;

 private:
  struct State {
    std::unique_ptr<FilmReader> reader;
    FilmReader::Picture picture;
    Mixer::Id voice = 0;
    double time = 0, from = 0;
    bool prepared = false, playing = false, seeking = false;
  };
  const FilmReader::About& about() const;
  bool HasTarget() const { return target && !target->Ended(); }
  void Show();
  void Hear(bool running);
  Live<State> now_;
};
