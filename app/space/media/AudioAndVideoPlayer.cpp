/*
 * Holds a film or sound at one place for everybody by means of the room's properties. Play, Pause,
 * Stop and Seek only make up a place and give it to Say. In a room it is sent, and takes effect
 * when it comes back through Hear; otherwise Take applies it at once. Take stores it in place_ and
 * starts or halts the media, and OnFrame has Follow check it again every 0.2 seconds or so.
 * Volume, reach and loop go a similar way under a key of their own, from SetSound to TakeSound.
 */
#include "app/space/media/AudioAndVideoPlayer.h"

#include <cmath>

#include "app/network/Multiplayer.h"
#include "app/space/media/QueltFilmStill.h"
#include "app/space/media/QueltSpaceVideo.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

double Now() { return Multiplayer::Client().Seconds(); }

// A stop says only when it was, so that it doesn't look as if nobody had touched the player since.
double SaidAt(const RoomValue& value) {
  const RoomList* said = value.As<RoomList>();
  // The time comes first in a stop as well as in a place, so the two can be compared. Anything
  // else gives 0 and loses against a real time.
  return said && !said->empty() ? (*said)[0].Or(0.0) : 0;
}

std::optional<MediaPlace> Read(const RoomValue* value) {
  const RoomList* said = value ? value->As<RoomList>() : nullptr;
  // A stop has one entry only, so it ends here as no place, just like a missing or malformed
  // value.
  if (!said || said->size() < 3) return {};
  const MediaPlace place{(*said)[0].Or(0.0), (*said)[1].Or(0.0f), (*said)[2].Or(false)};
  return std::isfinite(place.said) && std::isfinite(place.seconds) ? std::optional(place) : std::nullopt;
}

}  // namespace

// ---- what it plays

void AudioAndVideoPlayer::OnCreate() {
  All->emplace_back(this);
  if (!videoPlayer) videoPlayer = Ref<FilmPlayer>(node().Below<FilmPlayer>());
  if (!audioSource) audioSource = Ref<SoundSource>(node().Get<SoundSource>());
  // Comes after both media are looked up, as it can lead straight through Hear to Take, which uses
  // them.
  if (auto* view = node().Get<NetView>()) UsePhotonView(*view);
  const auto wire = [this](const Ref<Button>& button, void (AudioAndVideoPlayer::*method)()) {
    if (button) button->clicked.Listen(this, method);
  };
  wire(startBtn, &AudioAndVideoPlayer::Play);
  wire(pauseBtn, &AudioAndVideoPlayer::Pause);
  wire(stopBtn, &AudioAndVideoPlayer::Stop);
}

void AudioAndVideoPlayer::OnDestroy() { std::erase(All.Get(), this); }

void AudioAndVideoPlayer::UsePhotonView(NetView& view) {
  // The first view stays. Another would change both keys in the middle of playing.
  if (pv_ || !isNetworked) return;
  pv_ = view;
  RoomClient& client = Multiplayer::Client();
  client.RoomPropertiesChanged.Listen(this, &AudioAndVideoPlayer::Hear);
  // Reads what the room holds already, so that a latecomer needn't wait for the next change.
  if (client.room()) Hear(client.room()->properties);
}

PlayedMedia AudioAndVideoPlayer::Media() const {
  if (IsVideo()) return {videoPlayer.Get(), {}};
  // The sound is passed as the address of the member with a count of 1, even while that Ref is
  // empty.
  return {nullptr, {&audioSource, 1}};
}

void AudioAndVideoPlayer::OnStart() {
  wantsStill_ = IsVideo() && videoPlayer && !place_;  // paused, it shows another picture already
  if (wantsStill_) priming_ = Run(WaitForLink());
  if (!selectLanguageObject) return;
  selectLanguageObject->node().SetActive(!languagesClips.empty());
  std::vector<std::string> names;
  // The names keep the order of languagesClips, because OnChangeLanguage uses the option as an
  // index into it.
  for (const AudioLanguage& one : languagesClips) names.emplace_back(AudioLanguage::Names[one.language]);
  selectLanguageObject->SetOptions(names);
  selectLanguageObject->changed.Listen(this, &AudioAndVideoPlayer::OnChangeLanguage);
}

void AudioAndVideoPlayer::OnEnable() {
  ShowButtons();
  if (wantsStill_) priming_ = Run(WaitForLink());  // it may have been hidden before its turn came
}

void AudioAndVideoPlayer::OnDisable() {
  for (const Ref<Button>& button : {startBtn, stopBtn, pauseBtn}) {
    if (button) button->node().SetActive(false);
  }
}

// When somebody has just come in, there is enough to do.
Routine AudioAndVideoPlayer::WaitForLink() {
  co_await RealSeconds(3);
  const double until = Clock::RealTime() + QueltFilmStill::WaitForUrl;
  while (videoPlayer && videoPlayer->address.empty() && Clock::RealTime() < until)
    co_await RealSeconds(QueltFilmStill::AskSeconds);
  if (!videoPlayer || videoPlayer->address.empty()) co_return SetEnabled(false);
  // A thumbnail time of 0 or less takes the picture at one second.
  QueltFilmStill::Take(videoPlayer.Get(), videoThumbnailTime > 0 ? videoThumbnailTime : 1);
}

void AudioAndVideoPlayer::CancelPriming() {
  // Cleared too, or the next OnEnable would start the routine again.
  wantsStill_ = false;
  if (*priming_) (*priming_)->Stop();
  if (auto* still = node().Below<QueltFilmStill>()) still->Abandon();
}

// ---- for everybody

std::string AudioAndVideoPlayer::PlaceKey() const { return "quelt.av." + std::to_string(pv_ ? pv_->id() : 0); }
// View 8 has the keys quelt.av.8 and quelt.sound.8. Without an id both end in 0, but Shared() is
// false then and nothing is sent under them.
std::string AudioAndVideoPlayer::SoundKey() const { return "quelt.sound." + std::to_string(pv_ ? pv_->id() : 0); }

// A recording that has ended begins anew.
double AudioAndVideoPlayer::Current() const {
  if (!place_) return 0;
  const std::optional<PlayedMedia::Length> length = Media().Ready();
  // Without a known length, nearness to the end can't be judged, so that check is left out.
  if (!length) return place_->At(Now(), {0, false}).value_or(0);
  const double at = place_->At(Now(), *length).value_or(0);
  return at >= length->seconds - 2 * MediaPlace::BeforeTheEnd ? 0 : at;
}

void AudioAndVideoPlayer::Play() { Say(MediaPlace{Now(), Current(), true}); }
void AudioAndVideoPlayer::Pause() { Say(MediaPlace{Now(), Current(), false}); }
void AudioAndVideoPlayer::Stop() { Say({}); }
void AudioAndVideoPlayer::Seek(double seconds) {
  const std::optional<PlayedMedia::Length> length = Media().Ready();
  // The end is applied before the 0 below, so a recording shorter than BeforeTheEnd gives 0 and
  // not a negative place. While no length is known, only the lower limit holds.
  if (length) seconds = std::min(seconds, length->seconds - MediaPlace::BeforeTheEnd);
  Say(MediaPlace{Now(), std::max(seconds, 0.0), IsPlaying()});
}

// The room tells everybody in one order, also who said it. Without a line it is done here, and the room hears it later.
void AudioAndVideoPlayer::Say(std::optional<MediaPlace> place) {
  if (Shared()) {
    const RoomValue value =
        place ? RoomList{place->said, static_cast<float>(place->seconds), place->plays} : RoomList{Now()};
    Multiplayer::Client().SetRoomProperties({{PlaceKey(), value}});
    // Nothing is applied yet: the room's answer arrives in Hear, here as for the others.
    if (Multiplayer::InRoom()) return;
    // Only the last word said without a line is kept. Hear compares it with the room's.
    away_ = value;
  }
  Take(place);
}

void AudioAndVideoPlayer::Hear(const RoomTable& changes) {
  const std::string key = PlaceKey(), sound = SoundKey();
  // Comes before the check for a place, since a change of sound alone returns there.
  if (const RoomValue* value = changes.Find(std::string_view(sound))) TakeSound(*value);
  const RoomValue* value = changes.Find(std::string_view(key));
  if (!value) return;
  // Back in the room, the last word counts.
  const std::optional<RoomValue> ours = std::exchange(away_, std::nullopt);
  // Said here at 50 while the room's word is from 40: ours is sent again and the room's is not
  // taken. If the room's is from 60, or just as old, ours is dropped. In both cases away_ is empty
  // afterwards.
  if (ours && SaidAt(*value) < SaidAt(*ours)) return Multiplayer::Client().SetRoomProperties({{key, *ours}});
  Take(Read(value));
}

void AudioAndVideoPlayer::Take(std::optional<MediaPlace> place) {
  // Remembered before place_ is overwritten, for the events below. A seek while it plays doesn't
  // raise onPlay again, and a stop raises onStop only if there was a place. Every paused place
  // raises onPause.
  const bool had = place_.has_value(), played = had && place_->plays;
  place_ = place;
  // Lets Follow seek once more, also from one paused place to another.
  settled_ = false;
  step_.Reset(Media());
  if (place) CancelPriming();  // it would close the film again
  if (place && place->plays) {
    Begin();
  } else {
    Media().Run(false);
    if (!place) Rewind();
  }
  // Done now, without waiting for the next look, which it also puts off by 0.2 seconds.
  Follow();
  ShowButtons();
  if (place && place->plays) {
    if (!played) onPlay();
  } else if (place) {
    onPause();
  } else if (had) {
    onStop();
  }
}

// It shows again what it showed before anybody played it.
void AudioAndVideoPlayer::Rewind() {
  if (!IsVideo() && audioSource) audioSource->Stop();
  if (!IsVideo() || !videoPlayer) return;
  videoPlayer->Stop();
  if (auto* own = videoPlayer->node().Get<QueltSpaceVideo>()) own->ShowStill();
}

void AudioAndVideoPlayer::Begin() {
  // The clip has to be chosen before the sound starts.
  HandleLanguage();
  auto* own = IsVideo() && videoPlayer ? videoPlayer->node().Get<QueltSpaceVideo>() : nullptr;
  own ? own->Play() : Media().Run(true);
}

void AudioAndVideoPlayer::Follow() {
  nextLook_ = Clock::RealTime() + 0.2;
  if (!place_) return;
  const PlayedMedia media = Media();
  if (place_->plays) {
    // Halts the media only. place_ stays, so later looks try again.
    if (!step_.Keep(media, *place_, Now())) media.Run(false);
    return;
  }
  // Paused, everybody sees the same picture, also in a film that was never open here.
  if (settled_) return;
  // A film may need several looks until it is ready. Meanwhile settled_ stays false, so each look
  // comes back here.
  if (media.film && !media.film->IsPrepared()) media.film->Prepare();
  const std::optional<PlayedMedia::Length> length = media.Ready();
  if (!length) return;
  // From now on the looks leave a paused picture alone; otherwise each of them would seek again.
  settled_ = true;
  media.Seek(place_->At(Now(), *length).value_or(0));
}

void AudioAndVideoPlayer::OnFrame() {
  if (Clock::RealTime() < nextLook_) return;
  Follow();
  // Media can also end or halt by itself, without a word from the room.
  ShowButtons();
}

void AudioAndVideoPlayer::ShowButtons() {
  const bool plays = IsPlaying();
  if (startBtn) startBtn->node().SetActive(!plays);
  if (stopBtn) stopBtn->node().SetActive(plays);
  if (pauseBtn) pauseBtn->node().SetActive(plays);
}

// ---- how it sounds

SoundSource* AudioAndVideoPlayer::Source() const {
  // A film sounds through its own source. If there is no film player, audioSource serves for both
  // kinds.
  return IsVideo() && videoPlayer ? videoPlayer->source.Get() : audioSource.Get();
}

AudioAndVideoPlayer::Sound AudioAndVideoPlayer::HowItSounds() const {
  const SoundSource* source = Source();
  return source ? Sound{source->volume, source->maxDistance, source->loop} : Sound();
}

void AudioAndVideoPlayer::SetVolume(float volume) {
  // The room keeps the three values as one list, so the other two are read first and sent along
  // unchanged.
  Sound sound = HowItSounds();
  sound.volume = volume;
  SetSound(sound);
}

void AudioAndVideoPlayer::SetSound(const Sound& sound) {
  const RoomValue value = RoomList{sound.volume, sound.distance, sound.loop};
  if (Shared()) Multiplayer::Client().SetRoomProperties({{SoundKey(), value}});
  // In a room the change arrives through Hear instead, as a place does.
  if (!Shared() || !Multiplayer::InRoom()) TakeSound(value);
}

void AudioAndVideoPlayer::TakeSound(const RoomValue& value) {
  const RoomList* said = value.As<RoomList>();
  SoundSource* source = Source();
  // Takes the list whole or not at all: with too few entries, or a number that isn't finite, the
  // source stays as it was.
  if (!said || said->size() < 3 || !source) return;
  const float volume = (*said)[0].Or(1.0f), distance = (*said)[1].Or(source->maxDistance);
  if (!std::isfinite(volume) || !std::isfinite(distance)) return;
  source->volume = Clamp01(volume);
  // A reach of 250 becomes 100, and one of 0 becomes 1. The volume is held between 0 and 1.
  source->maxDistance = std::clamp(distance, 1.0f, 100.0f);
  // For a film the loop value in the list is passed over.
  if (!IsVideo()) source->loop = (*said)[2].Or(source->loop);
  soundChanged();
}

// ---- languages

void AudioAndVideoPlayer::OnChangeLanguage(int option) {
  if (option < 0 || option >= static_cast<int>(languagesClips.size())) return;
  if (audioSource) audioSource->Stop();
  // The choice stays on this device: nothing is sent and place_ isn't touched.
  selectedLanguage = languagesClips[static_cast<size_t>(option)].language;
  HandleLanguage();
  ShowButtons();
}

void AudioAndVideoPlayer::HandleLanguage() {
  if (IsVideo() || languagesClips.empty() || !audioSource) return;
  const auto found = std::ranges::find(languagesClips, selectedLanguage, &AudioLanguage::language);
  // A language without an entry falls back to the first clip, but the picture is then left as it
  // is.
  const AudioLanguage& chosen = found == languagesClips.end() ? languagesClips.front() : *found;
  if (image && chosen.img && found != languagesClips.end()) image->SetSprite(chosen.img);
  // Begin comes through here at every start, so a clip that is already set is left alone.
  if (audioSource->clip != chosen.audioClip) audioSource->clip = chosen.audioClip;
}
