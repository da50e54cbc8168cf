/*
 * Keeps the device's microphone in step with the recording flag of the voice recorder. A request
 * to speak only sets that flag; when the recorder reports a change, Follow closes the old
 * microphone, opens a new one if it is wanted, and passes the news on through changed. A
 * microphone that can't be opened or gets lost ends in GiveUp, which takes the flag back and shows
 * a notice.
 */
#include "app/people/voice/PhotonRecorderManager.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/sound/SoundSource.h"

using namespace Quelt::UI;

namespace {

VoiceRecorder& Recorder() { return *Multiplayer::Voice().recorder; }

bool MutedByModerator() {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  return player && player->isMuted;
}

// The one that was chosen; where that can't be opened, any other that can.
Own<Listening> OpenMicrophone() {
  auto hear = [recorder = Multiplayer::Voice().recorder](std::span<const float> samples, int) {
    recorder->Feed(samples);
  };
  std::vector<std::string> names = Microphones::Names();
  names.insert(names.begin(), "");
  // The later insertion lands in front, so the chosen device is tried first. It may come up again
  // from the list, which costs no more than a second attempt.
  if (!Recorder().device().empty()) names.insert(names.begin(), Recorder().device());
  for (const std::string& name : names) {
    if (Own<Listening> opened = Microphones::Listen(name, hear)) return opened;
  }
  return nullptr;
}

}  // namespace

void PhotonRecorderManager::Mute(VoiceRecorder& recorder) {
  recorder.recordWhenJoined = false;
  recorder.SetRecording(false);
}

void PhotonRecorderManager::OnCreate() {
  if (!Instance.Get()) Instance = this;
  Mute(Recorder());
}

void PhotonRecorderManager::OnStart() {
  Mute(Recorder());
  Recorder().Changed.Listen(this, &PhotonRecorderManager::Follow);
}

void PhotonRecorderManager::OnDisable() { Mute(Recorder()); }

// ---- the microphone

void PhotonRecorderManager::Follow() {
  *microphone_ = nullptr;
  if (Recorder().recording()) {
    *microphone_ = OpenMicrophone();
    // Leaves before changed(): a microphone that never opened isn't announced from here, and
    // GiveUp takes the recording flag back.
    if (!*microphone_) return GiveUp(Sounds::Heard() ? "voice.noMicrophone" : "voice.noSound");
  }
  changed();
}

void PhotonRecorderManager::OnFrame() {
  if (*microphone_ && (*microphone_)->Lost()) GiveUp(Sounds::Heard() ? "voice.pulledOut" : "voice.noSound");
}

void PhotonRecorderManager::GiveUp(std::string_view reason) {
  Recorder().SetRecording(false);
  QueltToasts::ShowKey(reason, ToastKind::Warning, 6);
}

// ---- on and off

void PhotonRecorderManager::setStatus(bool on) {
  // While a moderator's mute holds, GetVoiceStatus() is false, so SwitchSoundStatus() asks for on,
  // and that request ends here.
  if (!MutedByModerator()) Recorder().SetRecording(on);
}

bool PhotonRecorderManager::GetVoiceStatus() const { return !MutedByModerator() && Recorder().recording(); }
bool PhotonRecorderManager::IsTransmitting() const { return Recorder().Transmitting(); }
// A peak of 0.1 gives 0.4; from 0.25 upwards the level stays at 1.
float PhotonRecorderManager::VoiceLevel() const { return std::min(Recorder().Peak() * 4, 1.0f); }
