#pragma once
#include "app/together/friends/SocialViews.h"
#include "app/together/invites/QueltInvites.h"

namespace Quelt::Invites {

// Shows an invitation, or somebody's wish to be friends, in the corner of the screen, with its answers.
class QueltInviteCard final : public Component {
 public:
  static constexpr int Order = 28600;
  static constexpr double ShownSeconds = 45;
  static QueltInviteCard& Make();
  static bool Waits();  // somebody is asked now: nothing may lie over it
  static std::string SceneLine(const SceneInvitation& invitation);
  static void ScenePicture(Node& parent, const SceneInvitation& invitation, Vector2 size, float radius);

  bool IsShown() const { return card_ != nullptr; }
  const std::string& shown() const { return item_.id; }
  void Show(const Social::Asked& item);
  void Hide();
  void OnFrame() override;

 private:
  void Build();
  std::string Hint() const;
  AskedList& List() const;
  void Answer(AskedList::Answering how) { Send(how).Forget(); }
  Task<> Send(AskedList::Answering how);
  Social::Asked item_;
  Ref<Box> card_;
  Ref<Label> hint_;
  Ref<UI::QueltButton> join_, decline_;
  double until_ = 0;
};

}  // namespace Quelt::Invites
