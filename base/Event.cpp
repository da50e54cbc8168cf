/*
 * Keeps the listeners of an event and tells them in the order they were added. Remove, Stop and
 * Clear only empty places; Sweep closes the gaps later, when no call is under way, so that places
 * stay valid for a running call and for the index. With more than 16 places, the index finds those
 * of one owner without a walk through all.
 */
#include "base/Event.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>
#include <typeinfo>
#include <vector>

#include "base/Waiting.h"

namespace {

// Finds the listeners of one object among many.
class ListenerIndex {
 public:
  static constexpr uint32_t None = ~0u;
  void Add(const void* key);  // of the next place
  // Begins a chain, newest place first. Other keys may share it, so the caller has to compare.
  // Needs an earlier Add, as heads_ is empty until then.
  uint32_t First(const void* key) const { return heads_[Hash(key) & (heads_.size() - 1)]; }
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

void ListenerIndex::Add(const void* key) {
  if (links_.size() >= heads_.size()) {
    // The sizes 64, 128, 256 stay powers of two, which masking with size - 1 relies on. A new size
    // changes the chains, so all links are hung in again.
    heads_.assign(std::max<size_t>(64, heads_.size() * 2), None);
    for (uint32_t place = 0; place < links_.size(); ++place) {
      links_[place].next = std::exchange(heads_[Hash(links_[place].key) & (heads_.size() - 1)], place);
    }
  }
  auto place = static_cast<uint32_t>(links_.size());
  links_.push_back({key, std::exchange(heads_[Hash(key) & (heads_.size() - 1)], place)});
}

void LogThrew(const Life* owner) {
  std::string who = "A listener";
  // The object of an ended Life must not be touched, so its listener stays unnamed.
  if (owner && !owner->ended) {
    const Object& object = *owner->object;
    char* name = abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, nullptr);
    if (name) who += " of " + std::string(name);
    std::free(name);
  }
  LogEscaped(who.c_str(), std::current_exception());
}

}  // namespace

struct Listeners::List {
  static constexpr size_t Many = 16;
  std::vector<AnyAction> all;
  std::unique_ptr<ListenerIndex> index;  // when there are many
  int calls = 0;                         // under way
  bool orphaned = false;                 // the event has ended

  static void* operator new(size_t size) { return Pool::Take(size); }
  static void operator delete(void* memory, size_t size) { Pool::Give(memory, size); }

  void Add(AnyAction action) {
    // Sweeping may make room enough. Of 16 places with 12 still in use, 48 > 48 fails and the room
    // is kept; with 14, 56 > 48 reserves 28. During a call nothing is swept, and the vector just
    // grows.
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
    std::erase_if(all, [](const AnyAction& listener) { return !listener; });
    // Erasing has shifted the places, so the old index points to wrong ones.
    index.reset();
    if (all.size() > Many) Sort();
  }
  void Sort() {
    index = std::make_unique<ListenerIndex>();
    for (const AnyAction& listener : all) index->Add(listener.owner());
  }
  // At least those of this object.
  template <class F>
  void Each(const Life* owner, F visit) {
    if (index) {
      for (uint32_t at = index->First(owner); at != ListenerIndex::None; at = index->Next(at)) visit(all[at]);
    } else {
      for (AnyAction& listener : all) visit(listener);
    }
  }
};

Listeners::Listeners(const Listeners& other) {
  if (!Copying::active || !other.list_) return;
  for (const AnyAction& listener : other.list_->all) {
    // Only listeners whose object is copied along are taken over; copying the action turns it to
    // the new object. Any other copy of an event starts without listeners.
    if (!listener.MovesAlong()) continue;
    if (!list_) list_ = new List;
    list_->Add(listener);
  }
}

void Listeners::End() {
  if (list_->calls) {
    // The running call still walks this list; with its places emptied, it tells nobody else.
    Clear();
    list_->orphaned = true;  // the call that is under way ends it
  } else {
    delete list_;
  }
}

void Listeners::Add(AnyAction action) {
  if (!list_) list_ = new List;
  bool known = false;
  // Lambdas are never equal, so the search is spared for them and each is added.
  if (action.CanRecur())
    list_->Each(action.owner(), [&](const AnyAction& listener) { known = known || listener == action; });
  if (!known) list_->Add(std::move(action));
}

void Listeners::Remove(const AnyAction& action) {
  if (!list_) return;
  list_->Each(action.owner(), [&](AnyAction& listener) {
    if (listener == action) listener = nullptr;
  });
}

void Listeners::Stop(const Object* listener) {
  if (!list_) return;
  const Life* owner = &listener->life();
  list_->Each(owner, [&](AnyAction& own) {
    if (own.owner() == owner) own = nullptr;
  });
}

void Listeners::Clear() {
  if (!list_) return;
  for (AnyAction& listener : list_->all) listener = nullptr;
}

bool Listeners::Heard() const {
  return list_ && std::any_of(list_->all.begin(), list_->all.end(), [](const AnyAction& one) { return bool(one); });
}

void Listeners::Each(void (*tell)(const AnyAction& listener, void* with), void* with) {
  List& list = *list_;  // `this` may end meanwhile
  ++list.calls;
  size_t gone = 0;
  // The count is fixed at the start: who begins to listen during the call is told from the next
  // one on.
  for (size_t i = 0, count = list.all.size(); i < count; ++i) {
    if (!list.all[i]) {
      ++gone;
      continue;
    }
    const AnyAction listener = list.all[i];  // it may stop listening, or others begin, while it runs
    // A listener that throws is logged, and those after it are still told.
    try {
      tell(listener, with);
    } catch (...) {
      LogThrew(listener.owner());
    }
  }
  // With nested calls only the outermost cleans up, as the others still hold places. Of 20 places
  // 11 empty ones cause a sweep, 10 don't.
  if (--list.calls) return;
  if (list.orphaned)
    delete &list;
  else if (gone > 8 && gone * 2 > list.all.size())
    list.Sweep();
}
