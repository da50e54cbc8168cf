#pragma once
#include <algorithm>
#include <vector>

#include "base/Action.h"
#include "base/Waiting.h"

// Something others can listen to. Handlers are called in the order in which they began to listen; one that
// throws ends the call. Listening twice is listening once, and it ends with the listener.
template <class... Args>
class Event {
 public:
  Event() = default;
  // In a copied tree its listeners are the copies of those within the tree; the others are not copied.
  Event(const Event& other) {
    if (!Copying::active) return;
    for (const Action<Args...>& listener : other.listeners_) {
      if (listener.MovesAlong()) listeners_.push_back(listener);
    }
  }
  Event& operator=(const Event&) = delete;

  template <class T, class F>
  void Listen(T* listener, F handler) {
    Listen(Action<Args...>(listener, handler));
  }
  void Listen(Action<Args...> action) {
    if (std::find(listeners_.begin(), listeners_.end(), action) == listeners_.end()) {
      if (!raising_) Sweep();
      listeners_.push_back(std::move(action));
    }
  }
  template <class T, class F>
  void Stop(T* listener, F handler) {
    Stop(Action<Args...>(listener, handler));
  }
  void Stop(const Action<Args...>& action) {
    for (auto& listener : listeners_) {
      if (listener == action) listener = nullptr;
    }
  }
  void Stop(const Object* listener) {
    for (auto& own : listeners_) {
      if (own.Belongs(*listener)) own = nullptr;
    }
  }
  void Clear() {
    for (auto& listener : listeners_) listener = nullptr;
  }

  // Those who begin to listen during the call are told from the next one on.
  void operator()(Args... args) {
    Depth depth(raising_);
    for (size_t i = 0, count = listeners_.size(); i < count; ++i) {
      if (!listeners_[i]) continue;
      Action<Args...> listener = listeners_[i];  // it may stop listening, or others begin, while it runs
      listener(args...);
    }
  }
  // The same, but a handler that throws harms no other: what it threw is logged with the name given.
  void Tell(const char* name, Args... args) {
    Depth depth(raising_);
    for (size_t i = 0, count = listeners_.size(); i < count; ++i) {
      Action<Args...> listener = listeners_[i];
      try {
        listener(args...);
      } catch (...) {
        LogEscaped(name, std::current_exception());
      }
    }
  }
  bool Heard() const {
    return std::any_of(listeners_.begin(), listeners_.end(), [](const auto& listener) { return bool(listener); });
  }

 private:
  struct Depth {
    int& depth;
    explicit Depth(int& value) : depth(value) { ++depth; }
    ~Depth() { --depth; }
  };
  void Sweep() {
    std::erase_if(listeners_, [](const auto& listener) { return !listener; });
  }
  std::vector<Action<Args...>> listeners_;
  int raising_ = 0;
};
