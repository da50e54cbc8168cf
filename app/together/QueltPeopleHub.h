#pragma once
#include "app/together/friends/SocialViews.h"
#include "app/together/invites/QueltInvites.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Social {

// The window with everything about other people: who is here, one's friends, what they ask, where they are.
class QueltPeopleHub final : public Object {
 public:
  static constexpr float Width = 776, Height = 660;
  enum class Tab { Here, Friends, Requests, Invitations };
  static void Open(std::optional<Tab> tab = {});  // without one it picks what waits
  static void Close();
  static void Toggle() { IsOpen() ? Close() : Open(); }
  static bool IsOpen();
  static Creator::CreatorModal* Modal();  // while it is open
  Tab Current() const { return shown_[static_cast<size_t>(at_)]; }

 private:
  friend class PeopleHubView;
  using Answering = AskedList::Answering;
  struct Line {  // what a row shows: its buttons follow from `looks`
    std::string name, image, words;
    UI::ColorRole tone = UI::ColorRole::TextMuted;
    bool online = false;
  };
  void Build(Tab tab);
  void Show(int tab);
  void MarkDirty() { dirty_ = true; }
  void Flush();
  void Counts();
  void Fill();
  std::vector<SocialRow> Here();
  std::vector<SocialRow> Friends();
  std::vector<SocialRow> Requests();
  std::vector<SocialRow> Invitations();
  SocialRow FriendRow(const Friend& one);
  SocialRow RequestRow(const Asked& one, bool received);
  SocialRow PersonRow(const struct RoomPerson& one);
  SocialRow InvitationRow(const Asked& one);
  static Box& Card(Node& list, const Line& line);
  void AnswerButtons(Node& row, const Asked& one, bool received);

  void BuildAddForm();
  void RefreshAddButton();
  Task<> Add();
  Task<> AcceptTheirs(Asked theirs);
  void SayAdded(const SocialResult& result, const std::string& name);  // as it was typed
  Task<> Answer(Asked one, Answering how);
  Task<> AskPerson(int userId, std::string name);
  Task<> Remove(Friend one);
  Task<> Invite(Friend one);
  Task<> AnswerInvitation(Asked one, Answering how);

  Own<Creator::CreatorModal> modal_;
  std::vector<Tab> shown_;
  std::vector<UI::QueltButton*> tabs_;
  std::vector<Ref<Label>> counts_;
  Ref<Node> list_, addRow_, addAction_;
  Ref<TextField> addField_;
  Ref<UI::QueltButton> addButton_;
  Ref<Label> addStatus_;
  int at_ = 0, asked_ = 0;  // the latter: whom the last request went to
  bool inRoom_ = false, dirty_ = false;
};

}  // namespace Quelt::Social
