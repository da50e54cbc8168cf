/*
 * Makes one lab object from the prefab of its kind, then gives it a place, an id and its values,
 * so that no room has to hand these over.
 */
#pragma once
#include "app/lab/core/LabObject.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Scene.h"

// A lab object as its makers have set it up, outside of a room.
inline Quelt::Interactables::LabObject& PutLab(const char* kind, Vector3 place, const Json& values = Json::object()) {
  static int number = 0;
  Node& node = *Templates::Make(Quelt::Interactables::LabKinds::Get(kind)->prefab);
  node.SetPosition(place);
  auto& element = *node.Get<RuntimeMadeObject>();
  // The first object gets 20000001, the second 20000002, so no two of a run share an id.
  element.objectApiID = std::to_string(20'000'000 + ++number);
  node.SetActive(true);
  auto& lab = *node.Get<Quelt::Interactables::LabObject>();
  Quelt::Interactables::LabBlock block;
  for (const auto& [key, value] : values.items()) block.values[key] = value;
  lab.Adopt(block);
  return lab;
}
