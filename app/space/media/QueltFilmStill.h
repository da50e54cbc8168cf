#pragma once
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/film/FilmPlayer.h"

// Gives a film that nobody has played yet a picture to show. Opening films is work, so they take turns: those in view,
// the nearest first, one at a time.
class QueltFilmStill final : public Component {
 public:
  static constexpr float WaitForUrl = 60, Patience = 15, AskSeconds = 0.25f;

  static void Take(FilmPlayer* film, double seconds);
  static bool AnyWaiting() { return !waiting->empty(); }
  void Abandon();  // somebody wants to play it

  bool Taken() const { return stage_ == Stage::Taken; }
  bool Working() const { return stage_ == Stage::Working; }
  bool Queued() const { return stage_ == Stage::Queued; }

  void OnDisable() override { Abandon(); }

 private:
  friend class QueltFilmStillTurns;
  enum class Stage : uint8_t { Idle, Queued, Working, Taken };
  static void GiveTurn();
  Routine Capture();
  bool Over(double until) const;
  void StopListening();

  static inline PerRun<std::vector<Ref<QueltFilmStill>>> waiting;
  static inline Only<QueltFilmStill> current;
  Ref<FilmPlayer> film_;
  double seconds_ = 0;
  Live<Stage> stage_;
  Live<Ref<RunningRoutine>> capture_;
  Live<bool> done_;  // the film has said what was waited for, or that it can't
};

// Hands out the turns, all through the run.
class QueltFilmStillTurns final : public Component {
 public:
  static void Ensure();
  void OnFrame() override;

 private:
  double next_ = 0;
};
