/*
 * Runs queued work on a fixed set of threads, taking the askers in turn. Do queues a piece under
 * its asker's name; a thread picks one through Next, runs it without the lock and then takes it
 * off the asker's account. An asker's entry lives only while he has work waiting or running.
 */
#include "service/net/WorkPool.h"

#include <algorithm>

#include "base/Waiting.h"

WorkPool::WorkPool(int count) : count_(static_cast<size_t>(count)) {
  for (int i = 0; i < count; ++i) threads_.emplace_back([this] { Work(); });
}

WorkPool::~WorkPool() {
  {
    std::lock_guard hold(lock_);
    closing_ = true;
  }
  more_.notify_all();
  for (auto& thread : threads_) thread.join();
}

void WorkPool::Do(const std::string& who, std::function<void()> work, size_t bytes) {
  {
    std::lock_guard hold(lock_);
    askers_[who].waiting.push_back({std::move(work), bytes});
  }
  more_.notify_one();
}

// The next one in turn who has something that may begin.
std::map<std::string, WorkPool::Asker>::iterator WorkPool::Next() {
  // Half the threads, rounded up: 8 of 16, and 1 of 1.
  const auto mayBegin = [most = (count_ + 1) / 2](const auto& asker) { return asker.second.MayBegin(most); };
  // Askers are sorted by name, so the search starts behind the last one served and wraps round to
  // him at the end. This works even if his entry is gone.
  const auto after = askers_.upper_bound(last_);
  auto next = std::find_if(after, askers_.end(), mayBegin);
  if (next != askers_.end()) return next;
  next = std::find_if(askers_.begin(), after, mayBegin);
  return next == after ? askers_.end() : next;
}

void WorkPool::Work() {
  std::unique_lock hold(lock_);
  while (true) {
    auto next = askers_.end();
    more_.wait(hold, [&] { return closing_ || (next = Next()) != askers_.end(); });
    if (closing_) return;
    last_ = next->first;
    const std::string who = last_;
    Piece piece = std::move(next->second.waiting.front());
    next->second.waiting.pop_front();
    next->second.taken += piece.bytes;
    ++next->second.busy;
    hold.unlock();
    try {
      piece.work();
    } catch (...) {
      LogEscaped("Work for a request", std::current_exception());
    }
    // Frees what the work has captured before the lock is taken again, so its destructors can't
    // hold up the others.
    piece.work = nullptr;
    hold.lock();
    const auto asker = askers_.find(who);  // there as long as something of his is being done
    asker->second.taken -= piece.bytes;
    --asker->second.busy;
    if (!asker->second.waiting.empty())
      more_.notify_one();  // what had to wait for these bytes may be more than one piece
    else if (!asker->second.busy)
      askers_.erase(asker);
  }
}
