/*
 * Turns voice samples into mouth frames, those into text and back, and blends between frames for a
 * given time.
 */
#include "app/activity/voices/QueltVoiceTrack.h"

#include "base/data/Base64.h"
#include "engine/sound/SpokenFrames.h"

namespace Quelt::Creator {

QueltVoiceTrack QueltVoiceTrack::Read(std::string_view text) {
  constexpr std::string_view Allowed = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=\r\n \t";
  // One character outside Base64 and white space makes the whole track empty.
  if (text.find_first_not_of(Allowed) != text.npos) return {};
  return {Base64::Decode(text)};
}

std::string QueltVoiceTrack::Write() const { return Base64::Encode(frames); }

QueltVoiceTrack QueltVoiceTrack::FromSamples(std::span<const float> samples, int rate) {
  return {SpokenFrames(samples, rate)};
}

QueltVoiceTrack::Moment QueltVoiceTrack::At(double seconds) const {
  const double place = seconds * Hz;
  // Written as a negation so that NaN is turned away, too.
  if (Count() == 0 || !(place >= 0) || place > Count()) return {};
  const auto last = static_cast<size_t>(Count() - 1);
  // At 0.05 seconds the place is 1.5: frames 1 and 2 are mixed half and half. Behind the last
  // frame, that frame is held.
  const size_t now = std::min(static_cast<size_t>(place), last), next = std::min(now + 1, last);
  const auto share = static_cast<float>(std::min(place - static_cast<double>(now), 1.0));
  auto value = [&](size_t which) {
    const float from = frames[now * Values + which], to = frames[next * Values + which];
    return (from + (to - from) * share) / 255;
  };
  return {value(0), value(1), value(2), value(3)};
}

}  // namespace Quelt::Creator
