#pragma once
#include "app/worlds/escape/EscapeState.h"
#include "engine/scene/Node.h"

// The round gate beyond the water takes whoever walks into it to the last level; who walks out into the garden from
// there has won for all.
class TeleportTunnel final : public Component {
 public:
  void OnCreate() override;
};
