#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/together/invites/QueltInvites.h"

namespace Quelt::Invites {

// The dialog in which one invites somebody by name to where one is, and sees what came of earlier invitations.
class QueltInviteSendSheet final : public Object {
 public:
  static constexpr float Width = 600;
  static constexpr size_t RecentShown = 5;
  static void Open();
  static void Close();
  static void Toggle() { IsOpen() ? Close() : Open(); }
  static bool IsOpen();

 private:
  void Submit() { Send().Forget(); }
  Task<> Send();
  Task<> Cancel(SceneInvitation invitation);
  void RefreshButton();
  void Say(const QueltInvites::Result& result);
  void FillRecent();
  Own<Creator::CreatorModal> modal_;
  Ref<TextField> to_, message_;
  Ref<Label> status_;
  Ref<UI::QueltButton> button_;
  Ref<Node> recent_;
  int scene_ = 0;
  bool sending_ = false;
};

}  // namespace Quelt::Invites
