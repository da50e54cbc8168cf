#include "app/space/media/ElementMedia.h"

#include <cmath>

#include "app/network/Multiplayer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/media/ElementMediaButtons.h"
#include "app/space/media/ListenPrompt.h"
#include "app/space/media/QueltFilmSound.h"
#include "engine/film/FilmPlayer.h"
#include "engine/sound/SoundSource.h"

namespace {

constexpr double Tolerance = 0.5, BeforeTheEnd = 0.05;  // seconds

double Now() { return Multiplayer::Client().Seconds(); }

}  // namespace

// ---- what there is

const ElementParts& ElementMedia::Content() const {
  parts_->Find(node());
  return *parts_;
}

std::optional<ElementMedia::Length> ElementMedia::Ready() const {
  const ElementParts& content = Content();
  if (const FilmPlayer* film = content.film.Get()) {
    if (!film->IsPrepared() || film->length() <= 0) return {};
    return Length{film->length(), film->loop};
  }
  for (const auto& sound : content.sounds) {
    if (sound->clip && sound->clip->state() == SoundClip::State::Loaded)
      return Length{sound->clip->Seconds(), sound->loop};
  }
  return {};
}

bool ElementMedia::Running() const {
  const ElementParts& content = Content();
  if (content.film) return content.film->playing();
  return std::ranges::any_of(content.sounds, [](const auto& sound) { return sound->clip && sound->playing(); });
}

double ElementMedia::Position() const {
  const ElementParts& content = Content();
  if (content.film) return content.film->time();
  for (const auto& sound : content.sounds) {
    if (sound->clip) return sound->time();
  }
  return 0;
}

std::optional<double> ElementMedia::TryPlace() const { return Ready() ? std::optional(Position()) : std::nullopt; }

bool ElementMedia::BeginsAnew() const {
  std::optional<Length> length = Ready();
  if (!length || Running() || anchor_->seconds <= 0) return false;
  return Position() <= 0 || Position() >= length->seconds - 2 * BeforeTheEnd;
}

// ---- on this device

void ElementMedia::Run(bool playing) {
  if (!playing) catchUp_->sent = -1;
  RunHere(playing);
  PlaybackChanged(playing ? PlaybackPlay : PlaybackPause);
}

void ElementMedia::RunHere(bool playing) {
  if (playing) CancelPriming();
  const ElementParts& content = Content();
  if (content.film) playing ? content.film->Play() : content.film->Pause();
  for (const auto& sound : content.sounds) {
    if (!sound->clip || sound->playing() == playing) continue;
    playing ? sound->Play() : sound->Pause();
  }
}

void ElementMedia::StopHere() {
  catchUp_->sent = -1;
  RunHere(false);
  Seek(0);
  PlaybackChanged(PlaybackStop);
}

// The place goes first: a pause right after that is a stop.
void ElementMedia::StopFor(RuntimeMadeObject& element) {
  Seek(0);
  element.SetMediaTime(0);
  element.SetMediaPlaying(false);
}

void ElementMedia::StopForRoom(RuntimeMadeObject& element) {
  Seek(0);
  element.SetMediaTimeForRoom(0);
  element.SetMediaPlayingForRoom(false);
}

bool ElementMedia::WasStopped(double sent) const {
  constexpr double AtOnce = 0.05;
  return anchor_->sent >= 0 && anchor_->seconds <= 0 && std::abs(sent - anchor_->sent) < AtOnce;
}

void ElementMedia::Seek(double seconds) {
  auto within = [seconds](double length) { return std::clamp(seconds, 0.0, std::max(length - BeforeTheEnd, 0.0)); };
  const ElementParts& content = Content();
  if (content.film) content.film->SetTime(within(content.film->length()));
  for (const auto& sound : content.sounds) {
    if (sound->clip) sound->SetTime(within(sound->clip->Seconds()));
  }
}

void ElementMedia::CancelPriming() {
  if (auto* player = node().Below<AudioAndVideoPlayer>()) player->CancelPriming();
}

// ---- together with the room

void ElementMedia::Anchor(double seconds, double sent) {
  if (!std::isfinite(seconds)) return;  // whoever says so has no place to offer
  seconds = std::max(seconds, 0.0);
  anchor_ = Place{seconds, sent};
  if (catchUp_->sent >= 0 && sent >= catchUp_->sent - 0.001) {
    catchUp_ = Place{seconds, sent};
  } else if (!Ready()) {
    hold_ = seconds;
    opened_ = false;
  }
  double since = Now() - sent;
  Seek(Running() && since > Late && since < TooLate ? seconds + since : seconds);
}

void ElementMedia::CatchUp(double sent) {
  double since = Now() - sent;
  if (since > TooLate) return;
  hold_ = -1;
  if (since <= Late && Ready()) return;
  bool knows = anchor_->sent >= 0 && anchor_->sent <= sent + 0.001;
  catchUp_ = Place{knows ? anchor_->seconds : 0, sent};
  TryCatchUp();
}

void ElementMedia::TryCatchUp() {
  std::optional<Length> length = Ready();
  if (hold_ >= 0 && catchUp_->sent < 0) {
    // Nobody plays it, but everybody sees it at this place.
    if (!length && Content().film && !std::exchange(*opened_, true)) Content().film->Prepare();
    if (!length) return;
    CancelPriming();
    Seek(std::exchange(*hold_, -1));
  }
  if (catchUp_->sent < 0 || !length) return;
  double target = catchUp_->seconds + std::max(Now() - std::exchange(catchUp_->sent, -1), 0.0);
  if (length->seconds > 0.1 && target >= length->seconds) {
    if (!length->loops) return Run(false);
    target = std::fmod(target, length->seconds);
  }
  Run(true);
  if (std::abs(target - Position()) > Tolerance) Seek(target);
}

// ---- as its properties say

void ElementMedia::SetLocalGain(float gain) {
  localGain_ = Clamp01(gain);
  WearSound();
}

void ElementMedia::WearSound() {
  const ElementParts& content = Content();
  float volume = Clamp01(Props.volume) * localGain_, reach = std::max(Props.range, 1.0f);
  for (const auto& sound : content.sounds) {
    sound->volume = volume;
    sound->spatial = Props.spatial ? 1 : 0;
    if (Props.spatial) {
      sound->rollOff = SoundSource::RollOff::Linear;
      sound->maxDistance = reach;
    }
  }
  if (!content.film || content.film->sound != FilmPlayer::Sound::Direct) return;
  float near = content.sounds.empty() ? 1 : content.sounds[0]->minDistance;
  QueltFilmSound::SetVolume(*content.film,
                            QueltFilmSound::Heard(node().position(), volume, Props.spatial, near, reach));
}

void ElementMedia::WearMedia() {
  WearSound();
  auto* element = node().Get<RuntimeMadeObject>();
  if (!Content().buttons.empty()) node().Need<ElementMediaButtons>().Wear(*this, Content(), element);
  bool isSound = !Content().film && !Content().sounds.empty() && node().Below<AudioAndVideoPlayer>();
  if (element) ListenPrompt::Keep(*element, *this, Props.clickPlay && isSound);
  TryCatchUp();
}
