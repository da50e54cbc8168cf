#pragma once
#include "app/backend/records/Catalogue.h"
#include "app/network/poses/EditPose.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;

// Puts ready-made content into a space: whole environments that the backend lists, and objects and effects that come in
// bundles. Everybody in the room sees it, and it is saved with the space.
class PrefabPhotonSpawnManager {
 public:
  enum objectType : int32_t { env, obj, effect, NPC };
  static std::string Key(std::string_view name, objectType type);  // of its content bundle; empty for no name

  // None where there is no such content: the person hears of it.
  static Task<Ref<RuntimeMadeObject>> SpawnObject(std::string objectName, objectType type, std::string prefabname);
  // The same with what is made from a template of this name, wherever it is to stand.
  static Task<Ref<RuntimeMadeObject>> Place(std::string address, std::string name, Quelt::Editing::EditPose pose,
                                            std::string properties = {});

  // ---- environments that the backend lists, read once
  using Templates = std::vector<SceneEnvironementResult>;
  static Task<const Templates*> FetchTemplates();  // none when they could not be read: ask again later
  static const SceneEnvironementResult* Template(std::string_view key);

 private:
  static Quelt::Editing::EditPose PoseOf(const std::string& address, objectType type);
  static inline PerRun<std::optional<Templates>> templates_;
};
