/*
 * Plays the voice of whoever created the view and works out from loudness who is speaking.
 * Somebody else's speaker feeds the sound source; the person's own voice is only measured, at the
 * recorder. OnFrame notes the last loud moment, and HighlightVoice turns it into the badge.
 */
#include "app/network/VoiceView.h"

#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float Audible = 0.01f;
constexpr double Breath = 0.35;  // seconds between two words

struct Voice final : SoundFeed {
  explicit Voice(std::shared_ptr<VoiceSpeaker> from) : speaker(std::move(from)) {}
  void Read(std::span<float> stereo) override {
    mono.resize(stereo.size() / 2);
    speaker->Read(mono);
    // The speaker gives one channel, so 960 stereo values need 480 of its samples, each written
    // left and right.
    for (size_t i = 0; i < mono.size(); ++i) stereo[2 * i] = stereo[2 * i + 1] = mono[i];
  }
  std::shared_ptr<VoiceSpeaker> speaker;
  std::vector<float> mono;
};

}  // namespace

void VoiceView::OnSpawned(NetView& view) {
  mine_ = view.IsMine();
  if (mine_ || !source) return;
  *speaker_ = Multiplayer::Voice().Speaker(view.view().creator());
  source->SetFeed(std::make_shared<Voice>(*speaker_));
  source->Play();
}

void VoiceView::OnFrame() {
  const VoiceRecorder& own = *Multiplayer::Voice().recorder;
  float loud = mine_ && own.Transmitting() ? own.Peak() : *speaker_ ? (*speaker_)->Peak() : 0;
  if (loud > Audible) spokeAt_ = Clock::RealTime();
}

bool VoiceView::IsRecording() const { return mine_ && Multiplayer::Voice().recorder->recording(); }
// Negative means not heard yet. Last loud at 10.0, a person still speaks at 10.3 but not at 10.4,
// so the badge doesn't flicker between words.
bool VoiceView::IsSpeaking() const { return spokeAt_ >= 0 && Clock::RealTime() - spokeAt_ < Breath; }

// ---- how it shows

void HighlightVoice::Show(bool records, bool speaks) {
  if (microphone) microphone->SetActive(records);
  if (speaker) speaker->SetActive(speaks);
}

void HighlightVoice::OnFrame() {
  if (view) Show(view->IsRecording(), view->IsSpeaking());
}
