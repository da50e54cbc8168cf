#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

namespace Quelt::Interactables {

// The clockwork of the lab. It runs while there are lab objects, or somebody has called `Ensure`.
class LabRunner final : public Component {
 public:
  static constexpr double SlowEvery = 0.25;        // seconds
  static inline PerRun<Event<>> Ticks, SlowTicks;  // late in each frame; four times a second
  static void Ensure();
  void OnLateFrame() override;

 private:
  double nextSlow_ = 0;
};

}  // namespace Quelt::Interactables
