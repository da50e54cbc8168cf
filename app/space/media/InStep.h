#pragma once
#include <optional>
#include <span>

#include "engine/film/FilmPlayer.h"

// A film, or sounds that begin together: one thing to start, move and time.
struct PlayedMedia {
  FilmPlayer* film = nullptr;
  std::span<const Ref<SoundSource>> sounds;

  struct Length {
    double seconds;
    bool loops;
  };
  std::optional<Length> Ready() const;  // none until it can be played and moved
  bool Running() const;
  double Position() const;
  void Run(bool playing) const;
  void Seek(double seconds) const;  // the end itself is left out: there it would be over
  void SetSpeed(float speed) const;
};

// Where a film or a sound is for everybody: a place in it, and the time of the room's clock at which it was there.
struct MediaPlace {
  static constexpr double BeforeTheEnd = 0.05;  // seconds
  double said = -1, seconds = 0;
  bool plays = false;

  // None: it is over.
  std::optional<double> At(double now, const PlayedMedia::Length& length) const;
};

// Keeps what plays on this device where it is for everybody. It jumps when it is far off. The rest is an echo where
// devices stand side by side, so it plays a little faster or slower until that is gone too.
class InStep {
 public:
  static constexpr double Jumps = 0.5;  // seconds
  // To be called several times a second while it plays. False: by the room's clock it is over.
  bool Keep(const PlayedMedia& media, const MediaPlace& place, double now);
  void Reset(const PlayedMedia& media);  // it follows nobody any more

 private:
  double lead_ = 0;        // how long a jump takes here
  double jumpedFor_ = -1;  // the place whose last jump isn't measured yet
};
