#pragma once
#include "engine/scene/Component.h"

namespace Quelt::Editing {

// On the sign of a thing that has no look of its own, such as a light. From near it has one size on the screen, so that
// one sees what is behind it; farther away it is as large as it was made, however the thing is scaled.
class ThingSign final : public Component {
 public:
  float width = 1;  // metres, of what is below it
  void OnLateFrame() override;
};

}  // namespace Quelt::Editing
