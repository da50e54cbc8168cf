#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <thread>
#include <vector>

// One thread that waits for its sockets, its timers and what other threads hand it. Everything it owns is used on
// its thread alone, so that nothing there needs a lock.
class NetLoop {
 public:
  // Something with a socket. Unwatch it before it ends.
  class Watcher {
   public:
    virtual void OnReady(bool read, bool write) = 0;

   protected:
    ~Watcher() = default;
  };

  // A patient one lets what arrives wait for its next timer, so that busy sockets don't wake it one by one.
  explicit NetLoop(const char* name, bool patient = false);
  NetLoop(const NetLoop&) = delete;
  ~NetLoop();  // ends the thread; work that still waits is dropped
  void Stop();
  void Drop();  // after Stop: forgets all work, and what it held

  void Do(std::function<void()> work);                // from any thread
  void DoAndWait(const std::function<void()>& work);  // what it throws reaches the caller
  bool Here() const { return std::this_thread::get_id() == thread_.get_id(); }

  // The rest is for the loop's own thread.
  void Watch(int socket, Watcher& watcher, bool write);
  void Change(int socket, Watcher& watcher, bool read, bool write);
  void Unwatch(int socket, Watcher& watcher);
  uint64_t After(double seconds, std::function<void()> work);
  void Cancel(uint64_t timer);
  // Drops the object once nothing on the stack can still be using it.
  void Bury(std::shared_ptr<void> object) { buried_.push_back(std::move(object)); }
  // Room for one read, shared by all sockets of this loop.
  std::span<char> scratch() { return scratch_; }

  static double Now();  // seconds since some moment, never backwards

 private:
  void Run(const char* name);
  void RunHanded();
  bool RunSockets(int milliseconds);
  double RunTimers();

  static constexpr double MostPatience = 0.013;
  const bool patient_;
  int epoll_, wake_;
  std::atomic<bool> stopping_ = false, awake_ = false;
  std::mutex lock_;
  std::vector<std::function<void()>> handed_;  // under the lock
  std::multimap<double, std::pair<uint64_t, std::function<void()>>> timers_;
  uint64_t lastTimer_ = 0;
  std::vector<std::shared_ptr<void>> buried_;
  std::vector<char> scratch_;
  std::vector<Watcher*> batch_;  // those that this round still has to call
  std::thread thread_;
};
