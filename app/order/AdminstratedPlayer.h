#pragma once
#include "app/network/NetView.h"
#include "app/people/players/PlayerNetworkSetup.h"

// What those who keep order in a room decided about somebody there. All programs know it; that of the person does what
// it says. The service lets only those send such calls who may.
class AdminstratedPlayer final : public Component, public SpawnHandler {
 public:
  static constexpr std::string_view Mute = "RPC_SetMuted", Range = "RPC_SetVoiceRange", Freeze = "RPC_SetFrozen",
                                    Promote = "RPC_SetAdmin", Ban = "RPC_SetBanned",
                                    Refresh = "RPC_RefreshScenePermissions";
  static AdminstratedPlayer* Mine();
  static AdminstratedPlayer* Of(const RoomPlayer& player);  // none while they are still coming in

  bool isAdmin = false, isGlobalVoice = false;
  bool isMuted() const { return player().isMuted; }
  bool isFrozen() const { return player().isFrozen; }
  PlayerNetworkSetup& player() const { return *node().Get<PlayerNetworkSetup>(); }
  NetView& view() const { return *node().Get<NetView>(); }

  void Tell(std::string_view call, bool on);  // everybody, also those who come later, in the name of who plays here

  void OnSpawned(NetView& view) override;
  void OnDestroy() override;

 private:
  void RPC_SetMuted(bool muted, const std::string& by);
  void RPC_SetVoiceRange(bool global, const std::string& by);
  void RPC_SetFrozen(bool frozen, const std::string& by);
  void RPC_SetAdmin(bool promoted, const std::string& by);
  void RPC_SetBanned();
  void RPC_RefreshScenePermissions();
  void HearRights(RoomPlayer* who, const RoomTable& changes);
  void SayMayEdit();
  bool mayEdit_ = false;  // before the service was asked again
};
