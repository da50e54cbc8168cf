#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// Threads for one sort of work. Those who ask take turns, so that whoever asks for much lets only himself wait.
class WorkPool {
 public:
  explicit WorkPool(int threads);
  WorkPool(const WorkPool&) = delete;
  ~WorkPool();  // finishes what it has begun and drops the rest
  void Do(const std::string& who, std::function<void()> work);

 private:
  void Work();

  std::mutex lock_;
  std::condition_variable more_;
  std::map<std::string, std::deque<std::function<void()>>> waiting_;  // under the lock, as are the next two
  std::string last_;                                                  // whose turn it was
  bool closing_ = false;
  std::vector<std::thread> threads_;
};
