#pragma once
#include "app/interface/kit/QueltThemed.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// How many people are online, as far as the service says.
class QueltPresenceCount final : public Component {
 public:
  static constexpr double Every = 3;  // seconds
  static QueltPresenceCount& Build(Node& bar);
  void OnLateFrame() override;

 private:
  Ref<Label> label_;
  Ref<QueltThemedImage> light_;  // green while the service can be reached
  double nextLook_ = 0;
};

}  // namespace Quelt::UI
