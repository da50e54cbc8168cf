/*
 * Follows the room's shared music state with two sources, so one piece can fade out while the next
 * fades in. A change just marks the state as stale; the next frame reads it in Follow, and a new
 * piece is loaded and started in Begin. OnFrame then moves both volumes towards their goals and
 * stops a source that has become silent.
 */
#include "app/activity/present/PresentMusic.h"

#include "app/activity/present/QueltPresent.h"
#include "app/activity/voices/QueltVoices.h"
#include "engine/scene/AskWhileWanted.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltAudioSourceBus;

MusicState MusicState::Now() { return Record::Read<MusicState>(Net::RoomInfo(Key), Record::Documents).OrDefault(); }

void PresentMusic::OnCreate() {
  sources_[0] = AddSource("MusicA");
  sources_[1] = AddSource("MusicB");
  room_->Changed.Listen(this, &PresentMusic::Look);
}

QueltAudioSourceBus& PresentMusic::AddSource(const char* name) {
  Node& child = node().AddChild(name);
  child.Add<SoundSource>([](SoundSource& source) { source.loop = true; });
  return child.Add<QueltAudioSourceBus>([](QueltAudioSourceBus& bus) {
    bus.bus = UI::QueltAudioBus::Music;
    bus.authoredVolume = 0;
    bus.takeAuthoredVolumeFromSource = false;
  });
}

void PresentMusic::OnFrame() {
  if (std::exchange(stale_, false)) Follow();
  if (!once_.empty() && Clock::RealTime() >= endsAt_) over_ = std::exchange(once_, {});
  const bool spoken = Clock::RealTime() < *QueltPresent::DuckUntil;
  const float loud = state_.volume * (state_.low ? LowShare : 1) * (spoken ? state_.duck : 1);
  // The way from 0 to 1 takes the whole fade time: with 2 seconds, reaching 0.8 takes 1.6.
  const float step = Clock::RealDelta() / state_.fade;
  for (const Ref<QueltAudioSourceBus>& bus : sources_) {
    const float is = bus->authoredVolume, wanted = bus == current_ ? loud : 0;
    if (is != wanted) bus->SetAuthoredVolume(is < wanted ? std::min(is + step, wanted) : std::max(is - step, wanted));
    if (bus != current_ && bus->authoredVolume <= 0.001f && bus->source && bus->source->playing()) bus->source->Stop();
  }
}

std::string PresentMusic::PieceOf(const MusicState& state) {
  // The start time is part of it, so the same track started again counts as a new piece.
  return state.track && state.url ? *state.url + "@" + std::to_string(state.startedAt.value_or(0)) : std::string();
}

bool PresentMusic::IsOver(const MusicState& state) { return !over_->empty() && PieceOf(state) == *over_; }

void PresentMusic::Follow() {
  state_ = MusicState::Now();
  // Kept above zero, because OnFrame divides by it.
  state_.fade = std::clamp(state_.fade, 0.1f, 10.0f);
  state_.volume = Clamp01(state_.volume);
  state_.duck = Clamp01(state_.duck);
  std::string piece = PieceOf(state_);
  if (piece == piece_) return;  // it only is louder or softer now
  piece_ = piece;
  if (piece.empty()) {
    current_ = nullptr;
  } else {
    Begin(state_, std::move(piece)).Forget();
  }
}

// The old music plays until the next piece is loaded.
Task<> PresentMusic::Begin(MusicState state, std::string piece) {
  const int64_t startedAt = state.startedAt.value_or(QueltPresent::Now());
  const Own<SoundClip> clip =
      co_await AskWhileWanted([&] { return QueltVoices::Load(*state.url); }, [&] { return piece_ == piece; });
  // The room may have moved on during the load; then a newer Begin or silence has taken over.
  if (!clip || piece_ != piece) co_return;
  const double since = std::max(QueltPresent::Since(startedAt), 0) / 1000.0, length = std::max(clip->Seconds(), 0.01);
  once_ = state.loop ? std::string() : piece;
  // A clip of 180 seconds that began 30 seconds ago ends in 150.
  endsAt_ = Clock::RealTime() + length - since;
  if (!state.loop && since >= length) {
    current_ = nullptr;
    co_return;
  }
  // Picks the source that isn't current: true gives 1, false gives 0, also when nothing plays.
  QueltAudioSourceBus& next = *sources_[current_ == sources_[0]];
  SoundSource& source = *next.node().Get<SoundSource>();
  source.Stop();
  source.clip = clip;
  source.loop = state.loop;
  source.Play();
  // 150 seconds into a loop of 60, it joins at 30.
  source.SetTime(std::fmod(since, length));
  current_ = next;
}

}  // namespace Quelt::Creator
