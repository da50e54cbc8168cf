/*
 * Draws a missing picture on the caller's thread and has one worker draw the following one ahead.
 * Make goes through MakeOnce, then queues what next_ names; the worker empties that queue through
 * MakeOnce as well, so it queues nothing further itself. lock_ guards the queue and the set of
 * paths being drawn, and is let go while draw_ runs.
 */
#include "service/content/PagePictures.h"

namespace {
constexpr size_t MostAhead = 8;  // readers who turn quickly don't need all that they have passed
bool Exists(const std::filesystem::path& file) {
  std::error_code missing;
  const uintmax_t size = std::filesystem::file_size(file, missing);
  return !missing && size > 0;  // a power cut may leave an empty one
}
}  // namespace

PagePictures::~PagePictures() {
  worker_.request_stop();
  changed_.notify_all();
}

bool PagePictures::MakeOnce(const Path& picture) {
  std::unique_lock hold(lock_);
  changed_.wait(hold, [&] { return !drawing_.contains(picture); });
  // Whoever waited looks again: had the other drawing failed, this caller would draw it now.
  if (Exists(picture)) return true;
  drawing_.insert(picture);
  hold.unlock();
  bool made = false;
  try {
    made = draw_(picture);
  } catch (...) {  // whoever waits must go on
    hold.lock();
    drawing_.erase(picture);
    changed_.notify_all();
    throw;
  }
  hold.lock();
  drawing_.erase(picture);
  changed_.notify_all();
  return made;
}

bool PagePictures::Make(const Path& picture) {
  if (!MakeOnce(picture)) return false;
  MakeSoon(next_(picture));
  return true;
}

void PagePictures::MakeSoon(const Path& picture) {
  if (picture.empty() || Exists(picture)) return;
  std::lock_guard hold(lock_);
  if (!worker_.joinable()) worker_ = std::jthread([this](std::stop_token stop) { DrawAhead(std::move(stop)); });
  // The newest goes first; a ninth pushes out the one waiting longest.
  ahead_.push_front(picture);
  if (ahead_.size() > MostAhead) ahead_.pop_back();
  changed_.notify_all();
}

void PagePictures::DrawAhead(std::stop_token stop) {
  while (!stop.stop_requested()) {
    Path picture;
    {
      std::unique_lock hold(lock_);
      if (!changed_.wait(hold, stop, [&] { return !ahead_.empty(); })) return;
      picture = std::move(ahead_.front());
      ahead_.pop_front();
    }
    try {
      MakeOnce(picture);
    } catch (const std::exception&) {  // whoever asks for it hears why
    }
  }
}
