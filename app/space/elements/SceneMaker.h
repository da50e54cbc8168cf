#pragma once
#include <map>

#include "app/space/elements/RuntimeMadeObject.h"
#include "base/PerRun.h"
#include "engine/models/Model.h"

// A model that an element has loaded. Others that want the same file copy it.
struct SpawnedObject final : Object {
  std::string apiID;
  Ref<RuntimeMadeObject> runtimemade;
  Ref<Node> model;
  std::string link;  // the file's address
  Own<Model> gltfImporter;
};

// An element as it came from the backend.
struct Apiobject {
  Ref<RuntimeMadeObject> myobject;
  std::string ApiId;
};

// Puts a world together from the scene that its makers saved, and knows what stands in it.
class SceneMaker final : public Component {
 public:
  static inline PerRun<Ref<SceneMaker>> Instance;  // none outside a world

  Ref<Node> AllObjectsParent;  // of all elements

  std::vector<Own<SpawnedObject>> my3DModels;
  void AddSpawnedObject(const Own<SpawnedObject>& model);
  SpawnedObject* findObjectByLink(std::string_view link) const;  // the first one
  std::vector<Own<SpawnedObject>> findObjectsByLink(std::string_view link) const;
  bool DeleteObjectByLinkAndModel(std::string_view link, const RuntimeMadeObject& element);
  RuntimeMadeObject* FindObjectByApiId(std::string_view id) const;
  static std::string getFileFormat(std::string_view link);  // without the point

  void OnCreate() override;

 private:
  std::map<std::string, std::vector<Own<SpawnedObject>>, std::less<>> modelsByLink_;
};
