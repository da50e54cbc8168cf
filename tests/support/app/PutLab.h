#pragma once
#include "app/lab/core/LabObject.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Scene.h"

// A lab object as its makers have set it up, outside of a room. Turned to the right, seen from above.
inline Quelt::Interactables::LabObject& PutLab(const char* kind, Vector3 place, float heading,
                                               const Json& values = Json::object()) {
  static int number = 0;
  Node& node = *Templates::Make(Quelt::Interactables::LabKinds::Get(kind)->prefab);
  node.SetLocalPose(place, Quaternion::Around(Up, heading), One);
  node.Get<RuntimeMadeObject>()->objectApiID = std::to_string(30'000'000 + ++number);
  node.SetActive(true);
  Quelt::Interactables::LabBlock block;
  for (const auto& [key, value] : values.items()) block.values[key] = value;
  auto& lab = *node.Get<Quelt::Interactables::LabObject>();
  lab.Adopt(block);
  return lab;
}

inline Quelt::Interactables::LabObject& PutLab(const char* kind, Vector3 place, const Json& values = Json::object()) {
  return PutLab(kind, place, 0, values);
}
