#pragma once
#include "base/AnyOf.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"
#include "rooms/RoomClient.h"

// Keeps the person in their room: comes back after a dropped line, and goes home when they leave or can't come back.
class VirtualWorldManager final : public Component {
 public:
  static constexpr std::array<float, 5> RejoinWaits{1, 2, 4, 8, 16};
  static constexpr double PlaceKept = 55;  // seconds
  static inline Only<VirtualWorldManager> Instance;
  Event<> onLeaveRoom;  // home again

  // Home, from wherever the person is: out of a room once that is saved, if it is being saved.
  static void LeaveRoomAndLoadHomeScene();
  void LeaveRoomAtOnce();
  void MarkLeavingOnPurpose();  // the line may go: nobody comes back
  static bool RoomSaveUnderWay();
  static bool SigningOut() { return (*signingOut)(); }
  static bool DropWillRejoin();
  static bool Stays();  // in a room, or back in it in a moment
  static bool CanRejoin(Cause cause);
  static bool CanGoBackIn();
  static void GoBackIn();

  static inline PerRun<AnyOf<>> signingOut;
  static inline PerRun<Event<>> enterAgain, leftAfterDrop;
  // The person leaves the room or ends the program, or is about to. What is held back for a moment is told now.
  static inline PerRun<Event<>> leaving;

  void OnCreate() override;
  void OnEnable() override;
  void OnStart() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  enum class Attempt { None, Waiting, Joined, Dropped, Refused };
  void LeaveOnceSaved();
  void LeaveNow();
  Routine LeaveAfterSave();
  Routine LeaveUnheard(Own<JoinedRoom> room);
  void OnLeft();
  void OnEntered(RoomPlayer& player);
  void OnProperties(const RoomTable& changes);
  void OnNotTaken(const std::string& what);
  void OnJoined();
  void OnJoinFailed(RoomClient::How how, int code, const std::string& message);
  void OnDisconnected(Cause cause);
  void ComeBack(bool here);
  void OnPause(bool paused) { ComeBack(!paused); }
  bool Rejoinable(Cause cause) const { return wasInRoom_ && !leaveWanted_ && CanRejoin(cause); }
  void StartRejoin(Cause cause);
  Routine Rejoin();
  void StopRejoining();
  void GiveUp();
  static bool Lost();  // in no room, and without a line
  void GoHome(Cause lost = Cause::None);
  Routine LoadHome(Cause lost);
  void Home(Cause lost);

  Ref<RunningRoutine> leaving_, coming_;
  bool leaveWanted_ = false, rejoining_ = false, wasInRoom_ = false;
  bool elsewhere_ = false;  // the person has gone on at another device
  double toldFullAt_ = 0;
  Attempt attempt_ = Attempt::None;
  Cause lost_ = Cause::None;
  double keptUntil_ = 0;
};
