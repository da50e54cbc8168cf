// The models that elements of this world have loaded.
#include <algorithm>

#include "app/space/elements/SceneMaker.h"

// Each model goes into the list, and into the index by link if it has one.
// DeleteObjectByLinkAndModel relies on an indexed model being in both.
void SceneMaker::AddSpawnedObject(const Own<SpawnedObject>& model) {
  if (!model) return;
  my3DModels.push_back(model);
  if (!model->link.empty()) modelsByLink_[model->link].push_back(model);
}

SpawnedObject* SceneMaker::findObjectByLink(std::string_view link) const {
  auto found = modelsByLink_.find(link);
  // A link loses its entry together with its last model, so there is a first one to return.
  return found == modelsByLink_.end() ? nullptr : found->second.front().Get();
}

std::vector<Own<SpawnedObject>> SceneMaker::findObjectsByLink(std::string_view link) const {
  auto found = modelsByLink_.find(link);
  return found == modelsByLink_.end() ? std::vector<Own<SpawnedObject>>() : found->second;
}

bool SceneMaker::DeleteObjectByLinkAndModel(std::string_view link, const RuntimeMadeObject& element) {
  auto found = modelsByLink_.find(link);
  if (found == modelsByLink_.end()) return false;
  auto& models = found->second;
  auto model =
      std::find_if(models.begin(), models.end(), [&](const auto& one) { return one->runtimemade == &element; });
  if (model == models.end()) return false;
  // The list comes first: `model` points into the vector that the next line changes.
  my3DModels.erase(std::find(my3DModels.begin(), my3DModels.end(), *model));
  models.erase(model);
  if (models.empty()) modelsByLink_.erase(found);
  return true;
}

// "a/b.glb" gives "glb". Without a dot `rfind` gives npos, which plus 1 is 0, so the whole link
// comes back.
std::string SceneMaker::getFileFormat(std::string_view link) { return std::string(link.substr(link.rfind('.') + 1)); }
