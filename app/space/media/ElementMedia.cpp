/*
 * Plays an element's film or sounds on this device and brings them to where the room has them.
 * anchor_ is the last place told, shared_ the running place that everybody follows, and hold_ a
 * place that waits until the media is ready; a negative time or place there means none. Anchor and
 * CatchUp take in what the room says, and each WearMedia carries on what couldn't be done yet,
 * then keeps step. The methods that take a RuntimeMadeObject speak through it, so that others hear
 * of it too.
 */
#include "app/space/media/ElementMedia.h"

#include <cmath>

#include "app/network/Multiplayer.h"
#include "app/people/pointing/Presence.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/media/ElementMediaButtons.h"
#include "app/space/media/ListenPrompt.h"
#include "app/space/media/QueltFilmSound.h"
#include "engine/film/FilmPlayer.h"
#include "engine/sound/SoundSource.h"

namespace {

double RoomTime() { return Multiplayer::Client().Seconds(); }

}  // namespace

// ---- what there is

const ElementParts& ElementMedia::Content() const {
  // Runs at each question about the media, even a const one, which is why parts_ is mutable.
  parts_->Find(node());
  return *parts_;
}

PlayedMedia ElementMedia::Media() const {
  const ElementParts& content = Content();
  return {content.film.Get(), content.sounds};
}

std::optional<double> ElementMedia::TryPlace() const { return Ready() ? std::optional(Position()) : std::nullopt; }

bool ElementMedia::IsAtAnEnd() const {
  const std::optional<PlayedMedia::Length> length = Ready();
  if (!length || Running()) return false;
  // Place 0 counts as an end too, since playing from there starts at the beginning anyway.
  return Position() <= 0 || Position() >= length->seconds - 2 * MediaPlace::BeforeTheEnd;
}

// The room was told 40 seconds and it has run out here: the element then tells 0 before it tells
// the start, or latecomers would count from 40.
bool ElementMedia::BeginsAnew() const { return anchor_->seconds > 0 && IsAtAnEnd(); }

// ---- on this device

void ElementMedia::Run(bool playing) {
  // Forgets the shared place and any start still awaited. Hence CatchUp has to come after Run, not
  // before.
  Leave();
  halted_ = !playing;
  RunHere(playing);
  PlaybackChanged(playing ? PlaybackPlay : PlaybackPause);
}

void ElementMedia::RunHere(bool playing) {
  if (playing) CancelPriming();
  Media().Run(playing);
}

void ElementMedia::StopHere() {
  Leave();
  halted_ = true;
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

void ElementMedia::PutBackForRoom(RuntimeMadeObject& element) {
  // Media that isn't ready counts as not moved.
  const bool moved = Running() || TryPlace().value_or(0) > 0;
  if (Props.IsFlat()) return moved ? StopForRoom(element) : void();
  if (moved) element.SetMediaTimeForRoom(0);
  if (*halted_) element.SetMediaPlayingForRoom(true);
}

void ElementMedia::PutBackHere() {
  if (Props.IsFlat()) return Running() ? StopHere() : void();
  Seek(0);
  if (*halted_) Run(true);
}

bool ElementMedia::WasStopped(double sent) const {
  constexpr double AtOnce = 0.05;
  // Place 0 sent at 12.00 and a pause sent at 12.03 make a stop. A pause sent at 12.20 is only a
  // pause.
  return anchor_->said >= 0 && anchor_->seconds <= 0 && std::abs(sent - anchor_->said) < AtOnce;
}

void ElementMedia::Seek(double seconds) { Media().Seek(seconds); }

void ElementMedia::CancelPriming() {
  if (auto* player = node().Below<AudioAndVideoPlayer>()) player->CancelPriming();
}

// ---- together with the room

void ElementMedia::Anchor(double seconds, double sent) {
  if (!std::isfinite(seconds)) return;  // whoever says so has no place to offer
  seconds = std::max(seconds, 0.0);
  *anchor_ = {sent, seconds};
  hold_ = -1;  // an earlier place that it hasn't reached yet
  // Only a place that isn't older than the shared one may replace it, with a thousandth of a
  // second to spare.
  if (shared_->said >= 0 && sent >= shared_->said - 0.001) {
    *shared_ = {sent, seconds, true};
  } else if (!Ready()) {
    // It can't seek yet, so TryCatchUp goes there later. Clearing opened_ lets it prepare the film
    // once for this place.
    hold_ = seconds;
    opened_ = false;
  }
  double since = RoomTime() - sent;
  // Told 30 seconds, 5 seconds ago, a running film goes to 35. If it was told 0.4 seconds ago, or
  // the film is halted, it goes to 30.
  Seek(Running() && since > Late && since < TooLate ? seconds + since : seconds);
}

void ElementMedia::CatchUp(double sent) {
  const double since = RoomTime() - sent;
  // After more than six hours no shared place is set, so nothing is caught up.
  if (since > TooLate) return;
  hold_ = -1;
  // A fresh start on ready media takes the present position if no earlier place is known. A start
  // heard 8 seconds late, with none known, counts from 0 and sets late_. An anchor sent after the
  // start is not used for it.
  const bool begins = since <= Late && Ready(), knows = anchor_->said >= 0 && anchor_->said <= sent + 0.001;
  *shared_ = {sent, knows ? anchor_->seconds : begins ? Position() : 0, true};
  late_ = !begins;
  TryCatchUp();
}

bool ElementMedia::WasTouched() const { return Running() || anchor_->said >= 0; }

void ElementMedia::JoinOthers(bool playing, float seconds, double sent) {
  if (!std::isfinite(seconds)) return;
  // Told 30 seconds and playing, 4 seconds ago, the others are at 34 now.
  const double there = seconds + (playing ? RoomTime() - sent : 0);
  // A small difference is left alone, so that nothing jumps for somebody who is nearly there.
  if (Ready() && Running() == playing && std::abs(there - Position()) <= InStep::Jumps) return;
  if (Running() != playing) Run(playing);
  // The order matters: Run clears the shared place, and CatchUp reads the anchor that is set here.
  Anchor(seconds, sent);
  if (playing) CatchUp(sent);
}

void ElementMedia::TryCatchUp() {
  const std::optional<PlayedMedia::Length> length = Ready();
  if (hold_ >= 0 && shared_->said < 0) {
    // Nobody plays it, but everybody sees it at this place.
    if (!length && Content().film && !std::exchange(*opened_, true)) Content().film->Prepare();
    if (!length) return;
    CancelPriming();
    // Emptied as it is used, so that it goes there once only.
    Seek(std::exchange(*hold_, -1));
  }
  // late_ is cleared last in this condition, so it stays set until the media is ready, and a later
  // call tries again.
  if (shared_->said < 0 || !length || !std::exchange(*late_, false)) return;
  // A copy, because Run calls Leave, which wipes the shared place. It is put back after the start.
  const MediaPlace place = *shared_;
  const std::optional<double> target = place.At(RoomTime(), *length);
  if (!target) return Run(false);
  Run(true);
  *shared_ = place;
  if (std::abs(*target - Position()) > InStep::Jumps) Seek(*target);
}

void ElementMedia::KeepInStep() {
  // While late_ is set, TryCatchUp has yet to bring it to the shared place.
  if (shared_->said < 0 || *late_ || !Ready()) return;
  const bool together = Multiplayer::InRoom() && Props.audience != "me";
  // Once halted, out of the room or meant for one person only, it no longer follows.
  if (!Running() || !together) return Leave();
  if (step_->Keep(Media(), *shared_, RoomTime())) return;
  // For the room it is over. What has almost ended here runs out by itself, so that its end is told as one.
  constexpr double AlmostOver = 0.5;
  // With 0.3 seconds left it runs out alone; with 12 left it is halted here.
  if (Ready()->seconds - Position() < AlmostOver)
    Leave();
  else
    Run(false);
}

void ElementMedia::Leave() {
  // The step is reset only if there was a shared place to leave.
  if (std::exchange(shared_->said, -1) >= 0) step_->Reset(Media());
  late_ = false;
}

bool ElementMedia::LeadsOthers() const {
  const std::optional<PlayedMedia::Length> length = Ready();
  // With nothing shared, or nothing ready to compare, it counts as leading.
  if (shared_->said < 0 || !length) return true;
  const std::optional<double> target = shared_->At(RoomTime(), *length);
  return target && std::abs(*target - Position()) <= 2 * InStep::Jumps;
}

// ---- as its properties say

void ElementMedia::SetLocalGain(float gain) {
  localGain_ = Clamp01(gain);
  WearSound();
}

void ElementMedia::WearSound() {
  const ElementParts& content = Content();
  const float gain = Presence::Of(node()) == Presence::Away ? 0 : localGain_;  // it goes on elsewhere
  // A volume of 0.8 with a local gain of 0.5 gives 0.4. The reach is never below 1.
  float volume = Clamp01(Props.volume) * gain, reach = std::max(Props.range, 1.0f);
  for (const auto& sound : content.sounds) {
    sound->volume = volume;
    sound->spatial = Props.spatial ? 1 : 0;
    if (Props.spatial) {
      sound->rollOff = SoundSource::RollOff::Linear;
      sound->maxDistance = reach;
    }
  }
  // A film with Direct sound isn't reached by the loop above, so its loudness is worked out from
  // the element's position and set on the film itself.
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
  // Catching up goes first, as KeepInStep does nothing while a late start is pending.
  TryCatchUp();
  KeepInStep();
}
