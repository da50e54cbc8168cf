#pragma once
#include <deque>
#include <set>

#include "app/network/NetView.h"
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "rooms/wire/Chat.h"

// Carries what people write in a room, and remembers it for as long as one is there. What is written while the line is
// down goes out after the return.
class ChatPhotonManager final : public Component {
 public:
  struct Message {
    std::string sender, text;
    double age = 0, heardAt = 0;  // seconds: how old it was when it came, and when that was
    bool mine = false;
    Ref<RoomPlayer> by = {};   // none: they have left
    std::string Time() const;  // "14:05", as clocks show it here
  };
  static constexpr double FreshFor = 15, FreshFrom = -5;  // seconds
  static inline Only<ChatPhotonManager> Instance;
  static inline PerRun<Event<const std::string&, bool>> MessageArrived;  // its text, and whether it is one's own

  std::vector<Message> messages;
  int unread = 0;  // sent by others since one came in, and not seen yet
  void Write(std::string_view text);

  static void WatchRooms();  // when one comes into which

  static bool IsFresh(double age) { return age > FreshFrom && age < FreshFor; }
  static std::string SentAt(double age);  // so many seconds ago
  static std::string Preview(std::string_view sender, std::string_view text);

  void OnCreate() override;
  void OnFrame() override;

 private:
  void sendChatMessage(const std::string& text, const std::string& name, const SentBy& by);
  void Notify(const Message& message);
  void TellOnce();
  std::deque<std::string> unsent_;
  std::optional<Message> told_;  // by the last notice
  Chat::Pace pace_;
  std::set<size_t> heard_;  // by sender, time and text: after a dropped line the room tells everything again
};
