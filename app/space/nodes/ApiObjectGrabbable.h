#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Node.h"

// Whether people may take an element into their hands, and what marks it as something to reach for.
class ApiObjectGrabbable final : public Component {
 public:
  // Things that are taken in another way, or never, whatever their makers allow. The features that know them answer.
  static inline PerRun<AnyOf<const Node&>> Fixed;
  // Things that a rule of a feature lets people take, though their element doesn't say so.
  static inline PerRun<AnyOf<const Node&>> Free;
  bool isGrabbable = true, isDistanceGrabbable = true;
  bool MayCarry() const;  // its makers allow it, and it can move
  void OnStart() override { node().SetLayers(static_cast<uint8_t>(Layers::Number("Grabbable"))); }
};
