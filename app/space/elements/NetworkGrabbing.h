#pragma once
#include "app/network/NetView.h"

// Lets an element change hands: whoever wants to move it gets it from the room, unless somebody holds it. One that is
// to be deleted goes as soon as it is ours.
class NetworkGrabbing final : public Component {
 public:
  bool gravityStatus = false;  // of its body, while nobody holds it
  void TransferOwnership();
  void OnCreate() override;

 private:
  void OnGiven(RoomPlayer* from);
  void OnRefused();
};
