#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On the bar of a tool that works on the space itself: draws there, say, or asks for a thing to be pointed at. As long
// as the bar is shown, all other bars and panels fold away, and they come back as they were. `DrawingTools::Bar` has
// it.
class RoomForWork final : public Component {
 public:
  static bool HasTool();
  static bool IsWanted();
  static inline PerRun<AnyOf<>> Drags;  // something is in one's hand, and moves through the space

  void OnEnable() override;
  void OnDisable() override;
};

// On a piece of the screen that doesn't fold away.
class StaysForWork final : public Component {};

}  // namespace Quelt::UI
