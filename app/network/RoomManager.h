#pragma once
#include "base/AnyOf.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"
#include "rooms/RoomClient.h"

// An invitation's room that couldn't be entered.
struct RoomPassedBy {
  std::string room;
  int why = 0;  // a code of the protocol
};

// Brings the person into a room for what they chose, and then loads the world that the room names.
class RoomManager final : public Component {
 public:
  static constexpr std::string_view LoadingSceneName = "LoadingScene2";
  static constexpr uint32_t RejoinWindowMs = 60000, EmptyRoomKeptMs = 30000;
  static constexpr std::array<float, 3> LobbyRetryWaits{1, 3, 8};
  static inline Only<RoomManager> Instance;

  std::string SceneName, RoomName;
  bool joiningRoom = false;
  Event<> onJoinLobby;

  void OnEnterButtonClicked(const std::string& room, const std::string& scene);
  void JoinOrCreate();
  void CreateAndJoinRoom();
  void JoinRandomRoom();                                         // whichever has a place
  static void PreferRoom(int sceneId, const std::string& room);  // an invitation's, for the next join
  static inline PerRun<RoomPassedBy> passedBy;                   // on the latest way in
  void CancelJoin();
  void setMode(const std::string& label);
  std::string MatchKey() const;
  static std::string NewGameId();
  RoomClient::Options NewRoomOptions() const;

  static inline PerRun<AnyOf<>> leftLoadingJustNow;  // who gave an entry up hears of no trouble with it
  static inline PerRun<Event<>> entryDone;
  static bool Switching() { return Instance.Get() && Instance->joiningRoom; }

  void OnCreate() override;
  void OnEnable() override;
  void OnStart() override;
  void OnDisable() override;

 private:
  std::string TakePreferredRoom();
  void LeaveForGood();
  Routine LeaveAfterRoomSave();
  void OnConnected();
  void OnLobby();
  void OnLeft();
  void OnJoined();
  void OnJoinFailed(RoomClient::How how, int code, const std::string& message);
  void OnDisconnected(Cause cause);
  void JoinFailed(const std::string& titleKey, const std::string& bodyKey, int code, const std::string& message);
  void ReconnectLobby(Cause cause);
  Routine ConnectAfter(float seconds);
  void LoadWorld(const std::string& scene);
  static void WorldFailedToLoad(const std::string& reason);

  Ref<RunningRoutine> leaveAfterRoomSave;
  std::string tryingRoom_;  // an invitation's
  bool asked_ = false;      // for this room: the answer to an earlier wish may still be on its way
  int createRetries = 0, lobbyRetries = 0;
};
