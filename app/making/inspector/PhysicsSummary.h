#pragma once
#include "app/making/editing/QueltEditTarget.h"

namespace Quelt::Creator {

// Says on the physics page in a few words how a thing behaves, and offers the parts that change that. It follows
// whatever is changed there or elsewhere.
class PhysicsSummary final : public Component {
 public:
  static PhysicsSummary& Add(Node& page, RuntimeMadeObject& object);
  void OnLateFrame() override;

 private:
  std::string Said() const;
  void Build();
  void AddParts();
  Ref<QueltEditTarget> target_;
  std::string said_;
};

}  // namespace Quelt::Creator
