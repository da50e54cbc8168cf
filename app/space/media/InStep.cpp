/*
 * Plays a film or a group of sounds in time with the room's clock. MediaPlace::At works out where
 * it should be now, PlayedMedia tells where it is, and Keep closes the gap: by a jump if it is
 * large, by a slight change of speed if it is small. What a jump leaves over is measured at a
 * later call of Keep and added to lead_, so that the next one aims further ahead.
 */
#include "app/space/media/InStep.h"

#include <algorithm>
#include <cmath>

// ---- what plays

std::optional<PlayedMedia::Length> PlayedMedia::Ready() const {
  if (film) {
    if (!film->IsPrepared() || film->length() <= 0) return {};
    return Length{film->length(), film->loop};
  }
  for (const auto& sound : sounds) {
    // The first loaded sound gives the length for the whole group.
    if (sound && sound->clip && sound->clip->state() == SoundClip::State::Loaded)
      return Length{sound->clip->Seconds(), sound->loop};
  }
  return {};
}

bool PlayedMedia::Running() const {
  if (film) return film->playing();
  return std::ranges::any_of(sounds, [](const auto& sound) { return sound && sound->clip && sound->playing(); });
}

double PlayedMedia::Position() const {
  if (film) return film->time();
  for (const auto& sound : sounds) {
    if (sound && sound->clip) return sound->time();
  }
  return 0;
}

void PlayedMedia::Run(bool playing) const {
  if (film) playing ? film->Play() : film->Pause();
  for (const auto& sound : sounds) {
    // Sounds that are already in the wanted state are passed over, so they aren't started twice.
    if (!sound || !sound->clip || sound->playing() == playing) continue;
    playing ? sound->Play() : sound->Pause();
  }
}

void PlayedMedia::Seek(double seconds) const {
  const auto within = [seconds](double length) {
    // In 10 s of sound, a seek to 12 ends at 9.95. Each sound is held within its own length.
    return std::clamp(seconds, 0.0, std::max(length - MediaPlace::BeforeTheEnd, 0.0));
  };
  if (film) film->SetTime(within(film->length()));
  for (const auto& sound : sounds) {
    if (sound && sound->clip) sound->SetTime(within(sound->clip->Seconds()));
  }
}

void PlayedMedia::SetSpeed(float speed) const {
  if (film) film->speed = speed;
  for (const auto& sound : sounds) {
    if (sound) sound->pitch = speed;
  }
}

// ---- where it is for everybody

std::optional<double> MediaPlace::At(double now, const PlayedMedia::Length& length) const {
  // Said at 100 to be at 20 s, it is at 50 s when the clock shows 130, or still at 20 s if it is
  // paused. With a length of 40 s, the 50 becomes 10 in a loop and otherwise means that it is
  // over.
  const double place = std::max(seconds, 0.0) + (plays ? std::max(now - said, 0.0) : 0);
  if (length.seconds <= 0.1 || place < length.seconds) return place;
  if (length.loops) return std::fmod(place, length.seconds);
  return plays ? std::nullopt : std::optional(length.seconds);
}

bool InStep::Keep(const PlayedMedia& media, const MediaPlace& place, double now) {
  constexpr double Even = 0.01, Within = 3, LongestLead = 5;  // seconds
  constexpr float Most = 0.04f;                               // of its speed: nobody hears that
  const std::optional<PlayedMedia::Length> length = media.Ready();
  // While it loads, rests or seeks, its position says nothing about the gap. True here just means
  // that it isn't over.
  if (!length || !media.Running() || (media.film && media.film->seeking())) return true;
  const std::optional<double> target = place.At(now, *length);
  if (!target) return false;
  double apart = *target - media.Position();
  // In a loop of 60 s, a target of 1 and a position of 59 are 2 s apart, not -58.
  if (length->loops) apart = std::remainder(apart, length->seconds);
  // If a jump ends 0.4 s behind, lead_ grows by 0.4. This is measured once, and not at all if a
  // new place has been said meanwhile.
  if (std::exchange(jumpedFor_, -1) == place.said) lead_ = std::clamp(lead_ + apart, 0.0, LongestLead);
  if (std::abs(apart) > Jumps) {
    const double ahead = *target + lead_;
    media.SetSpeed(1);
    media.Seek(length->loops ? std::fmod(ahead, length->seconds) : ahead);
    jumpedFor_ = place.said;
    return true;
  }
  // A gap of 0.06 s gives a speed of 1.02; from 0.12 s on it stays at 1.04. At that speed, 0.3 s
  // are made up in about 7.5 s.
  const auto faster = std::clamp(static_cast<float>(apart / Within), -Most, Most);
  media.SetSpeed(std::abs(apart) < Even ? 1 : 1 + faster);
  return true;
}

void InStep::Reset(const PlayedMedia& media) {
  // lead_ stays, since what was learned about jumps here holds for the next time as well.
  jumpedFor_ = -1;
  media.SetSpeed(1);
}
