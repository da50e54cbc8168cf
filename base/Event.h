#pragma once
#include "base/Action.h"

// Who listens to an event, whatever it tells. Most events have no listener: they take no more than a pointer.
class Listeners {
 public:
  Listeners() = default;
  // In a copied tree the listeners are the copies of those within the tree; the others are not copied.
  Listeners(const Listeners& other);
  Listeners& operator=(const Listeners&) = delete;
  ~Listeners() {
    if (list_) End();
  }

  void Stop(const Object* listener);
  void Clear();
  bool Heard() const;

 protected:
  void Add(AnyAction action);
  void Remove(const AnyAction& action);
  // Calls `tell` for each listener. One that throws is logged and harms no other.
  void Each(void (*tell)(const AnyAction& listener, void* with), void* with);
  bool any() const { return list_; }

 private:
  struct List;
  void End();
  List* list_ = nullptr;
};

// Something others can listen to. Handlers are called in the order in which they began to listen. Listening twice is
// listening once, and it ends with the listener.
template <class... Args>
class Event : public Listeners {
 public:
  template <class T, class F>
  void Listen(T* listener, F handler) {
    Add(Action<Args...>(listener, handler));
  }
  void Listen(Action<Args...> action) { Add(std::move(action)); }

  using Listeners::Stop;
  template <class T, class F>
  void Stop(T* listener, F handler) {
    Remove(Action<Args...>(listener, handler));
  }
  void Stop(const Action<Args...>& action) { Remove(action); }

  // Listeners added during the call are told from the next call on.
  void operator()(Args... args) {
    if (!any()) return;
    auto tell = [&](const AnyAction& listener) { Action<Args...>::Call(listener, args...); };
    Each([](const AnyAction& listener, void* with) { (*static_cast<decltype(tell)*>(with))(listener); }, &tell);
  }
};
