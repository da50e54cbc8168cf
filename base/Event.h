#pragma once
#include <algorithm>
#include <memory>
#include <vector>

#include "base/Action.h"

// Finds the listeners of one object among many.
class ListenerIndex {
 public:
  static constexpr uint32_t None = ~0u;
  void Add(const void* key);  // of the next place
  uint32_t First(const void* key) const;
  uint32_t Next(uint32_t place) const { return links_[place].next; }

 private:
  struct Link {
    const void* key;
    uint32_t next;
  };
  static size_t Hash(const void* key) { return (reinterpret_cast<uintptr_t>(key) * 0x9E3779B97F4A7C15u) >> 20; }
  std::vector<Link> links_;
  std::vector<uint32_t> heads_;
};

// Says in the log that a listener threw, and which object it belongs to.
void LogListenerThrew(const Life* owner);

// Something others can listen to. Handlers are called in the order in which they began to listen; one that throws is
// logged and harms no other. Listening twice is listening once, and it ends with the listener.
template <class... Args>
class Event {
 public:
  Event() = default;
  // In a copied tree its listeners are the copies of those within the tree; the others are not copied.
  Event(const Event& other) {
    if (!Copying::active || !other.list_) return;
    for (const Action<Args...>& listener : other.list_->all) {
      if (listener.MovesAlong()) Need().Add(listener);
    }
  }
  Event& operator=(const Event&) = delete;
  ~Event() {
    if (list_ && list_->calls) {
      Clear();
      list_->orphaned = true;  // the call that is under way ends it
    } else {
      delete list_;
    }
  }

  template <class T, class F>
  void Listen(T* listener, F handler) {
    Listen(Action<Args...>(listener, handler));
  }
  void Listen(Action<Args...> action) {
    bool known = false;
    if (action.CanRecur()) Need().Each(action.owner(), [&](auto& listener) { known = known || listener == action; });
    if (!known) Need().Add(std::move(action));
  }
  template <class T, class F>
  void Stop(T* listener, F handler) {
    Stop(Action<Args...>(listener, handler));
  }
  void Stop(const Action<Args...>& action) {
    if (!list_) return;
    list_->Each(action.owner(), [&](auto& listener) {
      if (listener == action) listener = nullptr;
    });
  }
  void Stop(const Object* listener) {
    if (!list_) return;
    const Life* owner = &listener->life();
    list_->Each(owner, [&](auto& own) {
      if (own.owner() == owner) own = nullptr;
    });
  }
  void Clear() {
    if (!list_) return;
    for (auto& listener : list_->all) listener = nullptr;
  }

  // Listeners added during the call are told from the next call on.
  void operator()(Args... args) {
    if (!list_) return;
    Call call(*list_);
    const auto& all = list_->all;
    size_t gone = 0;
    for (size_t i = 0, count = all.size(); i < count; ++i) {
      if (!all[i]) {
        ++gone;
        continue;
      }
      Action<Args...> listener = all[i];  // it may stop listening, or others begin, while it runs
      try {
        listener(args...);
      } catch (...) {
        LogListenerThrew(listener.owner());
      }
    }
    call.mostlyGone = gone > 8 && gone * 2 > all.size();
  }
  bool Heard() const {
    return list_ &&
           std::any_of(list_->all.begin(), list_->all.end(), [](const auto& listener) { return bool(listener); });
  }

 private:
  // Most events have no listener: they take no more than a pointer.
  struct List {
    static constexpr size_t Many = 16;
    std::vector<Action<Args...>> all;
    std::unique_ptr<ListenerIndex> index;  // when there are many
    int calls = 0;                         // under way
    bool orphaned = false;                 // the event has ended

    static void* operator new(size_t size) { return Pool::Take(size); }
    static void operator delete(void* memory, size_t size) { Pool::Give(memory, size); }

    void Add(Action<Args...> action) {
      if (all.size() == all.capacity() && !calls) {
        Sweep();
        if (all.size() * 4 > all.capacity() * 3) all.reserve(all.size() * 2);
      }
      all.push_back(std::move(action));
      if (index)
        index->Add(all.back().owner());
      else if (all.size() > Many)
        Sort();
    }
    void Sweep() {
      std::erase_if(all, [](const auto& listener) { return !listener; });
      index.reset();
      if (all.size() > Many) Sort();
    }
    void Sort() {
      index = std::make_unique<ListenerIndex>();
      for (const auto& listener : all) index->Add(listener.owner());
    }
    // At least those of this object.
    template <class F>
    void Each(const Life* owner, F visit) {
      if (index) {
        for (uint32_t at = index->First(owner); at != ListenerIndex::None; at = index->Next(at)) visit(all[at]);
      } else {
        for (auto& listener : all) visit(listener);
      }
    }
  };
  struct Call {
    List& list;
    bool mostlyGone = false;
    explicit Call(List& of) : list(of) { ++list.calls; }
    ~Call() {
      if (--list.calls) return;
      if (list.orphaned)
        delete &list;
      else if (mostlyGone)
        list.Sweep();
    }
  };
  List& Need() {
    if (!list_) list_ = new List;
    return *list_;
  }
  List* list_ = nullptr;
};
