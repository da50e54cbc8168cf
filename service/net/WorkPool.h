#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// Threads for one sort of work. Those who ask take turns, so that whoever asks for much lets only himself wait. Each
// may have several pieces done at once, on half the threads at most, as long as they take little memory together.
class WorkPool {
 public:
  static constexpr size_t MostAtOnce = 64 << 20;  // bytes of one asker's pieces; a larger one is done alone

  explicit WorkPool(int count);
  WorkPool(const WorkPool&) = delete;
  ~WorkPool();  // finishes what it has begun and drops the rest
  // `bytes`: how much memory it may take, roughly.
  void Do(const std::string& who, std::function<void()> work, size_t bytes = 0);

 private:
  struct Piece {
    std::function<void()> work;
    size_t bytes = 0;
  };
  struct Asker {
    std::deque<Piece> waiting;
    size_t taken = 0, busy = 0;  // the bytes and the pieces of what is being done
    bool MayBegin(size_t most) const {
      return !waiting.empty() && busy < most && (!taken || !waiting[0].bytes || taken + waiting[0].bytes <= MostAtOnce);
    }
  };
  void Work();
  std::map<std::string, Asker>::iterator Next();

  const size_t count_;
  std::mutex lock_;
  std::condition_variable more_;
  std::map<std::string, Asker> askers_;  // under the lock, as are the next two
  std::string last_;                     // whose turn it was
  bool closing_ = false;
  std::vector<std::thread> threads_;
};
