#pragma once
#include "app/space/carrying/HandHeld.h"

// Remembers where its thing stood, to put it back there.
class SDK_Chimie_Posesaver final : public Component {
 public:
  void savePos() { place_ = node().position(), turn_ = node().rotation(); }
  void ResetPos() {
    node().SetPosition(place_);
    node().SetRotation(turn_);
  }
  void OnStart() override { savePos(); }

 private:
  Vector3 place_;
  Quaternion turn_;
};
