#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On a chosen card or row. Muted words below it are lighter than elsewhere: nobody could read them on its lit ground.
class QueltLitGround final : public Component {
 public:
  static void Set(Node& card, bool lit);
  static bool IsBelow(const Node& words);
};

}  // namespace Quelt::UI
