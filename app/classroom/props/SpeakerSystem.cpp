/*
 * Puts a music player at each speaker place of the plan, with a prompt that opens a panel for it.
 * The panel's controls act on the AudioAndVideoPlayer, which holds the only state of the sound;
 * Show reads it back into the controls after the player's events and when the panel opens. While
 * the panel is open, OnFrame also looks for music that has ended. Whether panel_ is set tells
 * whether the panel is open.
 */
#include "app/classroom/props/SpeakerSystem.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/sound/LobbyTrack.h"
#include "app/interface/sound/QueltMusic.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/interface/controls/Slider.h"

using namespace Quelt::Creator;
using Sound = AudioAndVideoPlayer::Sound;

void SpeakerSystem::AddSpeakers(const Surroundings& ground, Node& parent) {
  for (const FurnishedSpace::Place& place : ground.Plan()->Places("sound")) {
    if (place.what != "speaker") continue;
    // The node stays hidden until all its components are on it and is switched on last, so that
    // OnStart finds the player.
    Node& speaker = parent.AddHiddenChild("Speaker");
    speaker.SetLocalPosition(place.position);
    SoundSource& source = speaker.Add<SoundSource>([](SoundSource& made) {
      made.clip = Quelt::UI::LobbyTrack::Find(Quelt::UI::QueltMusic::ClipPath);
      made.spatial = 1;
      made.rollOff = SoundSource::RollOff::Linear;
      made.maxDistance = 10;
      made.loop = true;
    });
    speaker.Add<AudioAndVideoPlayer>([&](AudioAndVideoPlayer& player) {
      player.player = AudioAndVideoPlayer::audio;
      player.audioSource = source;
    });
    speaker.Add<SpeakerSystem>();
    speaker.SetActive(true);
  }
}

void SpeakerSystem::OnStart() {
  player_ = node().Get<AudioAndVideoPlayer>();
  for (Event<>* event : {&player_->onPlay, &player_->onStop, &player_->onPause, &player_->soundChanged})
    event->Listen(this, &SpeakerSystem::Show);
  node().Add<QueltInteractable>([this](QueltInteractable& use) {
    use.SetPrompt("speaker.use", "volume_up");
    use.height = 0.15f;
    use.highlight = false;
    use.comesLast = true;
    use.targetArea = {
        this, [this](Bounds& area) { area = {node().position() - One * 0.1f, node().position() + One * 0.1f}; }};
    // The prompt is off while the panel is open, so a press can't put a second panel in place of
    // the first.
    use.available = {this, [this](bool& may) { may = !EditMode::IsOn() && !panel_; }};
    use.Interacted.Listen(this, &SpeakerSystem::Open);
  });
}

// The whole sound is read afresh, one field is changed and all of it is written back, so what
// others have set meanwhile in the other fields stays. As change is a plain function pointer, its
// lambdas can't capture anything and get the value as an argument; a switch is passed as 1 or 0.
void SpeakerSystem::Set(void (*change)(Sound& sound, float value), float value) {
  Sound sound = player_->HowItSounds();
  change(sound, value);
  player_->SetSound(sound);
}

void SpeakerSystem::Open() {
  panel_ = CreatorUI::MakeModal("Speaker", "speaker.title", 460);
  PlayPaper::Under(*panel_);
  panel_->InPlay();
  panel_->Closing.Listen(Action<>(this, [this] { panel_ = nullptr; }));
  Box& row = CreatorUI::Row(*panel_->body, "Transport", 10, 44);
  const auto button = [&](const char* key, const char* icon, void (AudioAndVideoPlayer::*press)()) {
    return Ref<Node>(CreatorUI::Button(row, key, ButtonVariant::Secondary, icon, {player_.Get(), press}).node());
  };
  start_ = button("speaker.start", "play_arrow", &AudioAndVideoPlayer::Play);
  pause_ = button("speaker.pause", "pause", &AudioAndVideoPlayer::Pause);
  stop_ = button("speaker.stop", "stop", &AudioAndVideoPlayer::Stop);
  const Sound sound = player_->HowItSounds();
  volume_ =
      CreatorUI::SliderRow(*panel_->body, "speaker.volume", 0, 1, sound.volume, &Quelt::UI::QueltNumbers::Percent,
                           {this, [this](float value) { Set([](Sound& one, float to) { one.volume = to; }, value); }});
  distance_ = CreatorUI::SliderRow(
      *panel_->body, "speaker.distance", 2, 40, sound.distance,
      [](float value) { return std::to_string(static_cast<int>(std::lround(value))) + " m"; },
      {this, [this](float value) { Set([](Sound& one, float to) { one.distance = to; }, value); }});
  loop_ = CreatorUI::SwitchRow(
      *panel_->body, "speaker.loop", "", sound.loop,
      {this, [this](bool on) { Set([](Sound& one, float to) { one.loop = to > 0; }, on ? 1.0f : 0.0f); }});
  // The buttons are brought in line with the player before the panel is seen.
  Show();
  panel_->Show(true);
  // OnFrame rests while there is no panel. Without this the end of the music would go unnoticed in
  // a panel opened later.
  Wake();
}

// Music that isn't repeated ends by itself.
void SpeakerSystem::OnFrame() {
  if (!panel_) return Rest();
  // The start button shows exactly while nothing plays, so equal values mean that the buttons are
  // out of date. When a song ends, both are false and Show runs.
  if (start_ && start_->active() == player_->IsPlaying()) Show();
}

// Changes that others have made meanwhile show too, without being sent again.
void SpeakerSystem::Show() {
  // The player's events also come while no panel is open, and then there are no controls to set.
  if (!panel_ || !start_) return;
  const bool plays = player_->IsPlaying();
  start_->SetActive(!plays);
  stop_->SetActive(plays);
  pause_->SetActive(plays);
  const Sound sound = player_->HowItSounds();
  const auto set = [](const Ref<Slider>& bar, float value) {
    // A slider that is being dragged is left alone, or the player's value would pull it from under
    // the person's hand.
    if (!bar || bar->held()) return;
    bar->SetQuietly(value);
    CreatorUI::SayValue(*bar);
  };
  set(volume_, sound.volume);
  set(distance_, sound.distance);
  if (loop_) loop_->SetQuietly(sound.loop);
}
