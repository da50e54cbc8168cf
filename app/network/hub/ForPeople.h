#pragma once
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Task.h"

namespace Quelt::Creator {

// Notices with which scripts change something for people. What is said to everybody also reaches those who come later
// and those whose line is down: the room keeps the last notice of a kind about each thing until the session ends.
// Whoever arrives hears those that they haven't heard yet, in their order. The last word counts: what is said to
// everybody about a thing ends what single people were told of it, so a feature says both by the same notice. Where a
// value of the room holds what is so for everybody, that notice says "nothing of your own".
//
//   ForPeople::Tell("kit.tool", tool, ToolNews{tool, on}, people);  // OnNotice("kit.tool", ...) hears it
//   ForPeople::Tell("item.given", item, Gift{item, 1}, people, ForPeople::Each);  // two gifts are two
class ForPeople {
 public:
  struct People {
    People(std::vector<RoomPlayer*> chosen) : some(std::move(chosen)) {}
    People(std::initializer_list<RoomPlayer*> chosen) : some(std::vector(chosen)) {}
    People(std::optional<std::vector<RoomPlayer*>> chosen) : some(std::move(chosen)) {}
    People(std::nullopt_t) {}
    std::optional<std::vector<RoomPlayer*>> some;  // none: everybody
  };

  // Of several notices about a thing, those who come later hear the last one, or each.
  enum Counts : uint8_t { Last, Each };
  template <class T>
  static void Tell(const std::string& kind, const std::string& about, const T& message, const People& people,
                   Counts counts = Last) {
    Send(kind, about, HubMessage::Write(message), people, counts);
  }
  // For notices whose effect lives only in the memory of the device that hears them. Whoever comes back hears theirs
  // again.
  static void HearAgain(std::string kind) { heardAgain_->insert(std::move(kind)); }
  // The same for what the player here wasn't told by such a notice. It may change all the time. Empty: none any more.
  static void Keep(const std::string& kind, const std::string& about, const std::string& text);
  static void Forget(const std::string& kind);  // the player here hears none of these again
  static void Boot();

 private:
  struct Said;
  struct Parts;
  static void Send(const std::string& kind, const std::string& about, std::string text, const People& people,
                   Counts counts);
  static inline PerRun<std::set<std::string, std::less<>>> heardAgain_;
};

}  // namespace Quelt::Creator
