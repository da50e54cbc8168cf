#pragma once
#include <map>

#include "app/together/friends/QueltFriends.h"
#include "app/together/invites/QueltInviteCard.h"

namespace Quelt::Social {

// What one notices of others without looking for it: the button that leads to them, cards for what they ask, and short
// news. Nothing comes up while one is busy arriving somewhere; it waits.
class QueltSocialUi final : public Component {
 public:
  static constexpr double CheckSeconds = 0.25, CatchUpWait = 0.4, NotHereGrace = 1, OnlineNoticeSeconds = 600,
                          OnlineWait = 3, OnlinePause = 60;
  static inline Only<QueltSocialUi> Instance;
  static int Waiting();  // requests and invitations
  static bool CanShow();

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  void OnReceived(const Asked& one, bool live);
  void Forget(const Asked& one);
  void OnInviteAnswered(const Asked& one);
  void OnFriendAnswered(const Asked& one);
  void OnOnline(const Friend& one);
  void AnnounceFound();
  void AnnounceOnline();
  void Next();
  void WatchSheet();
  void MakeRoom();
  void AddToHome(Node& menus, Node& bar);
  std::vector<Asked> queue_, found_;
  std::vector<Friend> online_;  // whom nobody has read of yet
  std::map<int, double> noticed_;
  Ref<Invites::QueltInviteCard> card_;
  Ref<UI::QueltButton> home_;
  Ref<Box> menus_;  // the lists of the home screen
  bool entering_ = false;
  double nextCheck_ = 0, catchUpAt_ = -1, onlineAt_ = -1, notHereSince_ = -1, onlineToldAt_ = -OnlinePause;
};

}  // namespace Quelt::Social
