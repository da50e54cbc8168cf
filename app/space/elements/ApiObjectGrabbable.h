#pragma once
#include "engine/scene/Layers.h"
#include "engine/scene/Node.h"

// Whether people may take an element into their hands, and what marks it as something to reach for.
class ApiObjectGrabbable final : public Component {
 public:
  bool isGrabbable = true, isDistanceGrabbable = true;
  void OnStart() override { node().SetLayers(static_cast<uint8_t>(Layers::Number("Grabbable"))); }
};
