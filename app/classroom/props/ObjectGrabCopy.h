#pragma once
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;
class Surroundings;

// A piece of a kit in a ready-made space: whoever reaches for it gets a copy, and it stays. Copies are there for
// everybody until the room or the session ends; they are never saved.
class ObjectGrabCopy final : public Component {
 public:
  std::string addressablesFolder = "PhysicsLabPrefabs", objectPrefab;  // the latter: of which model
  bool useGravity = true, isTrigger = false;
  static inline PerRun<std::vector<ObjectGrabCopy*>> Kit;  // all there are

  static void AddTemplates();
  static void AddPieces(const Surroundings& ground, Node& parent);  // where its plan has them

  std::string CopyKey() const;                                              // of its content; empty without a model
  Task<Ref<RuntimeMadeObject>> SpawnCopy(Vector3 at, Quaternion rotation);  // none outside a room
  static bool IsHandedOut(const RuntimeMadeObject& element);
  static void TidyUp();  // deletes all copies; by the deciding device

  void OnCreate() override { Kit->push_back(this); }
  void OnDestroy() override { std::erase(Kit.Get(), this); }
};
