#pragma once
#include "app/together/friends/Asked.h"
#include "base/Only.h"
#include "engine/scene/Component.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::Invites {

using Social::AskedList, Social::SceneInvitation, Social::SocialResult;

// The invitations of who is signed in: to where others are, and to where one is oneself.
class QueltInvites final : public Component {
 public:
  static constexpr size_t MaxMessage = 500, MaxTarget = 254;
  static inline Only<QueltInvites> Instance;
  static AskedList& List() { return *Instance->list_; }

  struct Here {
    int scene = 0;
    std::string room, mode;
  };
  static std::optional<Here> WhereIAm();  // none where others can't come
  static bool CanInviteHere() { return WhereIAm().has_value(); }
  static bool IsInvitedHere(int userId);
  static bool IsSendingTo(int userId) { return Instance && Instance->sendingTo_.contains(userId); }

  Task<SocialResult> Send(std::string to, std::string message);  // a user name or an e-mail address
  Task<SocialResult> SendToUser(int userId, std::string name, std::string message);
  // Accepting goes there, once what keeps one here has been asked. The others hear of it on arrival: on the way one may
  // still turn back.
  Task<SocialResult> Answer(SceneInvitation invitation, AskedList::Answering how);

  void OnCreate() override;
  void OnFrame() override;

 private:
  Task<SocialResult> Create(Json whom, std::string message);
  void Join(const SceneInvitation& invitation);
  Own<AskedList> list_;
  std::set<int> sendingTo_;
  std::optional<SceneInvitation> goingTo_;
  Ref<JoinedRoom> leaves_;  // in which one was before
  bool hasAccepted_ = false;
};

}  // namespace Quelt::Invites
