#include "app/space/media/AudioAndVideoPlayer.h"

#include "app/space/media/QueltFilmStill.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

void AudioAndVideoPlayer::OnStart() {
  if (node().Below<FilmPlayer>()) priming_ = Run(WaitForLink());
}

// When somebody has just come in, there is enough to do.
Routine AudioAndVideoPlayer::WaitForLink() {
  co_await RealSeconds(3);
  Ref<FilmPlayer> film(node().Below<FilmPlayer>());
  double until = Clock::RealTime() + QueltFilmStill::WaitForUrl;
  while (film && film->address.empty() && Clock::RealTime() < until) co_await RealSeconds(QueltFilmStill::AskSeconds);
  if (film && !film->address.empty()) QueltFilmStill::Take(film.Get(), videoThumbnailTime > 0 ? videoThumbnailTime : 1);
}

void AudioAndVideoPlayer::CancelPriming() {
  if (*priming_) (*priming_)->Stop();
  if (auto* still = node().Below<QueltFilmStill>()) still->Abandon();
}
