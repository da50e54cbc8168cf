#pragma once
#include "app/together/friends/SocialViews.h"
#include "app/together/invites/QueltInvites.h"

namespace Quelt::Invites {

// Shows an invitation, or somebody's wish to be friends, with its answers: in a corner of a room, and at the foot of
// the home screen.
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
  void Hold(bool held) { held_ = held; }  // it waits out of sight, and its time with it
  float ShareAtHome() const;              // of the height of the screen: what it takes from the home screen
  void OnFrame() override;

 private:
  void HearList();  // it may have another name, or come in another language
  void ShowAgain();
  static constexpr float HomeHeight = 88, HomeGap = 20;
  Box& BuildAtHome();
  Box& BuildInRoom();
  Box& BuildHead(Node& parent, bool brief);
  void BuildAnswers(Node& parent);
  void BuildLater(Node& parent);
  std::string Hint() const;
  AskedList& List() const;
  void Answer(AskedList::Answering how) { Send(how).Forget(); }
  Task<> Send(AskedList::Answering how);
  Social::Asked item_;
  Ref<Box> card_;
  Ref<Label> hint_;  // in rooms
  Ref<UI::QueltButton> join_, decline_;
  double until_ = 0;
  bool held_ = false;
};

}  // namespace Quelt::Invites
