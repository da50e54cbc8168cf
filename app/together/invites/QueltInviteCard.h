#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/together/invites/QueltInvites.h"

namespace Quelt::Invites {

// Shows an invitation in the corner of the screen, with its answers. Who doesn't answer finds it again at home.
class QueltInviteCard final : public Component {
 public:
  static constexpr int Order = 28600;
  static constexpr double ShownSeconds = 45;
  static void Boot();
  static bool IsShown() { return live_ && live_->card_; }

  void OnFrame() override;

 private:
  void Hear(const SceneInvitation& invitation);
  void AskAgain(Node& menus, Node& topBar);  // at home
  void Next();
  void Build();
  void Hide();
  void Answer(QueltInvites::Answering how) { Send(how).Forget(); }
  Task<> Send(QueltInvites::Answering how);
  static inline Only<QueltInviteCard> live_;
  std::vector<SceneInvitation> waiting_;
  SceneInvitation shown_;
  Ref<Box> card_;
  Ref<UI::QueltButton> join_, decline_;
  double until_ = 0;
};

}  // namespace Quelt::Invites
