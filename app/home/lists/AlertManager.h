#pragma once
#include "engine/scene/Component.h"

// Shows, once home is open, what a feature left to be said there.
class AlertManager final : public Component {
 public:
  void OnStart() override;
};
