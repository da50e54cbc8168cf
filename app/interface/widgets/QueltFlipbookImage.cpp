/*
 * Works out the picture from the real time since the start, so a slow frame skips pictures and
 * doesn't slow the film.
 */
#include "app/interface/widgets/QueltFlipbookImage.h"

#include "base/Random.h"
#include "engine/scene/Clock.h"

void QueltFlipbookImage::Play(Frames frames, float fps) {
  frames_ = std::move(frames);
  fps_ = std::max(fps, 1.0f);
  // The start lies up to one round back: 20 pictures at 10 a second give up to 2 seconds.
  began_ = Clock::RealTime() - Random::Shared().Unit() * static_cast<float>(frames_.size()) / fps_;
  // No picture has this number, so the first one is set at once.
  shown_ = frames_.size();
  OnFrame();
}

void QueltFlipbookImage::Stop() { frames_.clear(); }

void QueltFlipbookImage::OnFrame() {
  auto* image = node().Get<Image>();
  if (frames_.empty() || !image) return;
  const auto frame = static_cast<size_t>((Clock::RealTime() - began_) * fps_) % frames_.size();
  if (frame == shown_ || !frames_[frame]) return;
  shown_ = frame;
  image->SetSprite(frames_[frame]);
}
