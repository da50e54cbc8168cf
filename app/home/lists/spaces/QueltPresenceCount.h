#pragma once
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// How many people are online. Nothing is seen of it while the service doesn't say.
class QueltPresenceCount final : public Component {
 public:
  static constexpr double Every = 3;  // seconds
  static QueltPresenceCount& Build(Node& bar);
  void OnLateFrame() override;

 private:
  Ref<Label> label_;
  double nextLook_ = 0;
};

}  // namespace Quelt::UI
