#include "service/net/WorkPool.h"

#include "base/Waiting.h"

WorkPool::WorkPool(int threads) {
  for (int i = 0; i < threads; ++i) threads_.emplace_back([this] { Work(); });
}

WorkPool::~WorkPool() {
  {
    std::lock_guard hold(lock_);
    closing_ = true;
  }
  more_.notify_all();
  for (auto& thread : threads_) thread.join();
}

void WorkPool::Do(const std::string& who, std::function<void()> work) {
  {
    std::lock_guard hold(lock_);
    waiting_[who].push_back(std::move(work));
  }
  more_.notify_one();
}

void WorkPool::Work() {
  while (true) {
    std::function<void()> work;
    {
      std::unique_lock hold(lock_);
      more_.wait(hold, [this] { return closing_ || !waiting_.empty(); });
      if (closing_) return;
      auto next = waiting_.upper_bound(last_);
      if (next == waiting_.end()) next = waiting_.begin();
      last_ = next->first;
      work = std::move(next->second.front());
      next->second.pop_front();
      if (next->second.empty()) waiting_.erase(next);
    }
    try {
      work();
    } catch (...) {
      LogEscaped("Work for a request", std::current_exception());
    }
  }
}
