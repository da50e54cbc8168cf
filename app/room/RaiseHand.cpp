/*
 * Holds whether the hand of the person here is up, and writes it to their body's animator each
 * frame. HandSound reads that same flag from the animator beside it to time how long a hand counts
 * as calling, which AddFaces asks of the others. Raise also starts the sound, which goes through
 * the network view if there is one. Leave to raise hands arrives as a call, and losing it lowers
 * the hand.
 */
#include "app/room/RaiseHand.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/sound/QueltAudio.h"
#include "app/network/FixedViews.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/room/Leading.h"
#include "app/room/RoomTool.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {
const int32_t Waving = ParameterId("isWaving");
}

void RaiseHand::OnCreate() {
  Instance = this;
  RoomView& view = node().Need<NetView>().view();
  view.TakeFixed(FixedViews::RaisedHands);
  view.calls.Add("RPC_AllowHandRasing", this, &RaiseHand::RPC_AllowHandRasing);
}

void RaiseHand::AllowHandRaising(bool allow) { node().Get<NetView>()->Keep("RPC_AllowHandRasing", allow); }

// Lowering works although allowed_ is already false, since Raise checks it only on the way up.
void RaiseHand::RPC_AllowHandRasing(bool allow) {
  allowed_ = allow;
  if (!allow) Raise(false);
}

// Asking for the state it already has does nothing, so the sound comes once for each time the hand
// goes up.
void RaiseHand::Raise(bool up) {
  if (up == isUp_ || (up && !allowed_)) return;
  isUp_ = up;
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (auto* sound = me && up ? me->node().Get<HandSound>() : nullptr) sound->Tell();
}

void RaiseHand::OnFrame() {
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (auto* body = me ? me->node().Get<Animator>() : nullptr) body->SetBool(Waving, isUp_);
}

// Appends to what the list already holds. Bodies without a HandSound or a head to be found are
// passed over.
void RaiseHand::AddFaces(std::vector<Vector3>& heads) {
  for (const Ref<PlayerNetworkSetup>& one : *PlayerNetworkSetup::Live) {
    const HandSound* hand = one && one != PlayerNetworkSetup::Instance.Get() ? one->node().Get<HandSound>() : nullptr;
    if (!hand || !hand->IsCalling()) continue;
    if (const std::optional<Vector3> head = HeadsInView::MiddleOf(one->node().Get<Animator>())) heads.push_back(*head);
  }
}

void RaiseHand::AddTools() {
  RoomTools::Add({.id = "RaiseHand",
                  .group = RoomTool::Group::Rail,
                  .icon = "emoji_people",
                  .label = "hand.raise.tip",
                  .press =
                      [] {
                        if (Instance) Instance->Raise(!Instance->IsUp());
                      },
                  .shown = [] { return Allowed() && !EditMode::IsOn() && !Quelt::UI::WordsInRoom::IsCloseWork(); },
                  .lit = [] { return Instance && Instance->IsUp(); },
                  .inPlay = true,
                  .wrist = {.label = "wrist.hand"}});
  // Two tools, of which at most one is shown: the one that would change something. While hands are
  // allowed, that is NoHands.
  for (const bool allow : {false, true}) {
    RoomTools::Add({.id = allow ? "AllowHands" : "NoHands",
                    .icon = allow ? "emoji_people" : "block",
                    .label = allow ? "hand.allow" : "hand.forbid",
                    .press =
                        [allow] {
                          if (Instance) Instance->AllowHandRaising(allow);
                        },
                    .shown = [allow] { return Instance && Allowed() != allow && Leading::May(); }});
  }
}

// ---- its sound

namespace {

// Two soft notes, the second one higher: a question rather than an alarm.
std::shared_ptr<const SoundData> Ask() {
  // Multiplied before it is divided, in whole numbers: 22050 * 9 / 10 = 19845 samples, 0.9
  // seconds.
  constexpr int Rate = 22050, Count = Rate * 9 / 10;
  struct Note {
    float pitch, begins;
  };
  auto sound = std::make_shared<SoundData>(SoundData{1, Rate, std::vector<float>(Count)});
  for (int i = 0; i < Count; ++i) {
    const float time = static_cast<float>(i) / Rate;
    float sample = 0;
    for (const Note& note : {Note{587.33f, 0}, {880, 0.14f}}) {
      const float since = time - note.begins, turn = 2 * Pi * note.pitch * since;
      // Each note swells over 8 milliseconds, so that it doesn't start with a click, and then dies
      // away; the overtone an octave higher has a quarter of the strength.
      if (since > 0)
        sample += std::exp(-since / 0.18f) * Clamp01(since / 0.008f) * (std::sin(turn) + 0.25f * std::sin(2 * turn));
    }
    // The last 2000 samples fade to zero, as the notes are still faintly audible where the clip
    // ends: 1000 samples before the last one, the factor is 0.5.
    sound->samples[static_cast<size_t>(i)] = 0.4f * sample * Clamp01(static_cast<float>(Count - 1 - i) / 2000);
  }
  return sound;
}

}  // namespace

Own<SoundClip> HandSound::Clip() {
  static PerRun<Own<SoundClip>> clip;
  if (!*clip) clip = SoundClip::Made("RaiseHand", Ask);
  return clip;
}

void HandSound::OnSpawned(NetView& view) {
  view_ = view;
  view.view().calls.Add("PlayRaiseHandAudio", this, &HandSound::PlayRaiseHandAudio);
}

// Keeps the time at which the flag was first seen set; 0 stands for a hand that is down. A body
// that is missing also resets it.
void HandSound::OnFrame() {
  const auto* body = node().Get<Animator>();
  if (!body || !body->GetBool(Waving))
    upSince_ = 0;
  else if (upSince_ == 0)
    upSince_ = Clock::RealTime();
}

bool HandSound::IsCalling() const { return upSince_ > 0 && Clock::RealTime() < upSince_ + Calls; }

// Without a view, or with an id of 0, nobody else can be told which body it is, so it sounds here
// alone.
void HandSound::Tell() {
  if (view_ && view_->id())
    view_->view().Call(CallTo::Everyone, "PlayRaiseHandAudio", view_->id());
  else
    Run(Play());
}

// The id picks the body that is meant; any other ignores the call.
void HandSound::PlayRaiseHandAudio(int32_t viewID) {
  if (view_ && viewID == view_->id()) Run(Play());
}

Routine HandSound::Play() {
  // The source is made at the first call and kept for later ones. It must not play on start,
  // because the wait below comes first.
  if (!*source_) {
    source_ = Ref<SoundSource>(node().AddChild("HandSound").Add<SoundSource>([](SoundSource& made) {
      made.clip = Clip();
      made.playOnStart = false;
      made.rollOff = SoundSource::RollOff::Linear;
      made.maxDistance = 30;
      made.minDistance = 1;
      made.spatial = 0.5f;
    }));
    (*source_)->node().Add<Quelt::UI::QueltAudioSourceBus>();
  }
  co_await RealSeconds(Delay);
  // Asked again, because the source may have gone during the wait.
  if (*source_) (*source_)->Play();
}
