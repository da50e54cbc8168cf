#include "engine/film/FilmReader.h"

#include <algorithm>
#include <cmath>

#include "engine/film/MediaFile.h"
#include "engine/sound/Mixer.h"

namespace {
constexpr size_t PicturesAhead = 5;
}

void FilmReader::Feed::Read(std::span<float> stereo) {
  std::lock_guard lock(mutex_);
  size_t count = running ? std::min(stereo.size(), samples_.size()) : 0;
  std::copy_n(samples_.begin(), count, stereo.begin());
  std::fill(stereo.begin() + static_cast<ptrdiff_t>(count), stereo.end(), 0.0f);
  samples_.erase(samples_.begin(), samples_.begin() + static_cast<ptrdiff_t>(count));
  given_ += count;
}

double FilmReader::Feed::Given() const {
  std::lock_guard lock(mutex_);
  return static_cast<double>(given_ / 2) / Mixer::Rate;
}

FilmReader::FilmReader(std::string address)
    : thread_([this, address = std::move(address)]() mutable { Run(std::move(address)); }) {}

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

void FilmReader::Run(std::string address) {
  MediaFile media;
  {
    std::lock_guard lock(mutex_);
    abort_ = [&media] { media.Abort(); };
    if (leave_) media.Abort();
  }
  About about;
  about.problem = media.Open(address);
  if (about.problem.empty() && !media.HasPictures()) about.problem = "it holds no pictures";
  if (about.problem.empty()) {
    media.WantSound(Mixer::Rate, 2);
    about = {media.Width(), media.Height(), media.Seconds(), media.FrameSeconds(), media.HasSound(), ""};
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
      changed_.wait(lock);
      continue;
    }
    lock.unlock();
    Read(media);
    lock.lock();
  }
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
      if (picture.time + media.FrameSeconds() <= from_ + 1e-6) continue;
      if (!spare_.empty()) {
        picture.pixels = std::move(spare_.back());
        spare_.pop_back();
      }
    }
    media.CopyPicture(picture.pixels);
    std::lock_guard lock(mutex_);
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
  seek_ = std::max(seconds, 0.0);
  over_ = false;
  while (!pictures_.empty()) {
    spare_.push_back(std::move(pictures_.front().pixels));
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
  while (!pictures_.empty() && pictures_.front().time <= time + 1e-6 && !(all && found)) {
    std::swap(into, pictures_.front());
    if (!pictures_.front().pixels.empty()) spare_.push_back(std::move(pictures_.front().pixels));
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
  return over_ && seek_ < 0 && pictures_.empty() && time >= about_.seconds - about_.frameSeconds;
}

void FilmReader::WaitFor(double time) {
  std::unique_lock lock(mutex_);
  changed_.wait_for(lock, std::chrono::seconds(10), [&] {
    if (!ready_) return false;
    if (!about_.problem.empty() || over_) return true;
    return seek_ < 0 && (pictures_.size() >= PicturesAhead || (!pictures_.empty() && pictures_.back().time > time));
  });
}
