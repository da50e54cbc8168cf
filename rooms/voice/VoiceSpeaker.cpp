/*
 * Evens out the uneven arrival of frames: Put sorts them into a jitter buffer, and Read draws
 * samples from it at the mixer's pace, decoding through Next. Both hold one lock. The count of
 * missing frames ties them together: past 25, Next leaves the buffer alone until Put resets it.
 */
#include "rooms/voice/VoiceSpeaker.h"

#include <opus.h>
#include <speex/speex_jitter.h>

VoiceSpeaker::VoiceSpeaker()
    : decoder_(opus_decoder_create(Rate, 1, nullptr)),
      buffer_(jitter_buffer_init(FrameSamples)),
      frame_(FrameSamples) {}

VoiceSpeaker::~VoiceSpeaker() {
  jitter_buffer_destroy(buffer_);
  opus_decoder_destroy(decoder_);
}

void VoiceSpeaker::Put(uint32_t number, std::string_view frame) {
  std::lock_guard hold(lock_);
  // After a silence the line's delay is measured anew.
  if (missing_ > 25) {
    jitter_buffer_reset(buffer_);
    missing_ = 0;
  }
  std::string bytes(frame);
  JitterBufferPacket packet{};
  packet.data = bytes.data();
  packet.len = static_cast<spx_uint32_t>(bytes.size());
  // Counted in samples, so frame 3 begins at 2880; a number left out leaves a gap of its true
  // length.
  packet.timestamp = number * FrameSamples;
  packet.span = FrameSamples;
  jitter_buffer_put(buffer_, &packet);
}

void VoiceSpeaker::Read(std::span<float> mono) {
  std::lock_guard hold(lock_);
  while (!mono.empty()) {
    // True on the first Read as well. A request for 1024 samples takes 960 from one frame and 64
    // from the next.
    if (taken_ == frame_.size()) Next();
    size_t count = std::min(mono.size(), frame_.size() - taken_);
    std::copy_n(frame_.begin() + static_cast<std::ptrdiff_t>(taken_), count, mono.begin());
    taken_ += count;
    mono = mono.subspan(count);
  }
}

void VoiceSpeaker::Next() {
  taken_ = 0;
  char bytes[2000];
  JitterBufferPacket packet{};
  packet.data = bytes;
  packet.len = sizeof bytes;
  spx_int32_t start = 0;
  int samples = 0;
  if (missing_ <= 25 && jitter_buffer_get(buffer_, &packet, FrameSamples, &start) == JITTER_BUFFER_OK) {
    missing_ = 0;
    samples = opus_decode_float(decoder_, reinterpret_cast<unsigned char*>(bytes), static_cast<int>(packet.len),
                                frame_.data(), FrameSamples, 0);
  } else if (++missing_ <= 4) {
    samples = opus_decode_float(decoder_, nullptr, 0, frame_.data(), FrameSamples, 0);  // a guess from what went before
  }
  jitter_buffer_tick(buffer_);
  // A failed decode gives a negative count, and a long gap gives 0; either way the whole frame
  // becomes silence.
  std::fill(frame_.begin() + std::max(0, samples), frame_.end(), 0.0f);
  float peak = 0;
  for (float sample : frame_) peak = std::max(peak, std::abs(sample));
  peak_ = std::min(peak, 1.0f);
}
