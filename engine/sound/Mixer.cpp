/*
 * Sums the playing voices into one stereo stream. Mix cuts a request into short blocks; for each
 * voice AddTo fetches samples through Take and adds them with gliding gains, then volume and a
 * limiter are applied to the sum. Callers hold ids instead of voices: Add and Remove just append
 * or mark under the mutex, and Mix is the place where ended voices are erased.
 */
#include "engine/sound/Mixer.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "engine/sound/Between.h"

namespace {

// Gains glide and the limiter moves once per block, so a fade lasts 256 / 48000 s, about 5 ms.
constexpr size_t BlockFrames = 256;

int64_t Now() { return std::chrono::steady_clock::now().time_since_epoch().count(); }

}  // namespace

Mixer::Id Mixer::Add(Voice voice) {
  std::lock_guard lock(mutex_);
  // Ids start at 1, which leaves 0 free to mean no voice.
  playing_.push_back({++last_, std::move(voice)});
  return last_;
}

// The caller must hold the mutex, also for as long as it uses the pointer. A voice that is fading
// out counts as gone already.
Mixer::Playing* Mixer::Find(Id id) {
  for (Playing& playing : playing_) {
    if (playing.id == id && !playing.leaving && !playing.ended) return &playing;
  }
  return nullptr;
}

size_t Mixer::Count() const {
  std::lock_guard lock(mutex_);
  return playing_.size();
}

// Blocks come in jumps; between them time goes on as the device plays.
double Mixer::Time(Id id) const {
  std::lock_guard lock(mutex_);
  const Playing* playing = Find(id);
  if (!playing) return -1;
  const Voice& voice = playing->voice;
  int rate = voice.data ? voice.data->rate : voice.feed->Rate();
  double time = voice.position / rate;
  if (!live_ || blockFrames_ == 0 || voice.paused || (paused_ && voice.heldByPause)) return time;
  // Mix has moved the position to the end of its block before the block is heard. For 512 frames
  // that is 10.7 ms too far: right after mixing this much is taken off, and it shrinks to nothing
  // as the block plays. A late next block can't push the time further.
  double late = static_cast<double>(blockFrames_) / Rate;
  double since = std::min(static_cast<double>(Now() - mixedAt_) * 1e-9, late);
  return std::max(0.0, time + (since - late) * voice.pitch);
}

void Mixer::Remove(Id id) {
  std::lock_guard lock(mutex_);
  if (Playing* playing = Find(id)) playing->leaving = true;
}

// Writes the voice's own samples, two channels at our rate, and answers how many frames there were.
size_t Mixer::Take(Playing& playing, std::span<float> stereo) {
  Voice& voice = playing.voice;
  size_t wanted = stereo.size() / 2;
  if (voice.feed) {
    voice.feed->Read(stereo);
    // A feed sets its own pace, so pitch does not count here; the position is kept for Time.
    voice.position += static_cast<double>(wanted) * voice.feed->Rate() / Rate;
    playing.ended = voice.feed->Ended();
    return wanted;
  }
  const SoundData& data = *voice.data;
  auto frames = static_cast<int64_t>(data.Frames());
  size_t channels = static_cast<size_t>(data.channels), right = channels > 1 ? 1 : 0;
  // Frames of the data per frame of output: 44100 Hz at pitch 1 gives 0.91875.
  double step = voice.pitch * static_cast<double>(data.rate) / Rate;
  const float* samples = data.samples.data();
  for (size_t i = 0; i < wanted; ++i) {
    // Checked before each read, because a silent voice may have been moved past its end in AddTo.
    if (voice.position >= static_cast<double>(frames) || voice.position < 0 || frames == 0) {
      if (!voice.loop || frames == 0) {
        playing.ended = true;
        return i;
      }
      // The fraction survives the jump, so a loop keeps its beat: 100.25 of 100 frames becomes
      // 0.25, and -1 becomes 99.
      voice.position = std::fmod(voice.position, static_cast<double>(frames));
      if (voice.position < 0) voice.position += static_cast<double>(frames);
    }
    auto at = static_cast<int64_t>(voice.position);
    auto share = static_cast<float>(voice.position - static_cast<double>(at));
    if (share == 0) {
      const float* frame = samples + static_cast<size_t>(at) * channels;
      stereo[i * 2] = frame[0];
      stereo[i * 2 + 1] = frame[right];
    } else {
      const float* frame[4];
      if (at >= 1 && at + 2 < frames) {
        for (int64_t k = 0; k < 4; ++k) frame[k] = samples + static_cast<size_t>(at - 1 + k) * channels;
      } else {
        for (int64_t k = 0; k < 4; ++k) {
          int64_t near = at - 1 + k;
          // Neighbours beyond the edge come from the other end in a loop, else the edge repeats.
          // At frame 99 of 100 a loop reads 98, 99, 0 and 1.
          near = voice.loop ? (near + frames) % frames : std::clamp<int64_t>(near, 0, frames - 1);
          frame[k] = samples + static_cast<size_t>(near) * channels;
        }
      }
      stereo[i * 2] = BetweenSamples(frame[0][0], frame[1][0], frame[2][0], frame[3][0], share);
      stereo[i * 2 + 1] =
          right ? BetweenSamples(frame[0][1], frame[1][1], frame[2][1], frame[3][1], share) : stereo[i * 2];
    }
    voice.position += step;
  }
  return wanted;
}

void Mixer::AddTo(Playing& playing, std::span<float> stereo) {
  Voice& voice = playing.voice;
  bool held = voice.paused || (paused_ && voice.heldByPause);
  std::array<float, 2> target = held || playing.leaving ? std::array<float, 2>{0, 0} : voice.gain;
  // A new voice starts at its full gain, so that its attack is not softened.
  if (playing.now[0] < 0) playing.now = target;
  bool silent = target[0] == 0 && target[1] == 0 && playing.now[0] == 0 && playing.now[1] == 0;
  if (held && silent) return;
  size_t frames = stereo.size() / 2;
  // Feeds are left out, since they go on only by being read.
  if (silent && voice.data) {  // unheard, but time goes on
    voice.position += static_cast<double>(frames) * voice.pitch * voice.data->rate / Rate;
    playing.ended = !voice.loop && voice.position >= static_cast<double>(voice.data->Frames());
    return;
  }
  block_.resize(frames * 2);
  size_t count = Take(playing, block_);
  std::array<float, 2> gain = playing.now, change;
  for (size_t side : {0u, 1u}) change[side] = (target[side] - gain[side]) / static_cast<float>(frames);
  // A spread of 1 keeps the channels apart (1 and 0); a spread of 0 gives both sides the same half
  // and half.
  float own = (1 + voice.spread) / 2, other = (1 - voice.spread) / 2;
  for (size_t i = 0; i < count; ++i) {
    float left = block_[i * 2], right = block_[i * 2 + 1];
    stereo[i * 2] += (left * own + right * other) * gain[0];
    stereo[i * 2 + 1] += (right * own + left * other) * gain[1];
    gain[0] += change[0];
    gain[1] += change[1];
  }
  // Set exactly instead of taking the summed steps, whose rounding would spoil the comparison with
  // 0 above.
  playing.now = target;
}

void Mixer::Mix(std::span<float> stereo) {
  std::lock_guard lock(mutex_);
  mixedAt_ = Now();
  blockFrames_ = static_cast<int>(stereo.size() / 2);
  std::fill(stereo.begin(), stereo.end(), 0.0f);
  for (size_t at = 0; at < stereo.size(); at += BlockFrames * 2) {
    auto block = stereo.subspan(at, std::min(BlockFrames * 2, stereo.size() - at));
    for (Playing& playing : playing_) {
      if (playing.ended) continue;
      AddTo(playing, block);
      // AddTo has just brought its gains to 0 within this block.
      if (playing.leaving) playing.ended = true;
    }
    // Too loud a sum is turned down as a whole, and comes back slowly.
    float loudest = 0, volume = volume_;
    for (float& sample : block) loudest = std::max(loudest, std::abs(sample *= volume));
    float allowed = loudest > 0.98f ? 0.98f / loudest : 1;
    // Falls at once and rises by 0.002 a block: a sum of 1.96 gives 0.5, and the way back to 1
    // takes 250 blocks, about 1.3 s.
    limit_ = std::min(allowed, limit_ + 0.002f);
    if (limit_ < 1) {
      for (float& sample : block) sample *= limit_;
    }
    peak_ = loudest * limit_;
  }
  std::erase_if(playing_, [](const Playing& playing) { return playing.ended; });
}
