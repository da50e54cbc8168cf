/*
 * Decodes a film on a thread of its own, a few pictures ahead, for a player that takes them when
 * they are due. Run opens the file, publishes about_ and reads packet after packet; Read puts what
 * they hold into pictures_ and into the Feed, from which the sound is drawn. Seek and Leave set
 * flags that the thread looks at between its steps. The queue and flags are guarded by mutex_, the
 * samples by the feed's own; where both are held, mutex_ is taken first.
 */
#include "engine/film/FilmReader.h"

#include <algorithm>
#include <cmath>

#include "base/Workers.h"
#include "engine/files/MediaFile.h"
#include "engine/sound/Between.h"
#include "engine/sound/Mixer.h"

namespace {
// Checked between packets, so a packet with several pictures can go past it.
constexpr size_t PicturesAhead = 5;

// All of them straight from the film: that is quicker than to halve each once more.
void Copy(const MediaFile& media, int width, int height, std::vector<Pixels>& copies) {
  // Ends with 1 x 1 included: 1920 x 1080 makes 11 copies. Buffers from earlier pictures are
  // filled again.
  for (size_t i = 0;; ++i, width = std::max(width / 2, 1), height = std::max(height / 2, 1)) {
    if (i == copies.size()) copies.emplace_back();
    copies[i].width = width;
    copies[i].height = height;
    media.CopyPicture(width, height, copies[i].rgba);
    if (width == 1 && height == 1) return;
  }
}

// It may end with its picture on any thread, but textures end on the main one.
std::shared_ptr<TextureUpload> Upload(const std::vector<Pixels>& copies) {
  return {new TextureUpload(copies, FilmReader::Options),
          [](TextureUpload* made) { Workers::Post([made] { delete made; }); }};
}

}  // namespace

void FilmReader::Feed::Read(std::span<float> stereo) {
  std::lock_guard lock(mutex_);
  size_t count = 0;
  if (running && speed != 1) {
    count = Stretch(stereo);
  } else if (running) {
    count = std::min(stereo.size(), samples_.size());
    std::copy_n(samples_.begin(), count, stereo.begin());
    Use(count);
  }
  // While halted this is all silence and no sample is used, so Given stands still too.
  std::fill(stereo.begin() + static_cast<ptrdiff_t>(count), stereo.end(), 0.0f);
}

void FilmReader::Feed::Use(size_t count) {
  samples_.erase(samples_.begin(), samples_.begin() + static_cast<ptrdiff_t>(count));
  // given_ counts floats, two a frame. between_ counts frames and moves back with what was erased:
  // 480.4 less 960 floats leaves 0.4.
  given_ += count;
  between_ = std::max(between_ - static_cast<double>(count / 2), 0.0);
}

// Fills what it has samples for, and answers how much that is.
size_t FilmReader::Feed::Stretch(std::span<float> stereo) {
  size_t filled = 0;
  const auto frames = static_cast<int64_t>(samples_.size() / 2);
  const auto sample = [&](int64_t frame, size_t side) {
    return samples_[static_cast<size_t>(std::clamp<int64_t>(frame, 0, frames - 1)) * 2 + side];
  };
  // At a speed of 1.25, four frames are read at 0, 1.25, 2.5 and 3.75 and five are used up, so
  // Given tells film time. Without samples the loop isn't entered, which spares the clamp an upper
  // bound of -1.
  for (; filled + 1 < stereo.size() && between_ + 1 < static_cast<double>(frames); between_ += speed) {
    const auto at = static_cast<int64_t>(between_);
    const auto share = static_cast<float>(between_ - static_cast<double>(at));
    for (size_t side : {0u, 1u})
      stereo[filled++] =
          BetweenSamples(sample(at - 1, side), sample(at, side), sample(at + 1, side), sample(at + 2, side), share);
  }
  Use(std::min(static_cast<size_t>(between_) * 2, samples_.size()));
  return filled;
}

double FilmReader::Feed::Given() const {
  std::lock_guard lock(mutex_);
  return static_cast<double>(given_ / 2) / Mixer::Rate;
}

bool FilmReader::Feed::Empty() const {
  std::lock_guard lock(mutex_);
  return samples_.empty();
}

// The thread starts at once and uses the other members, so these must be declared before thread_.
FilmReader::FilmReader(Wish wish) : wish_(std::move(wish)), thread_([this] { Run(); }) {}

FilmReader::~FilmReader() {
  Leave();
  thread_.join();
}

void FilmReader::Leave() {
  std::lock_guard lock(mutex_);
  leave_ = true;
  if (abort_) abort_();
  changed_.notify_all();
}

bool FilmReader::Ready() {
  std::lock_guard lock(mutex_);
  return ready_;
}

void FilmReader::Run() {
  MediaFile media;
  {
    std::lock_guard lock(mutex_);
    abort_ = [&media] { media.Abort(); };
    // Leave may have come before there was an abort_ to call.
    if (leave_) media.Abort();
  }
  About about;
  about.problem = media.Open(wish_.address, wish_.certificate);
  if (about.problem.empty() && !media.HasPictures()) about.problem = "it holds no pictures";
  if (about.problem.empty()) {
    media.WantSound(Mixer::Rate, 2);
    // 3840 x 2160 with a longest of 1920 gives 0.5 and so 1920 x 1080; smaller films keep their
    // size.
    double size = std::min(1.0, static_cast<double>(wish_.longest) / std::max({media.Width(), media.Height(), 1}));
    auto side = [size](int pixels) { return std::max(static_cast<int>(std::lround(pixels * size)), 1); };
    about = {side(media.Width()), side(media.Height()), media.Seconds(), media.FrameSeconds(), media.HasSound(), ""};
  }
  std::unique_lock lock(mutex_);
  about_ = about;
  ready_ = true;
  changed_.notify_all();
  while (about.problem.empty() && !leave_) {
    if (seek_ >= 0) {
      from_ = std::exchange(seek_, -1);
      over_ = !media.Seek(from_);
    }
    if (over_ || pictures_.size() >= PicturesAhead) {
      // Take, Seek and Leave wake it, and the loop then looks at everything again.
      changed_.wait(lock);
      continue;
    }
    lock.unlock();
    Read(media);
    lock.lock();
  }
  // Still under the lock and before media ends, so Leave can't call into one that is gone.
  abort_ = nullptr;
}

// One packet, and what came of it. What lies before the place that was asked for is passed over.
void FilmReader::Read(MediaFile& media) {
  bool more = media.ReadPacket();
  while (media.NextSound()) {
    auto samples = media.SoundSamples();
    double begins = media.SoundTime();
    std::unique_lock lock(mutex_);
    if (seek_ >= 0 || leave_) return;
    // Rounded in frames and then doubled, so left and right stay paired: 480 frames too early skip
    // 960 floats.
    auto early = static_cast<int64_t>(std::llround((from_ - begins) * Mixer::Rate)) * 2;
    if (early >= static_cast<int64_t>(samples.size())) continue;
    if (early > 0) samples = samples.subspan(static_cast<size_t>(early));
    std::lock_guard feeding(feed_->mutex_);
    feed_->samples_.insert(feed_->samples_.end(), samples.begin(), samples.end());
  }
  while (media.NextPicture()) {
    Picture picture;
    picture.time = media.PictureTime();
    picture.number = std::llround(picture.time / std::max(media.FrameSeconds(), 1e-3));
    {
      std::lock_guard lock(mutex_);
      if (seek_ >= 0 || leave_) return;
      // At 0.04 s a picture and a seek to 1.0, the one at 0.96 is over by then and dropped. For
      // 1.01 the one at 1.0 stays, as its turn still lasts.
      if (picture.time + media.FrameSeconds() <= from_ + 1e-6) continue;
      if (!spare_.empty()) {
        picture.copies = std::move(spare_.back());
        spare_.pop_back();
      }
    }
    Copy(media, about_.width, about_.height, picture.copies);
    if (wish_.texture && !std::exchange(textured_, true)) picture.texture = Upload(picture.copies);
    std::lock_guard lock(mutex_);
    // A seek during the copy has emptied the queue, and this picture belongs to the old place.
    if (seek_ >= 0) return;
    pictures_.push_back(std::move(picture));
    changed_.notify_all();
  }
  if (more) return;
  std::lock_guard lock(mutex_);
  over_ = true;
  changed_.notify_all();
}

void FilmReader::Seek(double seconds) {
  std::lock_guard lock(mutex_);
  // Kept from going below 0, which stands for no request.
  seek_ = std::max(seconds, 0.0);
  over_ = false;
  while (!pictures_.empty()) {
    spare_.push_back(std::move(pictures_.front().copies));
    pictures_.pop_front();
  }
  std::lock_guard feeding(feed_->mutex_);
  feed_->samples_.clear();
  feed_->given_ = 0;
  changed_.notify_all();
}

bool FilmReader::Take(double time, bool all, Picture& into) {
  std::lock_guard lock(mutex_);
  bool found = false;
  // With pictures at 1.00, 1.04 and 1.08 and a time of 1.05, all gives 1.00 now and 1.04 at the
  // next call; without it 1.04 comes at once and 1.00 is dropped.
  while (!pictures_.empty() && pictures_.front().time <= time + 1e-6 && !(all && found)) {
    // The swap hands back the buffers of the picture taken before, for Read to fill again.
    std::swap(into, pictures_.front());
    if (!pictures_.front().copies.empty()) spare_.push_back(std::move(pictures_.front().copies));
    pictures_.pop_front();
    found = true;
  }
  if (found) changed_.notify_all();
  return found;
}

bool FilmReader::Waits(double time) {
  std::lock_guard lock(mutex_);
  return !over_ && (seek_ >= 0 || pictures_.empty() || pictures_.back().time < time);
}

bool FilmReader::Over(double time) {
  std::lock_guard lock(mutex_);
  // The last picture keeps its turn: ten seconds at 0.04 s a picture are over from 9.96 on.
  return over_ && seek_ < 0 && pictures_.empty() && time >= about_.seconds - about_.frameSeconds;
}

void FilmReader::WaitFor(double time) {
  std::unique_lock lock(mutex_);
  // Enough is a full queue or a picture past the time; after ten seconds it goes on regardless.
  changed_.wait_for(lock, std::chrono::seconds(10), [&] {
    if (!ready_) return false;
    if (!about_.problem.empty() || over_) return true;
    return seek_ < 0 && (pictures_.size() >= PicturesAhead || (!pictures_.empty() && pictures_.back().time > time));
  });
}
