#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On a card that opens beside the bars of a room: it is light where they are, for who plays in a light room.
class GroundOfBars final : public Component {
 public:
  void OnCreate() override;
  void OnEnable() override { OnFrame(); }
  void OnFrame() override;
};

}  // namespace Quelt::UI
