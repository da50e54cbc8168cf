#pragma once
#include "app/activity/players/RoleDesk.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

struct RoleDef;

// Lets somebody choose a team and a role, or another role later. While there is nothing to choose, a small card says
// whom one waits for.
class QueltRolePicker final : public Component {
 public:
  static void Boot();
  static void OpenToChange() { Open({.change = true}); }
  static void Open(const PickNotice& notice);
  static void Close();
  static bool IsOpen();
  static bool IsWaiting();

  void OnCreate() override;
  void OnFrame() override;

 private:
  static QueltRolePicker& Ensure();
  void Ask(const PickNotice& notice);
  void Show(const PickNotice& notice);
  void Wait(bool on);
  void Build();
  void BuildTeams(Node& body);
  void BuildRoles(Node& body);
  void RoleCard(Node& grid, const RoleDef& role, bool described);
  void Refresh();
  void RefreshConfirm();
  bool AnythingToChoose() const;
  void Confirm();
  void Settle();  // one's own role or team changed
  void Refused(const std::string& reason);
  Routine GoHome();

  struct Card {
    std::string role;
    Ref<Node> node;
    Ref<::Label> places;
  };
  struct Chip {
    std::string team;
    Ref<QueltButton> button;
  };
  static inline Only<QueltRolePicker> instance_;
  Own<CreatorModal> modal_;
  std::vector<Card> cards_;
  std::vector<Chip> chips_;
  Ref<::Label> countdown_;
  Ref<QueltButton> confirm_;
  PickNotice wanted_;
  std::string role_, team_;
  double deadline_ = 0;
  bool asked_ = false, waiting_ = false;
};

}  // namespace Quelt::Creator
