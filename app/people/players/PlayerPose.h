#pragma once
#include "app/network/NetView.h"
#include "rooms/people/WalkPose.h"

class Animator;

// Tells the others how a person of this device walks, and moves the copies of the others' people.
class PlayerPose final : public Component, public SpawnHandler {
 public:
  double shownMoment() const {
    return trail_.shown();
  }  // of somebody else: when they stood like this, in the room's time
  void OnSpawned(NetView& view) override;
  void OnFrame() override;

 private:
  WalkPose Now() const;
  void Write(RoomList& values);
  void Read(StreamReader& values, const SentBy& by);
  // A resting person sends nothing: who comes new asks where they stand.
  void RPC_AskPose(const SentBy& by);
  void RPC_Pose(const RoomList& values, const SentBy& by);
  void Show(const WalkPose& pose);

  Ref<NetView> view_;
  WalkTrail trail_;
};
