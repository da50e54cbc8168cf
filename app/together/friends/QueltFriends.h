#pragma once
#include "app/together/friends/Asked.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

namespace Quelt::Social {

struct Friend {
  int userId = 0;
  std::string name, username, image, lastSeenAt;
  std::optional<bool> online;  // empty where nobody has said
  FIELDS(userId, name, username, image, lastSeenAt, online)
  std::string DisplayName() const;
};

// The name under which a person is shown.
struct SocialNames {
  static std::string Pick(std::string_view username, std::string_view name);
  static std::string Of(int userId, std::string_view username,
                        std::string_view name);  // also from friends and the room
};

struct PresenceEventData {
  int userId = 0;
  std::string lastSeenAt;
  FIELDS(userId, lastSeenAt)
};

// The friends of who is signed in, who of them is online, and the requests to become one.
class QueltFriends final : public Component {
 public:
  static inline Only<QueltFriends> Instance;
  static const std::vector<Friend>& List();  // by name
  static AskedList& Requests() { return *Instance->requests_; }
  static inline PerRun<Event<>> ListChanged;              // also who is online, and who is being removed
  static inline PerRun<Event<const Friend&>> CameOnline;  // just now
  static bool Loaded() { return Instance && Instance->loaded_; }

  static const Friend* Find(int userId);
  static const Asked* ReceivedFrom(int userId);
  static const Asked* SentTo(int userId);  // and still waiting
  static bool IsAdding() { return Instance && Instance->adding_; }
  static bool IsRequesting(int userId) { return Instance && Instance->requesting_.contains(userId); }
  static bool IsRemoving(int userId) { return Instance && Instance->removing_.contains(userId); }

  Task<SocialResult> Add(std::string text);                      // a user name or an e-mail address
  Task<SocialResult> Request(int userId, std::string username);  // somebody known, such as a person in the room
  Task<SocialResult> Remove(Friend one);
  void RefreshList() { ReadList().Forget(); }

  void OnCreate() override;

 private:
  Task<SocialResult> Ask(int userId, std::string text, std::string name);
  Task<> ReadList();
  void OnAccepted(const Asked& one);
  void OnRemoved(const PresenceEventData& data);
  void OnOnline(const PresenceEventData& data);
  void OnOffline(const PresenceEventData& data);
  void Forget();
  void Sort();

  Own<AskedList> requests_;
  std::vector<Friend> friends_;
  std::set<int> requesting_, removing_;
  NewsSinceRead<int> news_;
  bool loaded_ = false, adding_ = false, reading_ = false, readAgain_ = false;
};

enum class PresenceState { Unknown, Offline, Online, Here };

struct QueltPresence {
  static PresenceState Of(const Friend& one);
  static bool IsOnline(const Friend& one) { return Of(one) >= PresenceState::Online; }
  static int OnlineCount();
  static std::string Line(const Friend& one);
  static std::string Ago(std::string_view date);  // "5 minutes ago"; empty where there is no date
};

}  // namespace Quelt::Social
