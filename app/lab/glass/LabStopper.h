#pragma once
#include <optional>

#include "app/lab/core/ILabPart.h"
#include "base/PerRun.h"
#include "engine/scene/Listed.h"
#include "engine/scene/Node.h"

class LineRenderer;

namespace Quelt::Interactables {

class LabContainer;

// A stopper with a delivery tube. It closes the glass on which it sits, and leads the gas that comes off in there into
// another glass below the tube's end, with a hose that one sees.
class LabStopper final : public Listed<LabStopper> {
 public:
  static constexpr float HoseReach = 0.25f;  // metres from the end of the tube down to the rim of a glass

  LabContainer* Closes() const;    // or none
  LabContainer* Receiver() const;  // of the gas, or none
  static LabContainer* ReceiverOf(const LabContainer& source);
  // How it has to stand for its gas to go into a glass beside the one that it closes. None: it goes into one already,
  // or none is near enough.
  std::optional<Quaternion> TurnToGlass() const;

  void OnShown() override;
  void OnHidden() override;
  void OnStart() override;

 private:
  void Look();
  Ref<Node> gasOut_;  // where the gas leaves
  Ref<LineRenderer> hose_;
};

}  // namespace Quelt::Interactables
