// The models that elements of this world have loaded, and the elements by their ids.
#include <algorithm>

#include "app/space/elements/SceneMaker.h"

void SceneMaker::AddSpawnedObject(const Own<SpawnedObject>& model) {
  if (!model) return;
  my3DModels.push_back(model);
  if (!model->link.empty()) modelsByLink_[model->link].push_back(model);
}

SpawnedObject* SceneMaker::findObjectByLink(std::string_view link) const {
  auto found = modelsByLink_.find(link);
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
  my3DModels.erase(std::find(my3DModels.begin(), my3DModels.end(), *model));
  models.erase(model);
  if (models.empty()) modelsByLink_.erase(found);
  return true;
}

std::string SceneMaker::getFileFormat(std::string_view link) { return std::string(link.substr(link.rfind('.') + 1)); }

RuntimeMadeObject* SceneMaker::FindObjectByApiId(std::string_view id) const {
  if (!AllObjectsParent) return nullptr;
  for (RuntimeMadeObject* element : AllObjectsParent->AllBelow<RuntimeMadeObject>()) {
    if (element->objectApiID == id) return element;
  }
  return nullptr;
}
