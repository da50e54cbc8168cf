#pragma once
#include "app/together/friends/SocialViews.h"
#include "app/together/invites/QueltInvites.h"

namespace Quelt::Invites {

// The dialog in which one invites friends, or anybody by name, to where one is, and sees what came of it.
class QueltInviteSendSheet final : public Object {
 public:
  static constexpr float Width = 600, FriendsBoxHeight = 236, RecentHeight = 92, StatusHeight = 22;
  static constexpr size_t RecentShown = 5, FriendsUnscrolled = 4;
  static void Open();
  static void Close();
  static void Toggle() { IsOpen() ? Close() : Open(); }
  static bool IsOpen();

 private:
  void Build();
  void Submit() { Send().Forget(); }
  Task<> Send();
  Task<> Invite(Social::Friend whom);
  Task<> Cancel(SceneInvitation invitation);
  void RefreshButton();
  void Say(const SocialResult& result, bool typed = false);
  void ShowStatus(const std::string& words);
  void Fill();
  void FillFriends();
  void FillRecent();
  Own<Creator::CreatorModal> modal_;
  Ref<TextField> to_, message_;
  Ref<Label> status_, friendsTitle_;
  Ref<UI::QueltButton> button_;
  Ref<Node> friends_, friendsBox_, recent_, nobody_;
  Ref<ScrollView> sent_;
  int scene_ = 0;
  bool sending_ = false;
};

}  // namespace Quelt::Invites
