#pragma once
#include "app/network/NetView.h"

// Lets an element change hands: whoever wants to move it gets it from the room, unless somebody holds it. One that is
// to be deleted goes as soon as it is ours.
class NetworkGrabbing final : public Component {
 public:
  bool gravityStatus = false, kinematicStatus = true;  // of its body, while nobody holds it
  bool IsHeld() const { return held_; }
  Event<> HeldChanged;

  void OnSelectedEntered();  // somebody at this device takes it
  void OnSelectedExited();
  void TransferOwnership();
  void OnCreate() override;

 private:
  void Take(bool held);
  void StartNetworkGrabbing() { Take(true); }
  void StopNetworkGrabbing() { Take(false); }
  void OnGiven(RoomPlayer* from);
  void OnRefused();
  Live<bool> held_{false};
};
