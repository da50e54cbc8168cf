#pragma once
#include "app/activity/players/RoleDesk.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The host's board of the people in the room: a column for each role, or for each team where there are no roles, and a
// card for each person with what they are doing. Cards are dragged from column to column, or moved by their menu.
class QueltHostView final : public Component {
 public:
  static void Open();
  static void Close();
  static bool IsOpen();
  static void Refresh();
  static void SayWhatTheyDo();  // anew, where that has changed

  // Lines about what a person is doing, by the features that know: `QueltHostView::Lines->push_back(&TaskOf)`.
  static inline PerRun<std::vector<std::string (*)(const RoomPlayer& player)>> Lines;
  static std::string Live(const RoomPlayer& player);

  // Actions of a person's card.
  void Move(int32_t actor, const std::string& column);
  void OpenMenu(int32_t actor, Vector2 at);
  void NextTeam(int32_t actor);
  bool dragging = false;

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  static QueltHostView& Ensure();
  void Build();
  void Fill();
  void FillColumns();
  struct Column {
    std::string id, name;  // of a role or team; no id: for those without one
    Color colour;
    int places = 0;  // 0: for as many as come
  };
  void AddColumn(Node& row, const Column& column);
  void AddPerson(Node& list, RoomPlayer& player);
  void AddLine(Node& words, const RoomPlayer& player);

  static inline Only<QueltHostView> instance_;
  const Own<RoomRecord<std::string>> started_ = Make<RoomRecord<std::string>>(RoleDesk::Started);
  Own<CreatorModal> modal_;
  Ref<Node> shuffle_, start_, running_;
  struct Person {
    Ref<::Label> line;
    std::string said;
  };
  std::map<int32_t, Person> people_;
  std::map<std::string, Ref<ScrollView>> lists_;  // by column
  Ref<ScrollView> columns_;
  bool stale_ = false;
  double nextLook_ = 0;
};

}  // namespace Quelt::Creator
