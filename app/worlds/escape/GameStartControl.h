#pragma once
#include "engine/scene/Node.h"

// Who stands before the curtain of the waiting room can start the escape game for everybody.
class GameStartControl final : public Component {
 public:
  void OnCreate() override;
};
