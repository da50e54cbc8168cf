#pragma once
#include <map>
#include <string>
#include <vector>

#include "engine/models/Model.h"

class RuntimeMadeObject;

// A model that an element has loaded. Others that want the same file copy it.
struct SpawnedObject final : Object {
  std::string apiID;
  Ref<RuntimeMadeObject> runtimemade;
  Ref<Node> model;
  std::string link;  // the file's address
  Own<Model> gltfImporter;
};

// The models that the elements of a world have loaded.
class LoadedModels {
 public:
  std::vector<Own<SpawnedObject>> my3DModels;
  void AddSpawnedObject(const Own<SpawnedObject>& model);
  SpawnedObject* findObjectByLink(std::string_view link) const;  // the first one
  std::vector<Own<SpawnedObject>> findObjectsByLink(std::string_view link) const;
  bool DeleteObjectByLinkAndModel(std::string_view link, const RuntimeMadeObject& element);
  static std::string getFileFormat(std::string_view link);  // without the point

 private:
  std::map<std::string, std::vector<Own<SpawnedObject>>, std::less<>> modelsByLink_;
};
