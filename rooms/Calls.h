#pragma once
#include "base/Action.h"
#include "rooms/RoomPlayer.h"

struct SentBy;

enum class CallTo {
  Everyone,         // runs here at once, and at the others
  EveryoneInOrder,  // comes back through the service, in the room's order
  Others,
  Master,
  EveryoneKept,  // as above, and for all who come later
  EveryoneInOrderKept,
  OthersKept,
  One,
};

// The methods of an object that others in the room can call by name: `calls.Add("RPC_SetName", this,
// &Element::SetName)`. The arguments must be of exactly the method's types; it may also take a `const SentBy&` as its
// last one.
class Calls {
 public:
  template <class T, class U, class... Parameters>
  void Add(std::string name, T* object, void (U::*method)(Parameters...)) {
    Entry entry{std::move(name), {}};
    entry.action = Action<const RoomList&, const SentBy&, bool&>(
        object, [object, method](const RoomList& list, const SentBy& by, bool& fits) {
          constexpr size_t count = (size_t{0} + ... + (IsSender<Parameters> ? 0 : 1));
          if (list.size() != count) return;
          [&]<size_t... I>(std::index_sequence<I...>) {
            if (!(Fits<Parameters>(list, I) && ...)) return;
            fits = true;
            (object->*method)(Take<Parameters>(list, by, I)...);
          }(std::index_sequence_for<Parameters...>());
        });
    entries_.push_back(std::move(entry));
  }
  // "play:RPC_SetName" runs "RPC_SetName" and says that play does it. The room keeps the two apart.
  static constexpr std::string_view ByPlay = "play:";
  enum class Outcome { Done, Unknown, Unfit };
  Outcome Run(std::string_view name, const RoomList& arguments, const SentBy& by) const;
  // An object that isn't ready yet lets its calls wait: they run in their order when it goes on.
  void Wait() { waits_ = true; }
  void GoOn();

 private:
  struct Entry {
    std::string name;
    Action<const RoomList&, const SentBy&, bool&> action;
  };
  template <class P>
  static constexpr bool IsSender = std::is_same_v<std::remove_cvref_t<P>, SentBy>;
  template <class P>
  static bool Fits(const RoomList& list, size_t at) {
    if constexpr (IsSender<P> || std::is_same_v<std::remove_cvref_t<P>, RoomValue>) {
      return true;
    } else {
      return list[at].As<std::remove_cvref_t<P>>();
    }
  }
  template <class P>
  static decltype(auto) Take(const RoomList& list, const SentBy& by, size_t at) {
    if constexpr (IsSender<P>) {
      return (by);
    } else if constexpr (std::is_same_v<std::remove_cvref_t<P>, RoomValue>) {
      return (list[at]);
    } else {
      return *list[at].As<std::remove_cvref_t<P>>();
    }
  }
  std::vector<Entry> entries_;
  mutable std::vector<Action<>> waiting_;
  bool waits_ = false;
};
