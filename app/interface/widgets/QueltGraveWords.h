#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

class QueltButton;

// On a button that destroys much, but isn't the next step: its words are red, and it has no plate of its own.
class QueltGraveWords final : public Component {
 public:
  static void Set(QueltButton& button);
};

}  // namespace Quelt::UI
