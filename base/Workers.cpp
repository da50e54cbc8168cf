/*
 * Runs work on a fixed set of threads and carries results back through a locked list. Do queues a
 * function for the crew, which starts on first use; work hands back through Post, and Deliver runs
 * those functions on the thread that calls it. Each spreads numbered pieces over the crew and its
 * caller. Finish waits and delivers by turns until nothing is left.
 */
#include "base/Workers.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace {

class Crew {
 public:
  Crew() {
    // hardware_concurrency may return 0, so at least one thread starts: 0 gives 1, 8 gives 7.
    unsigned count = std::max(std::thread::hardware_concurrency(), 2u) - 1;
    for (unsigned i = 0; i < count; ++i) threads_.emplace_back([this] { Work(); });
  }
  ~Crew() {
    {
      std::lock_guard lock(mutex_);
      closing_ = true;
    }
    wake_.notify_all();
    for (std::thread& thread : threads_) thread.join();
  }
  void Add(std::function<void()> work) {
    {
      std::lock_guard lock(mutex_);
      waiting_.push_back(std::move(work));
      ++open_;
    }
    wake_.notify_one();
  }
  void AwaitIdle() {
    std::unique_lock lock(mutex_);
    idle_.wait(lock, [this] { return open_ == 0; });
  }
  size_t size() const { return threads_.size(); }

 private:
  void Work() {
    std::unique_lock lock(mutex_);
    while (true) {
      wake_.wait(lock, [this] { return closing_ || !waiting_.empty(); });
      // Closing goes before waiting work: what is still queued then is dropped, not run.
      if (closing_) return;
      std::function<void()> work = std::move(waiting_.front());
      waiting_.pop_front();
      lock.unlock();
      try {
        work();
      } catch (...) {
        LogEscaped("Work beside the main thread", std::current_exception());
      }
      // Captures are destroyed outside the lock and before open_ falls, so idle also means that
      // they are gone.
      work = nullptr;
      lock.lock();
      if (--open_ == 0) idle_.notify_all();
    }
  }

  std::mutex mutex_;
  std::condition_variable wake_, idle_;
  std::deque<std::function<void()>> waiting_;
  size_t open_ = 0;
  bool closing_ = false;
  std::vector<std::thread> threads_;
};

Crew& TheCrew() {
  static Crew crew;
  return crew;
}

std::mutex resultsMutex;
std::vector<std::function<void()>> results;

}  // namespace

void Workers::Do(std::function<void()> work) { TheCrew().Add(std::move(work)); }

void Workers::Each(size_t count, const std::function<void(size_t)>& piece) {
  struct Shared {
    const std::function<void(size_t)>& piece;  // read only while pieces are left, so while the caller waits
    size_t count;
    std::atomic<size_t> next = 0, done = 0;
    std::exception_ptr error;
    std::mutex mutex;
    void Help() {
      // A helper that starts after the caller has left gets an index of at least count and never
      // touches piece.
      for (size_t i; (i = next++) < count;) {
        try {
          piece(i);
        } catch (...) {
          std::lock_guard lock(mutex);
          if (!error) error = std::current_exception();
        }
        if (++done == count) done.notify_all();
      }
    }
  };
  if (count == 0) return;
  auto shared = std::make_shared<Shared>(piece, count);
  // The caller is one of the helpers: 3 pieces and 7 threads queue only 2 more.
  for (size_t i = std::min(count - 1, TheCrew().size()); i > 0; --i) Do([shared] { shared->Help(); });
  shared->Help();
  for (size_t done; (done = shared->done) < count;) shared->done.wait(done);
  if (shared->error) std::rethrow_exception(shared->error);
}

void Workers::Post(std::function<void()> result) {
  std::lock_guard lock(resultsMutex);
  results.push_back(std::move(result));
}

void Workers::Deliver() {
  std::vector<std::function<void()>> now;
  {
    std::lock_guard lock(resultsMutex);
    if (results.empty()) return;
    // Results run without the lock, so they may Post themselves; that waits for the next Deliver.
    now.swap(results);
  }
  for (const std::function<void()>& result : now) result();
}

void Workers::Finish() {
  while (true) {
    TheCrew().AwaitIdle();
    {
      std::lock_guard lock(resultsMutex);
      // Work that posts does so before open_ falls, so an idle crew has nothing more to add here.
      if (results.empty()) return;
    }
    Deliver();
  }
}
