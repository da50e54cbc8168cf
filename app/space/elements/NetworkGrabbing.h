#pragma once
#include "app/network/NetView.h"

// Lets an element change hands: whoever wants to move it gets it, and one that is to be deleted goes as soon as it is
// ours.
class NetworkGrabbing final : public Component {
 public:
  bool gravityStatus = false, kinematicStatus = true;  // of its body, while nobody holds it
  void OnCreate() override;

 private:
  void OnAsked(RoomPlayer& by);
  void OnGiven(RoomPlayer* from);
};
