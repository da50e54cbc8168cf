#pragma once
#include <vector>

#include "base/Math.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On the plate of a bubble in the room: while it is seen, nothing else that floats lies over what it says.
class SaidInRoom final : public Component {
 public:
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Tell(std::vector<Rect>& areas);
};

}  // namespace Quelt::UI
