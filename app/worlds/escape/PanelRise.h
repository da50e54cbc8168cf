#pragma once
#include "app/worlds/ObjectReseter.h"

struct EscapeState;

// Four stone panels lie in the floor. When somebody steps on the painted sun, they rise one after the other.
class PanelRise final : public Component {
 public:
  void OnCreate() override;

 private:
  void Follow(const EscapeState& game, bool atOnce);
  std::vector<Ref<ObjectReseter>> panels_;
};
