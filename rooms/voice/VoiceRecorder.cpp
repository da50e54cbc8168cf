/*
 * Cuts the microphone's samples into frames of 960, encodes each and hands it to the sink with its
 * number. Feed holds the lock through Encode and the sink, so a sink must not call back into
 * SetSink or SetRecording.
 */
#include "rooms/voice/VoiceRecorder.h"

#include <opus.h>

#include "rooms/net/NetLoop.h"
#include "rooms/voice/VoiceSpeaker.h"

VoiceRecorder::VoiceRecorder() : encoder_(opus_encoder_create(VoiceSpeaker::Rate, 1, OPUS_APPLICATION_VOIP, nullptr)) {
  opus_encoder_ctl(encoder_, OPUS_SET_BITRATE(24000));
  opus_encoder_ctl(encoder_, OPUS_SET_SIGNAL(OPUS_SIGNAL_VOICE));
  opus_encoder_ctl(encoder_, OPUS_SET_DTX(1));  // silence costs nothing
}

VoiceRecorder::~VoiceRecorder() { opus_encoder_destroy(encoder_); }

void VoiceRecorder::SetRecording(bool on) {
  if (recording_.exchange(on) == on) return;
  {
    // What was left from before a pause would otherwise be joined to the sound after it. The lock
    // is released before Changed, so a listener may feed at once.
    std::lock_guard hold(lock_);
    frame_.clear();
  }
  Changed();
}

void VoiceRecorder::SetDevice(std::string name) {
  if (name == device_) return;
  device_ = std::move(name);
  Restart();
}

// The 0.3 s span 15 frames, so short gaps between words still count as speaking.
bool VoiceRecorder::Transmitting() const { return recording_ && NetLoop::Now() - spokeAt_ < 0.3; }

void VoiceRecorder::SetSink(Sink sink) {
  std::lock_guard hold(lock_);
  sink_ = std::move(sink);
}

void VoiceRecorder::Feed(std::span<const float> mono) {
  if (!recording_) return;
  std::lock_guard hold(lock_);
  while (!mono.empty()) {
    // With 900 samples waiting and 480 coming, 60 fill the frame and the other 420 begin the next.
    size_t count = std::min(mono.size(), VoiceSpeaker::FrameSamples - frame_.size());
    frame_.insert(frame_.end(), mono.begin(), mono.begin() + static_cast<std::ptrdiff_t>(count));
    mono = mono.subspan(count);
    if (frame_.size() == VoiceSpeaker::FrameSamples) Encode();
  }
}

void VoiceRecorder::Encode() {
  float peak = 0;
  for (float sample : frame_) peak = std::max(peak, std::abs(sample));
  peak_ = std::min(peak, 1.0f);
  ++number_;  // silence counts, so that what follows it comes at its time
  if (sink_) {
    unsigned char bytes[1200];
    int size = opus_encode_float(encoder_, frame_.data(), VoiceSpeaker::FrameSamples, bytes, sizeof bytes);
    opus_int32 silent = 0;  // now and then it would still tell how silence sounds
    opus_encoder_ctl(encoder_, OPUS_GET_IN_DTX(&silent));
    // Opus returns a negative size on failure, and one of at most 2 bytes needs no sending.
    if (size > 2 && !silent) {
      spokeAt_ = NetLoop::Now();
      sink_(number_, {reinterpret_cast<char*>(bytes), static_cast<size_t>(size)});
    }
  }
  frame_.clear();
}
