#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/order/AdminstratedPlayer.h"

// The list of the people in a room, for those who keep order there: to mute somebody, to hold them still, to let them
// help, to go to them or to send them out.
class AdminstrateRoom final : public Component {
 public:
  static bool MayKeepOrder();  // the scene's owner, administrators, and whom they promoted
  static void Toggle();
  static void Close();
  static bool IsOpen();
  static Quelt::Creator::CreatorModal* Modal();  // while it is open

  void OnFrame() override;

 private:
  void BuildHead();
  void CountPeople();
  void handleConnectedPlayers();
  void ListPeople();
  void AddRow(RoomPlayer& person);
  void ForOthers(std::string_view call, bool on);
  static std::string Shown();  // all that the list says
  static void SetPlayerRange(AdminstratedPlayer& who, bool global);
  static void onClickMakeAdmin(AdminstratedPlayer& who);
  static void onClickTeleportTo(AdminstratedPlayer* who);
  static Task<> onClickBan(Ref<AdminstratedPlayer> who);
  static Task<> ChangeScenePermission(Ref<AdminstratedPlayer> who, bool grant);

  Ref<Quelt::Creator::CreatorModal> modal_;
  Ref<Node> people_, scroll_;
  Ref<Label> headcount_;
  struct Everyone {
    Ref<Quelt::UI::QueltButton> mute, unmute;   // usable while there is somebody for them
    Ref<Quelt::UI::QueltButton> global, local;  // chosen as long as it holds for everybody
  } everyone_;
  std::string shown_;
};
