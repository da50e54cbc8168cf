#pragma once
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Task.h"

namespace Quelt::Creator {

// Notices with which scripts change something for people. What is said to everybody also reaches those who come later
// and those whose line is down: the room keeps the last notice of a kind about each thing until the session ends.
// Whoever arrives hears those that they haven't heard yet, in their order.
//
//   ForPeople::Tell("kit.tool", tool, ToolNews{tool, on}, people);  // OnNotice("kit.tool", ...) hears it
class ForPeople {
 public:
  struct People {
    People(std::vector<RoomPlayer*> chosen) : some(std::move(chosen)) {}
    People(std::initializer_list<RoomPlayer*> chosen) : some(std::vector(chosen)) {}
    People(std::optional<std::vector<RoomPlayer*>> chosen) : some(std::move(chosen)) {}
    People(std::nullopt_t) {}
    std::optional<std::vector<RoomPlayer*>> some;  // none: everybody
  };

  template <class T>
  static void Tell(const std::string& kind, const std::string& about, const T& message, const People& people) {
    Send(kind, about, HubMessage::Write(message), people);
  }
  // For notices whose effect lives only in the memory of the device that hears them. Whoever comes back hears theirs
  // again.
  static void HearAgain(std::string kind) { heardAgain_->insert(std::move(kind)); }
  static void Forget(const std::string& kind);  // the player here hears none of these again
  static void Boot();

 private:
  struct Said;
  struct Parts;
  static void Send(const std::string& kind, const std::string& about, std::string text, const People& people);
  static inline PerRun<std::set<std::string, std::less<>>> heardAgain_;
};

}  // namespace Quelt::Creator
