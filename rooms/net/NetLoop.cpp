/*
 * Runs one thread around epoll that takes turns between due timers, ready sockets and work from
 * other threads. Do queues work under the lock and wakes the thread through an eventfd, and Run
 * picks it up after the sockets. Buried objects are released at the end of a round, when none of
 * its callbacks is running. Stop must come before Drop, because the thread uses the same lists
 * while it runs.
 */
#include "rooms/net/NetLoop.h"

#include <pthread.h>
#include <signal.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <future>

#include "base/Log.h"
#include "base/Waiting.h"

namespace {
// One piece of work that fails harms no other on its thread.
template <class F>
void Try(F&& work) {
  try {
    work();
  } catch (...) {
    LogEscaped("Work on a network thread", std::current_exception());
  }
}
}  // namespace

NetLoop::NetLoop(const char* name, bool patient)
    : patient_(patient),
      epoll_(epoll_create1(EPOLL_CLOEXEC)),
      wake_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)),
      scratch_(64 << 10) {
  Expect(epoll_ >= 0 && wake_ >= 0, "The system gives no more files to wait on");
  // The null pointer marks the wake descriptor: RunSockets skips it, and awake_ tells Run that
  // there is work.
  epoll_event event{.events = EPOLLIN, .data = {.ptr = nullptr}};
  epoll_ctl(epoll_, EPOLL_CTL_ADD, wake_, &event);
  // Starts last, when all that the thread uses is set up.
  thread_ = std::thread([this, name] { Run(name); });
}

NetLoop::~NetLoop() {
  Stop();
  Drop();
  close(wake_);
  close(epoll_);
}

void NetLoop::Stop() {
  if (!thread_.joinable()) return;
  stopping_ = true;
  // Ends an epoll_wait that may have no time limit. stopping_ is set before, so that the thread
  // sees it on waking.
  eventfd_write(wake_, 1);
  thread_.join();
}

void NetLoop::Drop() {
  // Objects that end here may still unregister from this loop, so empty each list before its objects end.
  std::exchange(handed_, {}).clear();
  std::exchange(timers_, {}).clear();
  std::exchange(buried_, {}).clear();
}

double NetLoop::Now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void NetLoop::Do(std::function<void()> work) {
  std::lock_guard hold(lock_);
  handed_.push_back(std::move(work));
  // Only the first piece since the last RunHanded writes to the eventfd, so ten in a row cost one
  // wake.
  if (!awake_.exchange(true)) eventfd_write(wake_, 1);
}

void NetLoop::DoAndWait(const std::function<void()>& work) {
  // Waiting on the loop's own thread for itself would never end. From other threads, the
  // references captured below hold because the caller stays blocked until the promise is set.
  if (Here()) return work();
  std::promise<void> done;
  Do([&] {
    try {
      work();
      done.set_value();
    } catch (...) {
      done.set_exception(std::current_exception());
    }
  });
  done.get_future().get();
}

void NetLoop::Watch(int socket, Watcher& watcher, bool write) {
  epoll_event event{.events = EPOLLIN | (write ? EPOLLOUT : 0u), .data = {.ptr = &watcher}};
  epoll_ctl(epoll_, EPOLL_CTL_ADD, socket, &event);
}

void NetLoop::Change(int socket, Watcher& watcher, bool read, bool write) {
  epoll_event event{.events = (read ? EPOLLIN : 0u) | (write ? EPOLLOUT : 0u), .data = {.ptr = &watcher}};
  epoll_ctl(epoll_, EPOLL_CTL_MOD, socket, &event);
}

void NetLoop::Unwatch(int socket, Watcher& watcher) {
  epoll_ctl(epoll_, EPOLL_CTL_DEL, socket, nullptr);
  // Events already fetched in this round may still point to the watcher, so they are blanked too.
  std::replace(batch_.begin(), batch_.end(), &watcher, static_cast<Watcher*>(nullptr));
}

uint64_t NetLoop::After(double seconds, std::function<void()> work) {
  timers_.emplace(Now() + seconds, std::pair(++lastTimer_, std::move(work)));
  return lastTimer_;
}

void NetLoop::Cancel(uint64_t timer) {
  // Timers are sorted by time, not by number, so all are looked through. A number that has already
  // run changes nothing.
  std::erase_if(timers_, [timer](const auto& entry) { return entry.second.first == timer; });
}

void NetLoop::Run(const char* name) {
  pthread_setname_np(pthread_self(), name);
  // Signals are for other threads, and writing to a line that is gone must not end the program.
  sigset_t all;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, nullptr);
  while (!stopping_) {
    double wait = RunTimers();
    // With 5 ms to the next timer, a packet that comes after 1 ms waits the other 4, and one look
    // then collects all that came.
    if (patient_ && wait > 0 && wait < MostPatience) {
      std::this_thread::sleep_for(std::chrono::duration<double>(wait));
      wait = 0;
    }
    // Rounded up, since 0.4 ms cut to 0 would spin until the timer is due. -1 waits without limit.
    int milliseconds = wait < 0 ? -1 : static_cast<int>(std::min(std::ceil(wait * 1000), 1e6));
    // After a long wait there may be more of them than one look shows.
    for (int looks = 0; RunSockets(milliseconds) && looks < 16; ++looks) milliseconds = 0;
    if (awake_) RunHanded();
    std::exchange(buried_, {}).clear();
  }
}

// Answers whether there may be more.
bool NetLoop::RunSockets(int milliseconds) {
  std::array<epoll_event, 256> events;
  int count = epoll_wait(epoll_, events.data(), events.size(), milliseconds);
  batch_.clear();
  for (int i = 0; i < count; ++i) batch_.push_back(static_cast<Watcher*>(events[static_cast<size_t>(i)].data.ptr));
  for (size_t i = 0; i < batch_.size(); ++i) {
    if (!batch_[i]) continue;
    uint32_t what = events[i].events;
    // Hang-ups and errors count as both, so that a watcher learns of them whichever it waits for.
    Try([&] { batch_[i]->OnReady(what & (EPOLLIN | EPOLLHUP | EPOLLERR), what & (EPOLLOUT | EPOLLHUP | EPOLLERR)); });
  }
  batch_.clear();
  return count == static_cast<int>(events.size());
}

void NetLoop::RunHanded() {
  std::vector<std::function<void()>> work;
  {
    std::lock_guard hold(lock_);
    // Reset under the lock that Do takes, so work added after the swap writes a new wake and isn't
    // missed.
    awake_ = false;
    eventfd_t count;
    eventfd_read(wake_, &count);
    work.swap(handed_);
  }
  // Runs without the lock, so a piece may call Do itself; what it adds waits for the next round.
  for (auto& piece : work) Try(piece);
}

// Answers how long until the next one, or below 0 when there is none.
double NetLoop::RunTimers() {
  // Measured once, so timers that fall due while others run wait for the next round.
  double now = Now();
  while (!timers_.empty() && timers_.begin()->first <= now) {
    // Taken out before it runs, because the work may itself call After or Cancel.
    auto work = std::move(timers_.extract(timers_.begin()).mapped().second);
    Try(work);
  }
  return timers_.empty() ? -1 : std::max(0.0, timers_.begin()->first - Now());
}
