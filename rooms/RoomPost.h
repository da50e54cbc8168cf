#pragma once
#include <deque>
#include <functional>

#include "rooms/RoomPlayer.h"
#include "rooms/wire/Protocol.h"

class RoomClient;

// Sends events and changed properties that must arrive although the line may drop. They are numbered and kept until the
// service has them; after a return, the missing ones go out again in order.
class RoomPost {
 public:
  explicit RoomPost(RoomClient& client) : client_(client) {}
  using Keep = Protocol::Keep;
  void Raise(uint8_t code, const RoomValue& content, Protocol::To to, Keep keep = Keep::No);
  void RaiseTo(int32_t actor, uint8_t code, const RoomValue& content, Keep keep = Keep::No);
  // 0: the room's. With expected values, all of which must hold; else nothing changes.
  void Set(int32_t actor, const RoomTable& changes, const RoomTable& expected = {});
  // As master, one's own request is decided at once. If the service hears nothing of what came of it before the line
  // drops, the request itself goes out after the return, to whoever decides then.
  void Decide(uint8_t code, const RoomValue& request, const std::function<void()>& decide);

  // Changes that the room hasn't told back yet, the oldest first.
  template <class F>
  void EachChange(F call) const {
    for (const Letter& letter : letters_) {
      if (!letter.changes.empty() && letter.expected.empty()) call(letter.actor, letter.changes);
    }
  }

 private:
  friend RoomClient;
  struct Letter {
    uint64_t number = 0, answerTo = 0, ownRequest = 0;
    Protocol::Say what{};
    std::string content;  // of an event
    int32_t actor = 0;
    RoomTable changes, expected;
  };
  void Write(Letter letter);
  void Send(const Letter& letter);
  void Taken(uint64_t number);
  // Back in the room, which has letters up to this number. What others changed meanwhile stays as it is, and what
  // answered a request that the service has given to the next master is for him to decide.
  void Sort(uint64_t taken, const JoinedRoom& before, const JoinedRoom& now);
  void SendAgain();
  void Clear() { letters_.clear(); }

  RoomClient& client_;
  std::deque<Letter> letters_;
  uint64_t last_ = 0, deciding_ = 0;  // the letter with one's own request that is being decided
};
